// The sky behind a scene: one triangle, visible wherever nothing else has been drawn.

#include <engine/render/renderer.h>

#include <engine/render/gl_context.h>
#include <engine/render/shader_numbers.h>

#include <epoxy/gl.h>

#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/environment.hpp>
#include <godot_cpp/classes/procedural_sky_material.hpp>

#include <algorithm>

using namespace godot;

namespace engine {

// Paints a procedural sky's gradient and the glow around its sun. The corners (-1, -1), (3, -1)
// and (-1, 3) cover the whole clip square without a vertex buffer. The triangle lies on the far
// plane, so it passes the depth test only where the depth buffer still holds the far value.
// draw_sky() sets neither the depth function, which must let equal depths pass, nor the Scene
// buffer, so both must be in place before the call.
static const char *const SKY_VERTEX = R"(
uniform float far;
out vec2 at;
void main() {
	at = vec2(gl_VertexID == 1 ? 3.0 : -1.0, gl_VertexID == 2 ? 3.0 : -1.0);
	gl_Position = vec4(at, far, 1.0);
}
)";

// The block repeats the first four matrices of the scene shaders' block, so their order must stay
// the same in both. `height` runs from -1 (straight down) to 1 (straight up): at 0.1, 9 degrees
// up, 1 - 0.9^6.7 already gives about half of the top colour.
static const char *const SKY_FRAGMENT = R"(
layout(std140) uniform Scene { mat4 view; mat4 inv_view; mat4 projection; mat4 inv_projection; };
uniform vec4 colors[6]; // top, horizon, ground at the horizon, ground below, toward the sun and reach of its glow, its colour
in vec2 at;
out vec4 color;
void main() {
	vec4 point = inv_projection * vec4(at, 0.5, 1.0);
	vec3 way = normalize(mat3(inv_view) * (point.xyz / point.w));
	float height = asin(clamp(way.y, -1.0, 1.0)) / 1.5707963;
	// Both colours change mostly near the horizon.
	color = height > 0.0 ? mix(colors[1], colors[0], 1.0 - pow(1.0 - height, 6.7))
			: mix(colors[2], colors[3], 1.0 - pow(1.0 + height, 50.0));
	float off_sun = acos(clamp(dot(way, colors[4].xyz), -1.0, 1.0)) / max(colors[4].w, 0.001);
	if (colors[4].w > 0.0 && off_sun < 1.0 && height > 0.0) color = mix(color, colors[5], pow(1.0 - off_sun, 6.7));
	color.a = 1.0;
}
)";

void Renderer::draw_sky(const SceneView &view) {
    Ref<Sky> sky = view.environment->get_sky();
    Ref<ProceduralSkyMaterial> look = sky.is_valid() ? sky->get_material() : nullptr;
    if (look.is_null()) return;
    if (!sky_program) {
        std::string error;
        sky_program = link_program(TranslatedShader(), SKY_VERTEX, SKY_FRAGMENT, error);
        if (!sky_program) ERR_PRINT(String("Shader error: ") + error.c_str());
        sky_location = glGetUniformLocation(sky_program, "colors");
        glGenVertexArrays(1, &empty_vertex_array);
    }
    float colors[6][4] = {};
    write_color(colors[0], look->get_sky_top_color(), 1);
    write_color(colors[1], look->get_sky_horizon_color(), 1);
    write_color(colors[2], look->get_ground_horizon_color(), 1);
    write_color(colors[3], look->get_ground_bottom_color(), 1);
    // Only a sun in the first slot makes a glow. Otherwise colors[4] keeps its zeros, and the
    // shader's test of w skips the glow.
    if (!lights.empty() && block.lights[0].place[3] == 0) {
        const float *place = block.lights[0].place;
        // The light's direction is in view space, but the shader compares it with a direction in
        // world space.
        Vector3 toward = view.camera->get_camera_transform().basis.xform(Vector3(place[0], place[1], place[2]));
        std::copy_n(&toward.x, 3, colors[4]);
        colors[4][3] = float(Math::deg_to_rad(look->get_sun_angle_max()));
        for (int i = 0; i < 3; i++) colors[5][i] = block.lights[0].color[i] / float(Math::PI);
    }
    glUseProgram(sky_program);
    glUniform4fv(sky_location, 6, colors[0]);
    glUniform1f(glGetUniformLocation(sky_program, "far"), get_context_features().reversed_depth ? 0.0f : 1.0f);
    // A core profile needs a bound vertex array for any draw, even when the shader reads no
    // attributes.
    glBindVertexArray(empty_vertex_array);
    glEnable(GL_DEPTH_TEST);
    glDepthMask(GL_FALSE);
    glDisable(GL_CULL_FACE);
    glDisable(GL_BLEND);
    glDrawArrays(GL_TRIANGLES, 0, 3);
    statistics.draw_calls++;
}

} // namespace engine
