#pragma once

#include <godot_cpp/classes/texture2d.hpp>
#include <godot_cpp/variant/string_name.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

// From the engine's shading language to GLSL 3.30.
//
// The language is GLSL with other built-ins, so functions stay as they are written. The translator resolves includes,
// takes the head apart (type, render modes, uniforms, varyings) and gives each stage only the functions it calls.
// Whoever draws puts the parts together: its own inputs and built-ins first, then the parts, then a main() that calls
// vertex() or fragment(). The 3D renderer does that in scene_shader.cpp, the 2D part for canvas_item shaders likewise.

namespace engine {

enum class ShaderType : uint8_t { SPATIAL, CANVAS_ITEM };

struct ShaderUniform {
    enum Type : uint8_t { BOOL, INT, FLOAT, VEC2, VEC3, VEC4, MAT4, SAMPLER };
    enum DefaultTexture : uint8_t { WHITE, BLACK, TRANSPARENT };

    godot::StringName name;
    Type type = FLOAT;
    int array_size = 0; // 0: no array
    bool source_color = false;
    bool repeat = false;
    bool nearest = false;
    DefaultTexture default_texture = WHITE;
    int offset = 0;                   // in the material's block, bytes; of a sampler: its number, from 0
    std::vector<float> default_value; // empty: zeros
};

// In #line directives line 12 of the second file is 2 * FILE_STEP + 12.
constexpr int FILE_STEP = 100000;

struct TranslatedShader {
    ShaderType type = ShaderType::SPATIAL;
    std::vector<godot::StringName> render_modes;
    std::vector<ShaderUniform> uniforms; // of the material; global ones are not among them
    int block_size = 0;                  // bytes, a multiple of 16
    int sampler_count = 0;

    // GLSL. `head` belongs into both stages before the rest: constants, and the uniform block "Material" (binding 1).
    std::string head;
    std::string vertex, fragment; // each with its varyings and functions, vertex() and fragment() among them
    bool has_vertex = false, has_fragment = false, has_light = false;
    bool writes_alpha = false;        // fragment() names ALPHA
    bool moves_vertices = false;      // vertex() names VERTEX or a matrix that places it
    std::vector<godot::String> files; // the shader, then its includes; see FILE_STEP

    std::string error; // not empty: it can't be used; "res://shaders/farm.gdshader:12: …"

    mutable std::shared_ptr<void> programs; // of whoever draws with it, shared by all its materials

    bool has_mode(const char *mode) const;
    const ShaderUniform *find(const godot::StringName &name) const;
};

// `path` names the text in messages and may be empty.
std::shared_ptr<const TranslatedShader> translate_shader(const godot::String &code, const godot::String &path);

// Compiles and links `vertex` and `fragment`, whole texts but for the line #version. 0: failed, and `error` tells file
// and line of the shader as written. Uniform blocks are bound: "Scene" 0, "Material" 1, "Canvas" 2, "Globals" 3; the
// samplers of the material to the units from `first_unit` on.
uint32_t link_program(const TranslatedShader &shader, const std::string &vertex, const std::string &fragment,
                      std::string &error, int first_unit = 0);

// Values that all materials share (global uniform). They stand in the block "Globals" (binding 3) that `head` declares
// when a shader uses one.
void set_global_parameter(const godot::StringName &name, const godot::Variant &value);
godot::Variant get_global_parameter(const godot::StringName &name); // nil: nobody knows it
void reset_global_parameters();                                     // to what the project declares (shader_globals/…)
// Uploads what has changed and binds the block. `neutral`: pictures that are kept for good are taken in default light.
void bind_global_parameters(bool neutral);

// The uniform values of one material: packed as the shader wants them, sent when they have changed.
class MaterialBlock {
public:
    ~MaterialBlock();
    MaterialBlock() = default;
    MaterialBlock(const MaterialBlock &) = delete;
    MaterialBlock &operator=(const MaterialBlock &) = delete;

    // Another shader: all values anew from `values`, the shader's defaults for the others.
    void set_shader(std::shared_ptr<const TranslatedShader> shader,
                    const std::unordered_map<godot::StringName, godot::Variant> &values);
    void set_value(const godot::StringName &name,
                   const godot::Variant &value); // nil: the default; unknown names: nothing
    const std::shared_ptr<const TranslatedShader> &get_shader() const { return shader; }
    // Uploads if needed, binds the block and the textures with samplers from `first_unit` on.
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
