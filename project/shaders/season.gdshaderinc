// What season and weather do to colours (linear). The four weights cross-fade and add up to 1.

global uniform float farm_wet;
global uniform float farm_spring;
global uniform float farm_summer;
global uniform float farm_autumn;
global uniform float farm_snow;

// Grass of ground and tufts must turn together
vec3 grass_season(vec3 colour) {
	colour *= mix(vec3(1.0), vec3(0.97, 1.05, 0.9), farm_spring);
	colour = mix(colour, vec3(0.539, 0.638, 0.051), 0.2 * farm_summer); // c2d040
	return mix(colour, vec3(0.694, 0.402, 0.056), 0.36 * farm_autumn); // d9aa42
}

// Snow and rain on a model
vec3 weathered(vec3 colour, float up, float snowy) {
	float snow = farm_snow * snowy * smoothstep(0.45, 0.7, up);
	colour *= 1.0 - 0.2 * farm_wet * (0.4 + 0.6 * max(up, 0.0));
	return mix(colour, vec3(0.905, 0.939, 0.982), snow); // f4f8fd
}
