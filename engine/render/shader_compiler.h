#pragma once

#include <engine/render/global_parameters.h>

#include <godot_cpp/classes/texture2d.hpp>
#include <godot_cpp/variant/string_name.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

// Translates the engine's shading language to GLSL 1.40.
//
// The language is GLSL with other built-ins, so functions stay as they are written. The translator resolves includes,
// parses the head (type, render modes, uniforms, varyings) and gives each stage only the functions it calls. The
// renderer then puts the text together: its own inputs and built-ins first, then these parts, then a main() that calls
// vertex() or fragment(). For 3D, scene_shader.cpp does that; for 2D, canvas_shader.cpp does the same with canvas_item
// shaders.

namespace engine {

enum class ShaderType : uint8_t { SPATIAL, CANVAS_ITEM };

struct ShaderUniform {
    enum Type : uint8_t { BOOL, INT, FLOAT, VEC2, VEC3, VEC4, MAT4, SAMPLER };
    enum DefaultTexture : uint8_t { WHITE, BLACK, TRANSPARENT };

    godot::StringName name;
    Type type = FLOAT;
    int array_size = 0; // 0: not an array
    bool source_color = false;
    bool repeat = false;
    bool nearest = false;
    DefaultTexture default_texture = WHITE;
    int offset = 0;                   // byte offset in the material's uniform block; for a sampler, its index
    std::vector<float> default_value; // empty: zeros
};

// The line numbers in #line directives also contain the file: line 12 of the second file is 2 * FILE_STEP + 12.
constexpr int FILE_STEP = 100000;

struct TranslatedShader {
    ShaderType type = ShaderType::SPATIAL;
    std::vector<godot::StringName> render_modes;
    std::vector<ShaderUniform> uniforms; // the material's own, without global ones
    int block_size = 0;                  // bytes, a multiple of 16
    int sampler_count = 0;

    // GLSL. `head` goes first in both stages: constants, and the uniform block "Material" (binding 1).
    std::string head;
    std::string vertex, fragment; // each with its functions, vertex() and fragment() among them
    bool has_vertex = false, has_fragment = false, has_light = false;
    bool writes_alpha = false;        // fragment() mentions ALPHA
    bool moves_vertices = false;      // vertex() mentions VERTEX or a matrix that transforms it
    std::vector<godot::String> files; // the shader, then its includes; see FILE_STEP

    std::string error; // not empty: the shader can't be used, "res://shaders/farm.gdshader:12: …"

    mutable std::shared_ptr<void> programs; // made by the renderer, shared by all materials with this shader

    bool has_mode(const char *mode) const;
    const ShaderUniform *find(const godot::StringName &name) const;
};

// `path` names the text in messages and may be empty.
std::shared_ptr<const TranslatedShader> translate_shader(const godot::String &code, const godot::String &path);

// Compiles and links `vertex` and `fragment`, which are complete except for the #version line. Returns 0 on failure;
// `error` then names the file and line of the shader as written. Binds the uniform blocks ("Scene" 0, "Material" 1,
// "Canvas" 2, "Globals" 3), and the material's samplers to the units from `first_unit` on.
uint32_t link_program(const TranslatedShader &shader, const std::string &vertex, const std::string &fragment,
                      std::string &error, int first_unit = 0);

// The uniform values of one material, in the layout of its shader's uniform block. Sent to the driver only when they
// have changed.
class MaterialBlock {
public:
    ~MaterialBlock();
    MaterialBlock() = default;
    MaterialBlock(const MaterialBlock &) = delete;
    MaterialBlock &operator=(const MaterialBlock &) = delete;

    // Switches to another shader: takes its values from `values`, or the shader's defaults where there are none.
    void set_shader(std::shared_ptr<const TranslatedShader> shader,
                    const std::unordered_map<godot::StringName, godot::Variant, godot::internal::NameHash> &values);
    void set_value(const godot::StringName &name,
                   const godot::Variant &value); // nil: the default; unknown names are ignored
    const std::shared_ptr<const TranslatedShader> &get_shader() const { return shader; }
    // Uploads the values if they have changed, then binds the block and the textures. The textures use the units from
    // `first_unit` on.
    void bind(int first_unit = 0);

private:
    std::shared_ptr<const TranslatedShader> shader;
    std::vector<uint8_t> bytes;
    std::vector<godot::Ref<godot::Texture2D>> textures; // by sampler number
    uint32_t buffer = 0;
    bool unsent = true;

    void pack(const ShaderUniform &uniform, const godot::Variant &value);
};

} // namespace engine
