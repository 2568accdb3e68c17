// What season and weather do to colours (linear). The four weights cross-fade and add up to 1.

global uniform float farm_wet;
global uniform float farm_spring;
global uniform float farm_summer;
global uniform float farm_autumn;
global uniform float farm_snow;

// Spring, summer, autumn, winter
vec4 season() {
	vec4 now = vec4(farm_spring, farm_summer, farm_autumn, farm_snow);
	return mix(now, vec4(1.0, 0.0, 0.0, 0.0), farm_neutral);
}

float wetness() {
	return farm_wet * (1.0 - farm_neutral);
}

// Grass of ground and tufts must turn together
vec3 grass_season(vec3 colour) {
	vec4 now = season();
	colour *= mix(vec3(1.0), vec3(0.97, 1.05, 0.9), now.x);
	colour = mix(colour, vec3(0.539, 0.638, 0.051), 0.2 * now.y); // c2d040
	return mix(colour, vec3(0.694, 0.402, 0.056), 0.42 * now.z); // d9aa42
}

// Snow and rain on a model
vec3 weathered(vec3 colour, float up, float snowy) {
	float snow = season().w * snowy * smoothstep(0.45, 0.7, up);
	colour *= 1.0 - 0.2 * wetness() * (0.4 + 0.6 * max(up, 0.0));
	return mix(colour, vec3(0.905, 0.939, 0.982), snow); // f4f8fd
}
