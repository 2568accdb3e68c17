// The ground while it is dry. In rain and winter the game swaps in ground_wet.gdshader.
shader_type spatial;

#include "res://shaders/light.gdshaderinc"
#include "res://shaders/season.gdshaderinc"
#include "res://shaders/lamps.gdshaderinc"
#include "res://shaders/ground.gdshaderinc"

void fragment() {
	float up = dot(NORMAL, VIEW_MATRIX[1].xyz);
	vec3 place = (INV_VIEW_MATRIX * vec4(VERTEX, 1.0)).xyz;
	vec2 low = texture(low_tex, place.xz / 512.0).rg;
	vec3 colour = ground_colour(place.xz, low, ground_grain(place.xz));
	float lamp = lamp_light(place, up);
	ALBEDO = sunlit(colour, lamp);
	AO = open_sky(up);
	EMISSION = skylit(colour, lamp, up, dot(NORMAL, VIEW));
	ROUGHNESS = 0.9;
}
