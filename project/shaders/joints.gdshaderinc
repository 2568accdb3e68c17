// Figures are one mesh in rest pose: UV holds a vertex's pivot, UV2.x its joint number.

// Turns about the x axis, in the sense of a node's rotation
vec3 turn_x(vec3 at, float angle) {
	float c = cos(angle);
	float s = sin(angle);
	return vec3(at.x, at.y * c - at.z * s, at.y * s + at.z * c);
}

// Joints 1 to 4 swing by the instance's custom data; 0 is the body
float joint_angle(float joint, vec4 angles) {
	int index = int(joint + 0.5);
	return index >= 1 && index <= 4 ? angles[index - 1] : 0.0;
}
