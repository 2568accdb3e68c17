// Colour of ponds and the lake: turquoise at the rim, deep blue inside, drifting glints.

// inside: 0 at the rim to 1 in deep water; foam: 0 to 1; at: metres along the surface
vec3 water_colour(vec2 at, float inside, float foam) {
	vec3 colour = mix(vec3(0.275, 0.745, 0.716), vec3(0.028, 0.309, 0.462), inside); // 8fe0dc, 2f97b5
	float waves = sin(3.1 * at.x + 1.3 * at.y + 0.8 * TIME) * sin(1.2 * at.x - 4.3 * at.y + 1.1 * TIME);
	float ice = season().w;
	colour = mix(colour, vec3(0.85, 0.95, 1.0), 0.6 * smoothstep(0.82, 0.95, waves) * (1.0 - ice));
	colour = mix(colour, vec3(0.716, 0.839, 0.913), 0.65 * ice); // dcecf5
	return mix(colour, vec3(0.95, 0.98, 1.0), foam);
}
