// Meadow, paths and fields. The pattern hangs on the world, never on UVs, so neighbours join.

uniform vec4 base_color : source_color = vec4(0.373, 0.690, 0.263, 1.0);
uniform vec4 dark_color : source_color = vec4(0.313, 0.580, 0.221, 1.0);
uniform vec4 dry_color : source_color = vec4(0.624, 0.714, 0.306, 1.0);
uniform float dry_amount : hint_range(0.0, 1.0) = 0.45;
uniform float grain = 0.05;
uniform float grassy = 1.0; // 0: bare soil, which keeps its colour all year
uniform float sandy = 0.7; // how far bare soil is pulled toward sand; 0 for rock and asphalt
uniform sampler2D noise_tex : repeat_enable; // the two tables are made of it
uniform sampler2D low_tex : repeat_enable;
uniform sampler2D fine_tex : repeat_enable;

const float FRINGE_M = 0.24; // by so much a path may reach into the grass

varying vec4 slab; // of a path: the place from its middle, and half its size, in m

void vertex() {
	vec2 scale = vec2(length(MODEL_MATRIX[0].xyz), length(MODEL_MATRIX[2].xyz));
	VERTEX.xz += sign(VERTEX.xz) * FRINGE_M * (1.0 - grassy) / scale;
	slab = vec4(VERTEX.xz * scale, abs(VERTEX.xz) * scale);
}

// True where the grass has eaten into a path's fringe. Only the corners of a box agree on its size:
// other shapes stay whole.
bool is_overgrown(vec2 at, float fine) {
	vec2 room = slab.zw - abs(slab.xy);
	vec2 spread = fwidth(slab.zw);
	float bay = 0.5 + 0.25 * (sin(1.9 * at.x + 2.3 * at.y) + sin(4.7 * at.x - 3.9 * at.y));
	return grassy < 0.5 && spread.x + spread.y < 0.0005 && min(room.x, room.y) < FRINGE_M * (0.45 * bay + 0.55 * fine);
}

// Fine grain, 0 to 1. The tables have no mipmaps: it fades where it would only flicker.
float ground_grain(vec2 at) {
	vec2 step_m = fwidth(at);
	float blur = smoothstep(0.06, 0.2, max(step_m.x, step_m.y)); // a grain is 7 to 17 cm wide
	return mix(texture(fine_tex, at / 64.0).r, 0.5, blur);
}

vec3 ground_colour(vec2 low, float fine) {
	vec2 patches = low + 0.1 * (fine - 0.5); // crisp, with torn edges
	vec3 colour = mix(base_color.rgb, dark_color.rgb, 0.36 * smoothstep(0.5, 0.52, patches.r));
	colour = mix(colour, dry_color.rgb, 0.36 * dry_amount * smoothstep(0.62, 0.64, patches.g));
	colour *= 1.0 + 1.6 * grain * (fine - 0.5);
	vec3 sand = mix(colour, brightness(colour) * vec3(1.36, 1.06, 0.52), sandy);
	sand *= mix(vec3(1.0), vec3(0.5, 0.8, 1.3), night_share());
	return mix(sand, grass_season(colour), grassy);
}
