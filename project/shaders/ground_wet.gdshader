// The ground in rain and winter: darker, with puddles on bare soil and snow that comes in patches.
shader_type spatial;

#include "res://shaders/light.gdshaderinc"
#include "res://shaders/season.gdshaderinc"
#include "res://shaders/lamps.gdshaderinc"
#include "res://shaders/ground.gdshaderinc"

void fragment() {
	float up = dot(NORMAL, VIEW_MATRIX[1].xyz);
	float facing = dot(NORMAL, VIEW);
	vec3 place = (INV_VIEW_MATRIX * vec4(VERTEX, 1.0)).xyz;
	vec2 low = texture(low_tex, place.xz / 512.0).rg;
	float fine = ground_grain(place.xz);
	if (is_overgrown(place.xz, fine)) {
		discard;
	}
	vec3 colour = ground_colour(low, fine);

	float melt = 0.55 * low.r + 0.3 * low.g + 0.15 * fine; // where it is high, snow comes late
	float cover = smoothstep(melt - 0.04, melt + 0.04, 0.9 * farm_snow);
	vec3 snow = SNOW * (1.04 - 0.05 * smoothstep(0.5, 0.52, low.r + 0.1 * fine) - 0.04 * fine); // in drifts
	vec3 trodden = mix(snow * 0.82, colour, 0.16 + 0.22 * smoothstep(0.45, 0.6, 0.6 * fine + 0.4 * low.g));

	float wet = farm_wet * (1.0 - cover);
	float hollow = 0.6 * low.g + 0.4 * low.r + 0.04 * fine;
	float puddle = smoothstep(0.585, 0.6, hollow) * (1.0 - grassy) * wet;
	float sheen = wet * (0.02 + 0.14 * (1.0 - facing) * (1.0 - facing)) + 0.62 * puddle; // of the sky
	colour = mix(soaked(colour, wet) * (1.0 - 0.12 * wet - 0.5 * puddle), mix(trodden, snow, grassy), cover);

	float lamp = lamp_light(place, up);
	ALBEDO = sunlit(colour, lamp);
	AO = open_sky(up);
	EMISSION = skylit(colour, lamp, up, facing) + sky_colour() * sheen * vec3(0.7, 0.85, 1.0);
	ROUGHNESS = 0.9;
}
