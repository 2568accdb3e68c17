#include <engine/gui/canvas_shader.h>

#include <engine/render/shader_compiler.h>

#include <godot_cpp/classes/shader_material.hpp>
#include <godot_cpp/core/error_macros.hpp>

#include <epoxy/gl.h>

namespace engine {

using namespace godot;

namespace {

const char VERTEX_HEAD[] = R"(
layout(location = 0) in vec2 engine_in_vertex;
layout(location = 1) in vec2 engine_in_uv;
layout(location = 2) in vec4 engine_in_color;
layout(location = 3) in uint engine_in_item;
uniform samplerBuffer engine_items;
uniform vec2 engine_pixels;
uniform float TIME;
out vec2 engine_uv;
out vec4 engine_color;
flat out vec4 engine_modulate;
vec2 VERTEX;
vec2 UV;
vec4 COLOR;
)";

const char VERTEX_MAIN[] = R"(
void main() {
	int row = int(engine_in_item) * 3;
	vec4 axes = texelFetch(engine_items, row);
	vec4 place = texelFetch(engine_items, row + 1);
	VERTEX = engine_in_vertex;
	UV = engine_in_uv;
	COLOR = engine_in_color;
	VERTEX_CODE
	vec2 at = axes.xy * VERTEX.x + axes.zw * VERTEX.y + place.xy;
	gl_Position = vec4(at.x * 2.0 / engine_pixels.x - 1.0, at.y * 2.0 / engine_pixels.y - 1.0, 0.0, 1.0);
	engine_uv = UV;
	engine_color = COLOR;
	engine_modulate = texelFetch(engine_items, row + 2);
}
)";

const char FRAGMENT_HEAD[] = R"(
in vec2 engine_uv;
in vec4 engine_color;
flat in vec4 engine_modulate;
uniform sampler2D TEXTURE;
uniform vec2 TEXTURE_PIXEL_SIZE;
uniform vec2 engine_pixels;
uniform float TIME;
out vec4 engine_out;
vec2 UV;
vec2 SCREEN_UV;
vec4 COLOR;
vec4 FRAGCOORD;
)";

const char FRAGMENT_MAIN[] = R"(
void main() {
	UV = engine_uv;
	FRAGCOORD = gl_FragCoord;
	SCREEN_UV = FRAGCOORD.xy / engine_pixels;
	COLOR = engine_color * texture(TEXTURE, UV);
	FRAGMENT_CODE
	engine_out = COLOR * engine_modulate;
}
)";

// The plain program is kept as short as possible: it draws nearly every pixel, often without a graphics card.
const char PLAIN_VERTEX[] = R"(#version 140
#extension GL_ARB_explicit_attrib_location : require
layout(location = 0) in vec2 vertex;
layout(location = 1) in vec2 uv;
layout(location = 2) in vec4 color;
layout(location = 3) in uint item;
uniform samplerBuffer engine_items;
uniform vec2 engine_pixels;
out vec2 spot;
out vec4 tint;
void main() {
	int row = int(item) * 3;
	vec4 axes = texelFetch(engine_items, row);
	vec4 place = texelFetch(engine_items, row + 1);
	vec2 at = axes.xy * vertex.x + axes.zw * vertex.y + place.xy;
	gl_Position = vec4(at.x * 2.0 / engine_pixels.x - 1.0, at.y * 2.0 / engine_pixels.y - 1.0, 0.0, 1.0);
	spot = uv;
	tint = color * texelFetch(engine_items, row + 2);
}
)";

const char PLAIN_FRAGMENT[] = R"(#version 140
in vec2 spot;
in vec4 tint;
uniform sampler2D TEXTURE;
out vec4 shown;
void main() {
	shown = tint * texture(TEXTURE, spot);
}
)";

const char PREMULTIPLIED_FRAGMENT[] = R"(#version 140
in vec2 spot;
in vec4 tint;
uniform sampler2D TEXTURE;
out vec4 shown;
void main() {
	vec4 texel = texture(TEXTURE, spot);
	shown = tint * vec4(texel.rgb / max(texel.a, 0.001), texel.a);
}
)";

CanvasProgram finish(uint32_t program) {
    CanvasProgram result;
    result.program = program;
    if (!program) return result;
    result.pixels = glGetUniformLocation(program, "engine_pixels");
    result.time = glGetUniformLocation(program, "TIME");
    result.texture_pixel = glGetUniformLocation(program, "TEXTURE_PIXEL_SIZE");
    glUseProgram(program);
    glUniform1i(glGetUniformLocation(program, "engine_items"), RECORD_UNIT);
    glUniform1i(glGetUniformLocation(program, "TEXTURE"), TEXTURE_UNIT);
    return result;
}

uint32_t compile(GLenum stage, const char *code) {
    uint32_t shader = glCreateShader(stage);
    glShaderSource(shader, 1, &code, nullptr);
    glCompileShader(shader);
    return shader;
}

CanvasProgram make_plain(const char *fragment_code) {
    uint32_t program = glCreateProgram();
    uint32_t vertex = compile(GL_VERTEX_SHADER, PLAIN_VERTEX), fragment = compile(GL_FRAGMENT_SHADER, fragment_code);
    glAttachShader(program, vertex);
    glAttachShader(program, fragment);
    glLinkProgram(program);
    glDeleteShader(vertex);
    glDeleteShader(fragment);
    GLint linked = 0;
    glGetProgramiv(program, GL_LINK_STATUS, &linked);
    ERR_FAIL_COND_V_MSG(!linked, CanvasProgram(), "The graphics driver refuses the interface's own shader.");
    return finish(program);
}

std::string with_code(std::string text, const char *mark, const char *code) {
    return text.replace(text.find(mark), std::string(mark).size(), code);
}

} // namespace

const CanvasProgram &get_plain_program(bool premultiplied) {
    static const CanvasProgram programs[] = {make_plain(PLAIN_FRAGMENT), make_plain(PREMULTIPLIED_FRAGMENT)};
    return programs[premultiplied];
}

const CanvasProgram &get_program_of(ShaderMaterial *material) {
    struct Made {
        std::shared_ptr<const TranslatedShader> shader; // kept alive here, because its address is the key
        CanvasProgram program;
    };
    static auto &all = *new std::unordered_map<const TranslatedShader *, Made>;
    Ref<Shader> source = material->get_shader();
    if (source.is_null()) return get_plain_program(false);
    const std::shared_ptr<const TranslatedShader> &shader = source->_get_translated();
    static const CanvasProgram nothing;
    if (!shader) return nothing;
    if (shader->type != ShaderType::CANVAS_ITEM) return get_plain_program(false);
    auto [found, fresh] = all.try_emplace(shader.get(), Made{shader, {}});
    if (fresh) {
        std::string error;
        uint32_t program =
            link_program(*shader,
                         VERTEX_HEAD + shader->head + shader->vertex +
                             with_code(VERTEX_MAIN, "VERTEX_CODE", shader->has_vertex ? "vertex();" : ""),
                         FRAGMENT_HEAD + shader->head + shader->fragment +
                             with_code(FRAGMENT_MAIN, "FRAGMENT_CODE", shader->has_fragment ? "fragment();" : ""),
                         error, MATERIAL_UNIT);
        if (!program) ERR_PRINT(String::utf8(error.c_str()));
        found->second.program = finish(program);
    }
    return found->second.program;
}

} // namespace engine
