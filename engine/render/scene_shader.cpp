/*
 * Builds the GL programs that draw spatial shaders. SceneShader::of() attaches one SceneShader to
 * each translated text, and its constructor turns the render modes into pipeline state.
 * get_program() then picks a variant by pass and lighting, and on first use puts its text together
 * from the constant pieces below and the translated functions. SceneProgram::bind() sends the
 * values that change from draw to draw, while camera, lights and fog come from the shared Scene
 * block.
 */
#include <engine/render/scene_shader.h>

#include <engine/render/gl_context.h>

#include <epoxy/gl.h>

#include <godot_cpp/core/error_macros.hpp>

using namespace godot;

namespace engine {

// Must match SceneBlock byte for byte under std140. The members before the lights end at byte 392,
// but an array of structs starts at a multiple of 16, here 400, which is why the C++ struct has
// two ints of padding. The array length must equal MOST_LIGHTS.
static const char *const SCENE_BLOCK = R"(
struct EngineLight { vec4 place; vec4 color; vec4 more; };
layout(std140) uniform Scene {
	mat4 VIEW_MATRIX;
	mat4 INV_VIEW_MATRIX;
	mat4 PROJECTION_MATRIX;
	mat4 INV_PROJECTION_MATRIX;
	mat4 engine_shadow;
	vec4 engine_ambient;
	vec4 engine_fog;
	vec4 engine_shadow_values;
	vec2 VIEWPORT_SIZE;
	float TIME;
	int engine_orthogonal;
	int engine_light_count;
	int engine_soft_shadows;
	EngineLight engine_lights[16];
};
)";

// The locations are those of VertexAttribute. A mat3x4 takes up three of them, 5 to 7, so the tint
// follows at 8. The built-ins are plain globals, so that vertex() and the functions it calls can
// read and change them.
static const char *const VERTEX_HEAD = R"(
layout(location = 0) in vec3 engine_in_vertex;
layout(location = 1) in vec4 engine_in_normal;
layout(location = 2) in vec4 engine_in_color;
layout(location = 3) in vec2 engine_in_uv;
layout(location = 4) in vec2 engine_in_uv2;
layout(location = 5) in mat3x4 engine_in_rows;
layout(location = 8) in vec4 engine_in_tint;
layout(location = 9) in vec4 engine_in_custom;
uniform mat4 engine_node;
out vec3 engine_vertex;
out vec3 engine_normal;
out vec4 engine_color;
out vec2 engine_uv;
out vec2 engine_uv2;
vec3 VERTEX;
vec3 NORMAL;
vec4 COLOR;
vec2 UV;
vec2 UV2;
vec4 INSTANCE_CUSTOM;
mat4 MODEL_MATRIX;
mat4 MODELVIEW_MATRIX;
)";

// The instance matrix arrives as three rows, hence the transpose. Normals are turned by the cross
// products of the axes, which equal the inverse transpose times the determinant: with x scaled by
// 2, the normal (1, 1, 0) becomes (1, 2, 0). Its length is left alone because the fragment stage
// normalizes it. With ENGINE_SKIP_TRANSFORM, vertex() itself must leave VERTEX and NORMAL in view
// space, since only the projection follows.
static const char *const VERTEX_MAIN = R"(
void main() {
	mat4 placed = transpose(mat4(engine_in_rows[0], engine_in_rows[1], engine_in_rows[2], vec4(0.0, 0.0, 0.0, 1.0)));
	MODEL_MATRIX = engine_node * placed;
	MODELVIEW_MATRIX = VIEW_MATRIX * MODEL_MATRIX;
	VERTEX = engine_in_vertex;
	NORMAL = engine_in_normal.xyz;
	COLOR = engine_in_color * engine_in_tint;
	UV = engine_in_uv;
	UV2 = engine_in_uv2;
	INSTANCE_CUSTOM = engine_in_custom;
	ENGINE_VERTEX
#ifndef ENGINE_SKIP_TRANSFORM
	VERTEX = (MODELVIEW_MATRIX * vec4(VERTEX, 1.0)).xyz;
	// Right under uneven scale too, and for mirrored models
	mat3 axes = mat3(MODELVIEW_MATRIX);
	mat3 turned = mat3(cross(axes[1], axes[2]), cross(axes[2], axes[0]), cross(axes[0], axes[1]));
	NORMAL = turned * NORMAL * (dot(axes[0], turned[0]) < 0.0 ? -1.0 : 1.0);
#endif
	engine_vertex = VERTEX;
	engine_normal = NORMAL;
	engine_color = COLOR;
	engine_uv = UV;
	engine_uv2 = UV2;
	gl_Position = PROJECTION_MATRIX * vec4(VERTEX, 1.0);
}
)";

// The initial values hold for whatever fragment() leaves unset. The LIGHT group and ATTENUATION
// are written anew before each call of light(), which adds to DIFFUSE_LIGHT and SPECULAR_LIGHT, so
// these two have to start at zero.
static const char *const FRAGMENT_HEAD = R"(
uniform sampler2DShadow engine_shadow_map;
uniform int engine_light_mask;
in vec3 engine_vertex;
in vec3 engine_normal;
in vec4 engine_color;
in vec2 engine_uv;
in vec2 engine_uv2;
out vec4 engine_out;
vec3 VERTEX;
vec3 NORMAL;
vec3 VIEW;
vec4 COLOR;
vec2 UV;
vec2 UV2;
vec3 ALBEDO = vec3(1.0);
float ALPHA = 1.0;
vec3 EMISSION = vec3(0.0);
float AO = 1.0;
float ROUGHNESS = 1.0;
float SPECULAR = 0.5;
float METALLIC = 0.0;
vec3 LIGHT;
vec3 LIGHT_COLOR;
bool LIGHT_IS_DIRECTIONAL;
float ATTENUATION;
vec3 DIFFUSE_LIGHT = vec3(0.0);
vec3 SPECULAR_LIGHT = vec3(0.0);
#define FRAGCOORD gl_FragCoord
#define FRONT_FACING gl_FrontFacing
#define SCREEN_UV (gl_FragCoord.xy / VIEWPORT_SIZE)
)";

// Stands in when the shader has no light() of its own. Light colours arrive multiplied by pi,
// which the divisions take out again. The highlight's exponent grows from 8 towards 128 as the
// surface gets smoother: roughness 0.5 gives 8 + 120 * 0.25 = 38.
static const char *const PLAIN_LIGHT = R"(
void light() {
	DIFFUSE_LIGHT += clamp(dot(NORMAL, LIGHT), 0.0, 1.0) * ATTENUATION * LIGHT_COLOR / PI;
	float gloss = 1.0 - ROUGHNESS;
	if (gloss > 0.0 && SPECULAR > 0.0) {
		float glint = pow(max(dot(NORMAL, normalize(LIGHT + VIEW)), 0.0), 8.0 + 120.0 * gloss * gloss);
		SPECULAR_LIGHT += LIGHT_COLOR / PI * SPECULAR * gloss * glint * ATTENUATION;
	}
}
)";

// Shadows fade out between two distances: with 80 and 100 metres, a point at 90 gets half of its
// shadow. A lamp's light reaches exactly zero at its range: for a range of 10 metres and a point
// at 5, share goes from 0.5 to 0.25 to 0.9375, and its square, 0.88, is multiplied by the distance
// falloff. Where ENGINE_ONE_SUN is 1, light 0 is added without a look at its bit in the mask, and
// the loop starts at light 1.
static const char *const FRAGMENT_MAIN = R"(
#ifndef ENGINE_UNSHADED
float engine_sunlight() { // 1: no shadow falls here
#ifdef ENGINE_NO_SHADOWS
	return 1.0;
#else
	float away = -engine_vertex.z;
	if (away > engine_shadow_values.z) return 1.0;
	vec3 out_of_face = normalize(engine_normal) * (gl_FrontFacing ? engine_shadow_values.x : -engine_shadow_values.x);
	vec4 at = engine_shadow * vec4(engine_vertex + out_of_face, 1.0);
	float lit = texture(engine_shadow_map, at.xyz);
	if (engine_soft_shadows != 0) {
		float r = engine_shadow_values.w;
		lit += texture(engine_shadow_map, at.xyz + vec3(r, 0.4 * r, 0.0)) + texture(engine_shadow_map, at.xyz + vec3(-0.4 * r, r, 0.0))
			+ texture(engine_shadow_map, at.xyz + vec3(-r, -0.4 * r, 0.0)) + texture(engine_shadow_map, at.xyz + vec3(0.4 * r, -r, 0.0));
		lit *= 0.2;
	}
	return mix(lit, 1.0, clamp((away - engine_shadow_values.y) / (engine_shadow_values.z - engine_shadow_values.y), 0.0, 1.0));
#endif
}

void engine_add_sun(int i, float sunlight) {
	LIGHT = engine_lights[i].place.xyz;
	LIGHT_COLOR = engine_lights[i].color.rgb;
	LIGHT_IS_DIRECTIONAL = true;
	ATTENUATION = mix(1.0, sunlight, engine_lights[i].more.y);
	light();
}

void engine_add_lamp(int i) {
	vec3 way = engine_lights[i].place.xyz - engine_vertex;
	float metres = max(length(way), 0.0001);
	float share = metres * engine_lights[i].more.x;
	share *= share;
	share = 1.0 - share * share;
	if (share <= 0.0) return;
	LIGHT = way / metres;
	LIGHT_COLOR = engine_lights[i].color.rgb;
	LIGHT_IS_DIRECTIONAL = false;
	ATTENUATION = share * share * pow(metres, -engine_lights[i].color.w);
	light();
}
#endif

void main() {
	VERTEX = engine_vertex;
	NORMAL = normalize(engine_normal);
#ifdef ENGINE_TWO_SIDED
	if (!gl_FrontFacing) NORMAL = -NORMAL;
#endif
	VIEW = engine_orthogonal != 0 ? vec3(0.0, 0.0, 1.0) : -normalize(VERTEX);
	COLOR = engine_color;
	UV = engine_uv;
	UV2 = engine_uv2;
	ENGINE_FRAGMENT
#ifdef ENGINE_UNSHADED
	vec3 color = ALBEDO + EMISSION;
#else
	float sunlight = engine_sunlight(); // once: only one light has shadows
#if ENGINE_ONE_SUN
	engine_add_sun(0, sunlight);
#endif
#ifndef ENGINE_SUN_ALONE
	for (int i = ENGINE_ONE_SUN; i < engine_light_count; i++) {
		if ((engine_light_mask >> i & 1) == 0) continue;
#if !ENGINE_ONE_SUN
		if (engine_lights[i].place.w == 0.0) {
			engine_add_sun(i, sunlight);
			continue;
		}
#endif
		engine_add_lamp(i);
	}
#endif
#ifndef ENGINE_NO_AMBIENT
	DIFFUSE_LIGHT += AO * engine_ambient.rgb;
#endif
	vec3 color = EMISSION + ALBEDO * DIFFUSE_LIGHT + SPECULAR_LIGHT;
#endif
#ifndef ENGINE_NO_FOG
	if (engine_fog.w > 0.0) color = mix(engine_fog.rgb, color, exp(-engine_fog.w * length(engine_vertex)));
#endif
	engine_out = vec4(color, ENGINE_ALPHA);
}
)";

// Replaces the first occurrence only. `what` must occur in the text, because replace() throws when
// find() comes back with npos.
static std::string with(std::string text, const std::string &what, const std::string &instead) {
    return text.replace(text.find(what), what.size(), instead);
}

// The cache sits in the translated text as a shared_ptr<void>, so the cast is right only as long
// as nothing but a SceneShader is stored there for this text. The SceneShader refers back to the
// text by plain reference, which avoids an ownership cycle; whoever keeps the result must
// therefore keep the text alive too.
std::shared_ptr<SceneShader> SceneShader::of(const std::shared_ptr<const TranslatedShader> &text) {
    if (!text->programs) text->programs = std::make_shared<SceneShader>(*text);
    return std::static_pointer_cast<SceneShader>(text->programs);
}

SceneShader::SceneShader(const TranslatedShader &text) : text(text) {
    static uint32_t last = 0;
    id = ++last;
    unshaded = text.has_mode("unshaded");
    add = text.has_mode("blend_add");
    depth_test = !text.has_mode("depth_test_disabled");
    // Without a depth test the drawing order matters, and only transparent surfaces are sorted by distance.
    transparent = text.writes_alpha || add || !depth_test;
    // Opaque surfaces write depth by default, transparent ones only with depth_draw_always.
    // depth_draw_never wins over both.
    depth_write = !text.has_mode("depth_draw_never") && (!transparent || text.has_mode("depth_draw_always"));
    moves_vertices = text.has_vertex && (text.moves_vertices || text.has_mode("skip_vertex_transform"));
    cull = text.has_mode("cull_disabled") ? CULL_NONE : text.has_mode("cull_front") ? CULL_FRONT : CULL_BACK;
}

// Without a context there is nothing left to delete from, and GL calls would be invalid. Slots
// that were never linked hold 0, which glDeleteProgram() ignores.
SceneShader::~SceneShader() {
    if (!has_context()) return;
    for (const auto &of_pass : programs)
        for (const SceneProgram &program : of_pass) glDeleteProgram(program.program);
}

// The order matters: the define must precede the #ifndef that tests it, and the built-ins must be
// declared before the translated functions that use them. link_program() adds the #version line.
std::string SceneShader::vertex_text() const {
    std::string head = text.has_mode("skip_vertex_transform") ? "#define ENGINE_SKIP_TRANSFORM\n" : "";
    return head + SCENE_BLOCK + text.head + VERTEX_HEAD + text.vertex +
           with(VERTEX_MAIN, "ENGINE_VERTEX", text.has_vertex ? "vertex();" : "");
}

std::string SceneShader::fragment_text(ScenePass pass, SceneLighting lighting) const {
    // Only depth is wanted in this pass, so fragment() is left out altogether.
    if (pass == ScenePass::DEPTH) return "void main() {}\n";
    std::string head;
    if (unshaded) head += "#define ENGINE_UNSHADED\n";
    if (cull == CULL_NONE) head += "#define ENGINE_TWO_SIDED\n";
    if (pass == ScenePass::WITHOUT_SHADOWS || text.has_mode("shadows_disabled")) head += "#define ENGINE_NO_SHADOWS\n";
    if (text.has_mode("ambient_light_disabled")) head += "#define ENGINE_NO_AMBIENT\n";
    // The number is used both as a condition and as the first index of the lamp loop.
    head += lighting == SceneLighting::ANY ? "#define ENGINE_ONE_SUN 0\n" : "#define ENGINE_ONE_SUN 1\n";
    if (lighting == SceneLighting::SUN_ALONE) head += "#define ENGINE_SUN_ALONE\n";
    // Both one-sun variants are built without fog, so a scene with fog has to ask for ANY.
    if (lighting != SceneLighting::ANY || text.has_mode("fog_disabled")) head += "#define ENGINE_NO_FOG\n";
    head += std::string("#define ENGINE_ALPHA ") + (text.writes_alpha ? "ALPHA\n" : "1.0\n");
    // light() is left out of unshaded programs, where nothing calls it.
    return head + SCENE_BLOCK + text.head + FRAGMENT_HEAD + text.fragment +
           (text.has_light || unshaded ? "" : PLAIN_LIGHT) +
           with(FRAGMENT_MAIN, "ENGINE_FRAGMENT", text.has_fragment ? "fragment();" : "");
}

// Returns a pointer into this object's own table, valid for as long as the object lives. The first
// use of a variant can change the current GL program, so call glUseProgram() after this and not
// before.
SceneProgram *SceneShader::get_program(ScenePass pass, SceneLighting lighting) {
    if (unshaded && pass == ScenePass::WITHOUT_SHADOWS) pass = ScenePass::WITH_SHADOWS; // the shader text is the same
    // Without lighting code these two variants are the same. ANY stays separate because it can
    // contain fog.
    if (unshaded && lighting == SceneLighting::SUN_AND_LAMPS) lighting = SceneLighting::SUN_ALONE;
    SceneProgram &program = programs[int(pass)][int(lighting)];
    if (!program.tried) {
        // Set before linking, so that a faulty shader is neither compiled nor reported again on
        // later calls.
        program.tried = true;
        std::string error;
        program.program = link_program(text, vertex_text(), fragment_text(pass, lighting), error, FIRST_MATERIAL_UNIT);
        if (!program.program) {
            ERR_PRINT(String("Shader error: ") + error.c_str());
        } else {
            program.node_location = glGetUniformLocation(program.program, "engine_node");
            program.lights_location = glGetUniformLocation(program.program, "engine_light_mask");
            int shadow_location = glGetUniformLocation(program.program, "engine_shadow_map");
            // The location is -1 where the linked program has no use for the shadow map, as in
            // unshaded ones. A sampler's unit is stored in the program, so setting it once is
            // enough.
            if (shadow_location >= 0) {
                glUseProgram(program.program);
                glUniform1i(shadow_location, SHADOW_UNIT);
                glUseProgram(0);
            }
        }
    }
    return program.program ? &program : nullptr;
}

// The program must be current, since glUniform calls act on the current one. A given matrix is
// sent each time, but identity only if something else came before: null, null, matrix, null sends
// identity, nothing, the matrix, then identity again.
void SceneProgram::bind(const float *node, uint32_t light_mask) {
    static constexpr float IDENTITY[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    if (node || !node_is_identity) glUniformMatrix4fv(node_location, 1, GL_FALSE, node ? node : IDENTITY);
    node_is_identity = !node;
    // No mask of sixteen lights equals the starting value ~0u, so the first call gets past this
    // test.
    if (lights == light_mask) return;
    lights = light_mask;
    if (lights_location >= 0) glUniform1i(lights_location, GLint(light_mask));
}

} // namespace engine
