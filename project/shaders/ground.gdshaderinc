// Meadow, paths and fields. The pattern hangs on the world, never on UVs, so neighbours join.

uniform vec4 base_color : source_color = vec4(0.373, 0.690, 0.263, 1.0);
uniform vec4 dark_color : source_color = vec4(0.313, 0.580, 0.221, 1.0);
uniform vec4 dry_color : source_color = vec4(0.624, 0.714, 0.306, 1.0);
uniform float dry_amount : hint_range(0.0, 1.0) = 0.45;
uniform float grain = 0.05;
uniform float grassy = 1.0; // 0: bare soil, which keeps its colour all year
uniform sampler2D noise_tex : repeat_enable;
uniform sampler2D low_tex : repeat_enable;
uniform sampler2D fine_tex : repeat_enable;

// Fine grain, 0 to 1. The tables have no mipmaps: it fades where it would only flicker.
float ground_grain(vec2 at) {
	vec2 step_m = fwidth(at);
	float blur = smoothstep(0.06, 0.2, max(step_m.x, step_m.y)); // a grain is 7 to 17 cm wide
	return mix(texture(fine_tex, at / 64.0).r, 0.5, blur);
}

vec3 ground_colour(vec2 at, vec2 low, float fine) {
	vec3 colour = mix(base_color.rgb, dark_color.rgb, smoothstep(0.35, 0.7, low.r));
	colour = mix(colour, dry_color.rgb, dry_amount * smoothstep(0.5, 0.8, low.g));
	float swell = texture(noise_tex, at / 1900.0).r; // 15 m wide, hides that the rest repeats
	colour *= 1.0 + 2.0 * grain * (fine - 0.5) + 0.08 * (swell - 0.5);
	return mix(colour, grass_season(colour), grassy);
}
