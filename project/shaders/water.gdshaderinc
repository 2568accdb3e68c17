// Colour of ponds and the lake: turquoise at the rim, deep blue inside, drifting glints.

// inside: 0 at the rim to 1 in deep water; foam: 0 to 1; at: metres along the surface
vec3 water_colour(vec2 at, float inside, float foam) {
	vec3 colour = mix(vec3(0.275, 0.745, 0.716), vec3(0.028, 0.309, 0.462), inside); // 8fe0dc, 2f97b5
	float ice = farm_snow;

	// Glints: where two waves cross, in groups that come and go, and none so far off that they'd flicker
	vec2 drift = at + 0.5 * sin(0.7 * at.yx + vec2(0.3, 0.2) * TIME);
	float waves = sin(1.8 * drift.x + 0.7 * drift.y + 0.8 * TIME) * sin(0.9 * drift.x - 8.0 * drift.y + 1.1 * TIME);
	float group = 1.0 + 0.3 * sin(0.9 * at.x - 0.35 * TIME) + 0.2 * sin(1.3 * at.y + 0.23 * TIME);
	float clear = (1.0 - ice) * (1.0 - smoothstep(0.04, 0.16, fwidth(at.y)));
	colour = mix(colour, vec3(0.85, 0.95, 1.0), 0.8 * clear * smoothstep(0.87, 0.95, waves * min(group, 1.0)));
	colour = mix(colour, vec3(0.716, 0.839, 0.913), 0.65 * ice); // dcecf5
	return mix(colour, vec3(0.95, 0.98, 1.0), foam);
}
