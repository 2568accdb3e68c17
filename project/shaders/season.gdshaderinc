// What season and weather do to colours (linear). The four weights cross-fade and add up to 1.

global uniform float farm_wet;
global uniform float farm_spring;
global uniform float farm_summer;
global uniform float farm_autumn;
global uniform float farm_snow;

const vec3 SNOW = vec3(0.74, 0.86, 1.0); // blue, for the warm sun to whiten it

// Grass of ground and tufts must turn together. It is calmer than its paint, so that all else stands
// out, and at night it is as blue as the sky.
vec3 grass_season(vec3 colour) {
	colour = mix(colour, brightness(colour) * vec3(1.12, 1.08, 0.36), 0.5);
	colour *= mix(vec3(1.0), vec3(0.97, 1.05, 0.9), farm_spring);
	colour = mix(colour, vec3(0.47, 0.52, 0.06), 0.2 * farm_summer);
	colour = mix(colour, vec3(0.5, 0.37, 0.09), 0.42 * farm_autumn);
	return mix(colour, brightness(colour) * vec3(0.24, 0.6, 0.95), 0.85 * night_share());
}

// What rain makes of a colour; wet: 0 to 1
vec3 soaked(vec3 colour, float wet) {
	return colour * mix(vec3(1.0), vec3(0.6, 0.78, 1.05), wet);
}

// Snow and rain on a model
vec3 weathered(vec3 colour, float up, float snowy) {
	float snow = farm_snow * snowy * smoothstep(0.45, 0.7, up);
	return mix(soaked(colour, farm_wet * (0.35 + 0.5 * max(up, 0.0))), SNOW * 1.08, snow);
}
