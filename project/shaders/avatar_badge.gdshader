// A player's round picture over the head, with a ring in the colour of the room's seat.
shader_type spatial;
render_mode unshaded, depth_test_disabled, shadows_disabled, skip_vertex_transform;

uniform sampler2D pic : source_color, hint_default_transparent;
uniform vec4 bg : source_color = vec4(1.0, 1.0, 1.0, 1.0);
uniform vec4 ring : source_color = vec4(1.0, 1.0, 1.0, 1.0);
uniform float glow : hint_range(0.0, 1.0) = 0.0; // 0 silent, swinging while the player speaks
uniform float fade : hint_range(0.0, 1.0) = 1.0; // 0.5: connection lost

const float ROOM = 1.4; // the quad grows by this, so that the halo has a place

void vertex() {
	float size = ROOM * length(MODEL_MATRIX[0].xyz);
	VERTEX = (VIEW_MATRIX * vec4(MODEL_MATRIX[3].xyz, 1.0)).xyz + VERTEX * size; // faces the camera
	NORMAL = vec3(0.0, 0.0, 1.0);
	UV = (UV - 0.5) * ROOM;
}

void fragment() {
	float out_m = length(UV); // in widths of the quad, from the middle
	float soft = fwidth(out_m);
	vec4 face = texture(pic, UV / 0.84 + 0.5);
	float rim = smoothstep(0.42 - soft, 0.42 + soft, out_m);
	float end = 1.0 - smoothstep(0.48 - soft, 0.48 + soft, out_m);
	float halo = clamp((0.5 + 0.18 * glow - out_m) / 0.2, 0.0, 1.0) * glow;
	ALBEDO = mix(mix(bg.rgb, face.rgb, face.a), ring.rgb, rim);
	ALPHA = mix(halo * halo * 0.9, 1.0, end) * fade;
}
