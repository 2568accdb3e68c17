// The light of the whole farm: warm where the sun falls, violet in the shade, a thin rim of sky.
// Every lit material goes through this file, the plain ones that the game makes in code too, so
// that houses, tools and people look painted by one hand. fragment() of a lit shader ends with
//
//	float up = dot(NORMAL, VIEW_MATRIX[1].xyz); // 1: the surface faces the sky
//	ALBEDO = sunlit(colour, lamp);
//	AO = open_sky(up);
//	EMISSION = skylit(colour, lamp, up, dot(NORMAL, VIEW));
//
// with the colour in linear light and the share of lamp light in lamp (lamps.gdshaderinc; else 0).
// light() below runs once for each light that reaches the surface. The picture is then
// EMISSION + ALBEDO * (AO * ambient light + DIFFUSE_LIGHT) + SPECULAR_LIGHT.
//
// Built-ins of the engine used by the files in this folder:
//	render modes    unshaded, cull_disabled, depth_test_disabled, shadows_disabled,
//	                skip_vertex_transform
//	uniform hints   source_color, repeat_enable, hint_range, hint_default_transparent
//	vertex()        VERTEX, NORMAL, UV, UV2, COLOR, INSTANCE_CUSTOM, MODEL_MATRIX, VIEW_MATRIX
//	fragment()      reads VERTEX, NORMAL, VIEW (in view space), COLOR, UV, VIEW_MATRIX,
//	                INV_VIEW_MATRIX; writes NORMAL, ALBEDO, ALPHA, ROUGHNESS, AO, EMISSION
//	light()         reads NORMAL, VIEW, LIGHT (toward the light), LIGHT_COLOR (colour x energy x
//	                PI), LIGHT_IS_DIRECTIONAL, ATTENUATION (shadow and distance), ROUGHNESS;
//	                adds to DIFFUSE_LIGHT, SPECULAR_LIGHT
//	canvas_item     VERTEX in vertex(), COLOR in fragment()
//	everywhere      TIME, PI
//
// Uniform defaults with source_color are written as sRGB, like the colours that the game sets.

// 1 while an icon or a player's picture is drawn. Those are kept for the whole run, so whoever draws
// them sets this and gives all other farm_ values their defaults: the light of a clear spring noon.
global uniform float farm_neutral;

global uniform vec3 farm_key; // tint of sunlit surfaces
global uniform vec3 farm_shade; // tint of shaded surfaces
global uniform vec3 farm_rim; // sky colour, sRGB

// The lights of the icon stage add up to 1.8; this keeps white and yellow from burning out.
const float NEUTRAL_EXPOSURE = 0.72;

vec3 to_linear(vec3 srgb) {
	return mix(pow((srgb + 0.055) / 1.055, vec3(2.4)), srgb / 12.92, lessThan(srgb, vec3(0.04045)));
}

vec3 sky_colour() {
	return farm_rim * (farm_rim * (farm_rim * 0.305 + 0.682) + 0.0125); // to linear, near enough
}

// Dark skies lift everything a little: nights stay friendly.
float exposure() {
	float sky = dot(farm_rim, vec3(0.3, 0.59, 0.11));
	return mix(1.65 - 0.65 * smoothstep(0.05, 0.6, sky), NEUTRAL_EXPOSURE, farm_neutral);
}

vec3 sunlit(vec3 colour, float lamp) {
	return colour * exposure() * (1.0 - 0.55 * lamp);
}

float open_sky(float up) {
	return 0.8 + 0.2 * up;
}

vec3 skylit(vec3 colour, float lamp, float up, float facing) {
	float edge = 1.0 - clamp(facing, 0.0, 1.0);
	vec3 rim = sky_colour() * (0.22 * edge * edge * edge * (0.7 + 0.3 * up)) * (0.3 + 0.7 * colour);
	return rim * mix(1.0, NEUTRAL_EXPOSURE, farm_neutral) * (1.0 - 0.55 * lamp)
			+ colour * vec3(0.95, 0.646, 0.285) * lamp;
}

void light() {
	vec3 shine = LIGHT_COLOR / PI;
	float lit = smoothstep(-0.1, mix(0.55, 0.95, farm_neutral), dot(NORMAL, LIGHT)) * ATTENUATION;
	if (LIGHT_IS_DIRECTIONAL) {
		float bounce = 0.34 * (1.0 - lit) * dot(shine, vec3(0.3, 0.5, 0.2));
		DIFFUSE_LIGHT += 0.95 * (shine * farm_key * lit + farm_shade * bounce);
	} else {
		DIFFUSE_LIGHT += 0.95 * shine * lit; // a lamp leaves no coloured shade around it
	}
	float gloss = 0.8 - ROUGHNESS; // stars, eggs and water shine, wood and wool don't
	if (gloss > 0.0) {
		float glint = pow(max(dot(NORMAL, normalize(LIGHT + VIEW)), 0.0), 10.0 + 70.0 * gloss);
		SPECULAR_LIGHT += shine * (0.9 * gloss * glint * lit);
	}
}
