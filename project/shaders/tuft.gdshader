// Grass tufts, tens of thousands of them. They take the ground's light, so that they melt into it.
shader_type spatial;
render_mode cull_disabled;

#include "res://shaders/light.gdshaderinc"
#include "res://shaders/season.gdshaderinc"
#include "res://shaders/lamps.gdshaderinc"

varying float tip;

void vertex() {
	tip = step(0.05, VERTEX.y);
	COLOR.rgb = to_linear(COLOR.rgb) * (0.85 + 0.75 * tip);
	VERTEX *= vec3(1.7, 1.5, 1.7); // from the farm's camera a blade would be thinner than a pixel
	VERTEX.y *= 1.0 - 0.4 * farm_snow;
	vec3 place = MODEL_MATRIX[3].xyz;
	VERTEX.x += 0.02 * tip * sin(1.9 * TIME + 0.7 * place.x + 0.5 * place.z);
}

void fragment() {
	NORMAL = VIEW_MATRIX[1].xyz; // straight up, on both sides of a blade
	vec3 colour = soaked(grass_season(COLOR.rgb), farm_wet * (1.0 - farm_snow)); // as the ground
	colour = mix(colour, SNOW, farm_snow * (0.5 + 0.45 * tip));
	float lamp = lamp_light((INV_VIEW_MATRIX * vec4(VERTEX, 1.0)).xyz, 1.0);
	ALBEDO = sunlit(colour, lamp);
	AO = open_sky(1.0);
	EMISSION = skylit(colour, lamp, 1.0, dot(NORMAL, VIEW));
	ROUGHNESS = 0.9;
}
