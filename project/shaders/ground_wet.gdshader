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
	vec3 colour = ground_colour(place.xz, low, fine);

	float melt = 0.55 * low.r + 0.3 * low.g + 0.15 * fine; // where it is high, snow comes late
	float cover = smoothstep(melt - 0.12, melt + 0.12, 0.86 * farm_snow) * mix(0.55, 0.94, grassy);
	float wet = farm_wet * (1.0 - cover);
	colour *= 1.0 - 0.38 * wet;
	if (wet > 0.0 && grassy < 0.5) {
		vec2 hollow = texture(low_tex, place.xz / 320.0).rg;
		float puddle = smoothstep(0.61, 0.68, 0.7 * hollow.g + 0.3 * hollow.r);
		colour = mix(colour, sky_colour(), puddle * wet * mix(0.75, 0.3, clamp(facing, 0.0, 1.0)));
	}
	vec3 snow = vec3(0.855, 0.905, 0.965) * (1.07 - 0.1 * low.r - 0.06 * fine); // eef4fb, in soft drifts
	colour = mix(colour, snow, cover);

	float lamp = lamp_light(place, up);
	ALBEDO = sunlit(colour, lamp);
	AO = open_sky(up);
	EMISSION = skylit(colour, lamp, up, facing);
	ROUGHNESS = 0.9;
}
