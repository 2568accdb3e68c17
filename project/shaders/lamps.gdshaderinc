// Pools of warm light round the nearest lamps of the farm.

uniform vec3 lamp_pos[16]; // world x, world z, radius in m; radius 0: no lamp
uniform float lamp_on : hint_range(0.0, 1.0) = 0.0;

// Share of lamp light, 0 to 1, at a place in the world
float lamp_light(vec3 place, float up) {
	float on = lamp_on * (1.0 - farm_neutral);
	if (on <= 0.0) {
		return 0.0; // by day this costs nothing
	}
	float sum = 0.0;
	for (int i = 0; i < 16; i++) {
		float radius = lamp_pos[i].z;
		if (radius > 0.0) {
			vec2 away = (place.xz - lamp_pos[i].xy) / radius;
			float near = max(0.0, 1.0 - dot(away, away));
			sum += near * near * (1.0 - smoothstep(0.35 * radius, 0.75 * radius, place.y));
		}
	}
	return min(sum, 1.0) * on * (0.5 + 0.5 * max(up, 0.0));
}
