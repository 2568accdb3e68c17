// Pools of warm light round the nearest lamps of the farm.

uniform vec3 lamp_pos[16]; // world x, world z, radius in m; nearest first; radius 0: no lamp
uniform float lamp_on : hint_range(0.0, 1.0) = 0.0;

const int ALL_LAMPS = 16;
const int NEAREST_LAMPS = 8; // enough for people and animals, who have their own fill, and most of a frame's triangles

// Share of lamp light, 0 to 1, at a place in the world
float lamp_light(vec3 place, float up, int lamps) {
	if (lamp_on <= 0.0) {
		return 0.0;
	}
	float high = 1.5 * place.y * place.y + 0.001; // each pool is a flat dome
	float sum = 0.0;
	for (int i = 0; i < lamps; i++) {
		vec3 lamp = lamp_pos[i];
		vec2 away = place.xz - lamp.xy;
		float near = max(0.0, 1.0 - (dot(away, away) + high) / (lamp.z * lamp.z + 0.001));
		sum += near * near;
	}
	return min(sum, 1.0) * lamp_on * (0.6 + 0.4 * max(up, 0.0));
}
