/*
 * Turns materials into the state that drawing needs, and does so only when _get_state() or
 * _get_canvas_block() asks for it. A BaseMaterial3D writes its own shader text from its settings
 * and shares the translation with materials of the same settings; its setters merely note whether
 * the shader or just the values are out of date. A ShaderMaterial takes the translation from its
 * Shader and keeps the parameters itself, so they outlast a change of shader. Both return null
 * when there is no usable shader.
 */
#include <engine/core/names.h>
#include <engine/render/material_state.h>

#include <godot_cpp/classes/base_material3d.hpp>
#include <godot_cpp/classes/shader_material.hpp>

using namespace engine;

namespace godot {

// --- Material

Material::Material() = default;
// Defined here because destroying the state through its unique_ptr needs the complete type.
Material::~Material() = default;

void Material::set_render_priority(int priority) {
    render_priority = CLAMP(priority, RENDER_PRIORITY_MIN, RENDER_PRIORITY_MAX);
    // _get_state() copies the priority only when it creates the state, so later changes have to be
    // written through.
    if (state) state->priority = render_priority;
}

void Material::_bind_methods() { BIND_PROPERTY(Material, render_priority); }

// --- BaseMaterial3D

void BaseMaterial3D::set_albedo(const Color &color) {
    if (albedo == color) return;
    albedo = color;
    values_changed = true;
}

void BaseMaterial3D::set_texture(TextureParam param, const Ref<Texture2D> &texture) {
    ERR_FAIL_INDEX(param, TEXTURE_MAX);
    if (textures[param] == texture) return;
    // The shader samples a texture only if there is one, so setting the first or removing the last
    // needs another shader, while swapping one for another needs only new values. `|=` keeps a
    // change that is still waiting.
    kind_changed |= textures[param].is_null() != texture.is_null();
    textures[param] = texture;
    values_changed = true;
}

Ref<Texture2D> BaseMaterial3D::get_texture(TextureParam param) const {
    ERR_FAIL_INDEX_V(param, TEXTURE_MAX, nullptr);
    return textures[param];
}

void BaseMaterial3D::set_roughness(float value) {
    roughness = value;
    values_changed = true;
}

void BaseMaterial3D::set_specular(float value) {
    specular = value;
    values_changed = true;
}

void BaseMaterial3D::set_flag(Flags flag, bool on) {
    ERR_FAIL_INDEX(flag, FLAG_MAX);
    // Flags are part of the shader's key in standard_shader(), not uniforms, so a change counts as
    // one of kind.
    change_kind(flags[flag], on);
}

bool BaseMaterial3D::get_flag(Flags flag) const {
    ERR_FAIL_INDEX_V(flag, FLAG_MAX, false);
    return flags[flag];
}

void BaseMaterial3D::_bind_methods() {
    BIND_PROPERTY_AS(BaseMaterial3D, "albedo_color", set_albedo, get_albedo);
    BIND_PROPERTY(BaseMaterial3D, roughness);
    BIND_PROPERTY_AS(BaseMaterial3D, "metallic_specular", set_specular, get_specular);
    BIND_PROPERTY(BaseMaterial3D, shading_mode);
    BIND_PROPERTY(BaseMaterial3D, transparency);
    BIND_PROPERTY(BaseMaterial3D, blend_mode);
    BIND_PROPERTY(BaseMaterial3D, cull_mode);
    BIND_PROPERTY(BaseMaterial3D, billboard_mode);
    ClassDB::bind_method(D_METHOD("set_texture", "param", "texture"), &BaseMaterial3D::set_texture);
    ClassDB::bind_method(D_METHOD("get_texture", "param"), &BaseMaterial3D::get_texture);
    ClassDB::add_property(get_class_static(), PropertyInfo(Variant::OBJECT, "albedo_texture"), "set_texture",
                          "get_texture", TEXTURE_ALBEDO);
    ClassDB::bind_method(D_METHOD("set_flag", "flag", "enable"), &BaseMaterial3D::set_flag);
    ClassDB::bind_method(D_METHOD("get_flag", "flag"), &BaseMaterial3D::get_flag);
    const std::pair<const char *, Flags> names[] = {{"no_depth_test", FLAG_DISABLE_DEPTH_TEST},
                                                    {"vertex_color_use_as_albedo", FLAG_ALBEDO_FROM_VERTEX_COLOR},
                                                    {"vertex_color_is_srgb", FLAG_SRGB_VERTEX_COLOR},
                                                    {"billboard_keep_scale", FLAG_BILLBOARD_KEEP_SCALE}};
    for (const auto &[name, flag] : names)
        ClassDB::add_property(get_class_static(), PropertyInfo(Variant::BOOL, name), "set_flag", "get_flag", flag);
}

} // namespace godot

namespace engine {

using namespace godot;

// One shader text for each combination of settings; all materials with these settings share its programs.
static std::unordered_map<uint32_t, std::shared_ptr<const TranslatedShader>> &standard_shaders() {
    // Never destroyed, so no destructor runs at exit; release_standard_shaders() empties it
    // instead. Materials that still hold a shader keep it alive.
    static auto &shaders = *new std::unordered_map<uint32_t, std::shared_ptr<const TranslatedShader>>;
    return shaders;
}

void release_standard_shaders() { standard_shaders().clear(); }

// Every setting read here must also be in the key of standard_shader(), or materials with
// different settings would share one text. The uniforms have to carry the names that _get_state()
// sets.
static std::string standard_text(const BaseMaterial3D &m) {
    bool lit = m.get_shading_mode() != BaseMaterial3D::SHADING_MODE_UNSHADED;
    bool painted = m.get_flag(BaseMaterial3D::FLAG_ALBEDO_FROM_VERTEX_COLOR);
    bool textured = m.get_texture(BaseMaterial3D::TEXTURE_ALBEDO).is_valid();
    std::string text = "shader_type spatial;\nrender_mode blend_mix";
    if (!lit) text += ", unshaded";
    if (m.get_blend_mode() == BaseMaterial3D::BLEND_MODE_ADD) text += ", blend_add";
    if (m.get_cull_mode() == BaseMaterial3D::CULL_DISABLED) text += ", cull_disabled";
    if (m.get_cull_mode() == BaseMaterial3D::CULL_FRONT) text += ", cull_front";
    if (m.get_flag(BaseMaterial3D::FLAG_DISABLE_DEPTH_TEST)) text += ", depth_test_disabled";
    text += ";\nuniform vec4 albedo : source_color = vec4(1.0);\n"
            "uniform float roughness = 1.0;\nuniform float specular = 0.5;\n";
    if (textured) text += "uniform sampler2D texture_albedo : source_color;\n";

    text += "void vertex() {\n";
    // The sRGB flag has an effect only together with vertex colours.
    if (painted && m.get_flag(BaseMaterial3D::FLAG_SRGB_VERTEX_COLOR))
        text += "COLOR.rgb = engine_linear(COLOR.rgb);\n";
    if (m.get_billboard_mode() == BaseMaterial3D::BILLBOARD_ENABLED) {
        text += m.get_flag(BaseMaterial3D::FLAG_BILLBOARD_KEEP_SCALE)
                    ? "vec3 size = vec3(length(MODEL_MATRIX[0]), length(MODEL_MATRIX[1]), length(MODEL_MATRIX[2]));\n"
                    : "vec3 size = vec3(1.0);\n";
        // The first three columns hold nothing but the size, which drops the rotation of node and
        // camera, so the shape faces the view. The fourth is the node's origin in view space. A
        // node turned by 30 degrees and scaled by 2 gets size (2, 2, 2).
        text += "MODELVIEW_MATRIX = mat4(vec4(size.x, 0.0, 0.0, 0.0), vec4(0.0, size.y, 0.0, 0.0),\n"
                "vec4(0.0, 0.0, size.z, 0.0), VIEW_MATRIX * MODEL_MATRIX[3]);\n";
    }
    text += "}\nvoid fragment() {\nvec4 paint = albedo;\n";
    if (textured) text += "paint *= texture(texture_albedo, UV);\n";
    if (painted) text += "paint *= COLOR;\n";
    text += "ALBEDO = paint.rgb;\nROUGHNESS = roughness;\nSPECULAR = specular;\n";
    // In Godot's shading language, writing ALPHA is what makes a material transparent; without
    // this line the alpha of `paint` is dropped.
    if (m.get_transparency() == BaseMaterial3D::TRANSPARENCY_ALPHA) text += "ALPHA = paint.a;\n";
    return text + "}\n";
}

static std::shared_ptr<const TranslatedShader> standard_shader(const BaseMaterial3D &m) {
    // One bit for each setting, two for the cull mode, then one for each flag from bit 7 on. An
    // enum value that outgrows its bits would run into the next setting, and 32 bits leave room
    // for 25 flags. A texture and flag number 1, with all else 0, give 64 + 256 = 320.
    uint32_t key = uint32_t(m.get_shading_mode()) | uint32_t(m.get_transparency()) << 1 |
                   uint32_t(m.get_blend_mode()) << 2 | uint32_t(m.get_cull_mode()) << 3 |
                   uint32_t(m.get_billboard_mode()) << 5 |
                   uint32_t(m.get_texture(BaseMaterial3D::TEXTURE_ALBEDO).is_valid()) << 6;
    for (int flag = 0; flag < BaseMaterial3D::FLAG_MAX; flag++)
        key |= uint32_t(m.get_flag(BaseMaterial3D::Flags(flag))) << (7 + flag);
    // A failed translation stays in the map as well, so its error is printed once for the
    // combination and not for each material.
    std::shared_ptr<const TranslatedShader> &shader = standard_shaders()[key];
    if (!shader) {
        shader = translate_shader(standard_text(m).c_str(), "standard material");
        if (!shader->error.empty()) ERR_PRINT(String("Shader error: ") + shader->error.c_str());
    }
    return shader;
}

} // namespace engine

namespace godot {

MaterialState *BaseMaterial3D::_get_state() {
    // Relies on a new material starting with a change pending, since `state` is used here without
    // a check.
    if (!kind_changed && !values_changed) return state->shader ? state.get() : nullptr;
    if (!state) {
        state = std::make_unique<MaterialState>();
        state->priority = get_render_priority();
    }
    if (kind_changed) {
        auto text = standard_shader(*this);
        // The new text comes without parameters, which is why all values are set again below, even
        // if only the kind has changed.
        state->set_text(text->error.empty() ? text : nullptr, {});
    }
    state->block.set_value(ENGINE_NAME("albedo"), albedo);
    state->block.set_value(ENGINE_NAME("roughness"), roughness);
    state->block.set_value(ENGINE_NAME("specular"), specular);
    state->block.set_value(ENGINE_NAME("texture_albedo"), textures[TEXTURE_ALBEDO]);
    kind_changed = values_changed = false;
    return state->shader ? state.get() : nullptr;
}

// --- Shader

void Shader::set_code(const String &text) {
    if (code == text) return;
    code = text;
    translated.reset();
    failed = false;
    emit_changed();
}

// Translates on first use. `failed` remembers broken code, so that it is neither translated nor
// reported again until set_code() brings a new text.
const std::shared_ptr<const TranslatedShader> &Shader::_get_translated() const {
    if (translated || failed || code.is_empty()) return translated;
    translated = translate_shader(code, get_path());
    if (!translated->error.empty()) {
        ERR_PRINT(String("Shader error: ") + translated->error.c_str());
        translated.reset();
        failed = true;
    }
    return translated;
}

// May translate the code. Empty or broken code counts as spatial.
Shader::Mode Shader::get_mode() const {
    return _get_translated() && translated->type == ShaderType::CANVAS_ITEM ? MODE_CANVAS_ITEM : MODE_SPATIAL;
}

void Shader::_bind_methods() { BIND_PROPERTY(Shader, code); }

// --- ShaderMaterial

ShaderMaterial::ShaderMaterial() = default;
ShaderMaterial::~ShaderMaterial() = default;

void ShaderMaterial::set_shader_parameter(const StringName &name, const Variant &value) {
    if (value.get_type() == Variant::NIL)
        parameters.erase(name);
    else
        parameters[name] = value;
    // `parameters` is the lasting copy. A state or block that exists already gets the value at
    // once; one made later receives the whole map.
    if (state) state->block.set_value(name, value);
    if (canvas_block) canvas_block->set_value(name, value);
}

Variant ShaderMaterial::get_shader_parameter(const StringName &name) const {
    auto found = parameters.find(name);
    return found == parameters.end() ? Variant() : found->second;
}

Ref<Resource> ShaderMaterial::duplicate(bool deep) const {
    Ref<ShaderMaterial> copy = Material::duplicate(deep);
    // The parameters are not a bound property, so they are copied by hand. The copy builds its own
    // state when it is first asked for one.
    if (copy.is_valid()) copy->parameters = parameters;
    return copy;
}

MaterialState *ShaderMaterial::_get_state() {
    if (shader.is_null()) return nullptr;
    const auto &text = shader->_get_translated();
    if (!text || text->type != ShaderType::SPATIAL) return nullptr;
    if (!state) {
        state = std::make_unique<MaterialState>();
        state->priority = get_render_priority();
    }
    // Compares pointers: new code in the same shader and a different shader both give another
    // translation, and either way all parameters are applied again.
    if (state->text != text) state->set_text(text, parameters);
    return state.get();
}

MaterialBlock *ShaderMaterial::_get_canvas_block() {
    // A named empty pointer lets both branches below yield a reference, so the shared pointer
    // isn't copied on each call.
    const std::shared_ptr<const TranslatedShader> none;
    const auto &text = shader.is_valid() ? shader->_get_translated() : none;
    if (!text || text->type != ShaderType::CANVAS_ITEM) return nullptr;
    if (!canvas_block) canvas_block = std::make_unique<MaterialBlock>();
    if (canvas_block->get_shader() != text) canvas_block->set_shader(text, parameters);
    return canvas_block.get();
}

void ShaderMaterial::_bind_methods() {
    BIND_PROPERTY(ShaderMaterial, shader);
    ClassDB::bind_method(D_METHOD("set_shader_parameter", "param", "value"), &ShaderMaterial::set_shader_parameter);
    ClassDB::bind_method(D_METHOD("get_shader_parameter", "param"), &ShaderMaterial::get_shader_parameter);
}

} // namespace godot
