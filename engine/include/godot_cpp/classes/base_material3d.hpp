/*
 * Holds the settings of a 3D surface and sorts changes to them by cost: some call for another
 * shader, others only for new values in the shader already in use. Two dirty flags record this,
 * and the setters of the shading, transparency, blend, cull and billboard modes raise the first
 * one through a shared helper. `_get_state` is the override through which the engine gets the
 * material's state.
 */
#pragma once

#include <godot_cpp/classes/material.hpp>
#include <godot_cpp/classes/texture2d.hpp>

namespace godot {

class BaseMaterial3D : public Material {
    GDCLASS(BaseMaterial3D, Material)

public:
    // The last enumerator is the number of slots and sizes the `textures` array, so it is not a
    // valid index itself. A new texture kind has to go before it.
    enum TextureParam { TEXTURE_ALBEDO, TEXTURE_MAX };
    enum ShadingMode { SHADING_MODE_UNSHADED, SHADING_MODE_PER_PIXEL };
    enum Transparency { TRANSPARENCY_DISABLED, TRANSPARENCY_ALPHA };
    enum BlendMode { BLEND_MODE_MIX, BLEND_MODE_ADD };
    enum CullMode { CULL_BACK, CULL_FRONT, CULL_DISABLED };
    enum BillboardMode { BILLBOARD_DISABLED, BILLBOARD_ENABLED };
    // Each flag is an index into the `flags` array, not a bit mask, so flags can't be combined
    // with `|`.
    enum Flags {
        FLAG_DISABLE_DEPTH_TEST,
        FLAG_ALBEDO_FROM_VERTEX_COLOR,
        FLAG_SRGB_VERTEX_COLOR,
        FLAG_BILLBOARD_KEEP_SCALE,
        FLAG_MAX,
    };

private:
    Color albedo = Color(1, 1, 1);
    Ref<Texture2D> textures[TEXTURE_MAX];
    float roughness = 1, specular = 0.5f;
    ShadingMode shading_mode = SHADING_MODE_PER_PIXEL;
    Transparency transparency = TRANSPARENCY_DISABLED;
    BlendMode blend_mode = BLEND_MODE_MIX;
    CullMode cull_mode = CULL_BACK;
    BillboardMode billboard_mode = BILLBOARD_DISABLED;
    bool flags[FLAG_MAX] = {};
    // Both flags start out true, so a new material counts as changed before any setter has run.
    bool kind_changed = true;   // the material needs another shader
    bool values_changed = true; // the shader stays, but its values have changed

    // Setting the value that is already there returns early and leaves `kind_changed` alone, so
    // repeating a setter every frame does not ask for another shader. For example, CULL_BACK on a
    // new material changes nothing, while CULL_FRONT raises the flag.
    template <typename T> void change_kind(T &setting, T value) {
        if (setting == value) return;
        setting = value;
        kind_changed = true;
    }

protected:
    static void _bind_methods();

public:
    void set_albedo(const Color &color);
    Color get_albedo() const { return albedo; }
    void set_texture(TextureParam param, const Ref<Texture2D> &texture);
    Ref<Texture2D> get_texture(TextureParam param) const;
    void set_roughness(float value);
    float get_roughness() const { return roughness; }
    void set_specular(float value);
    float get_specular() const { return specular; }

    void set_shading_mode(ShadingMode mode) { change_kind(shading_mode, mode); }
    ShadingMode get_shading_mode() const { return shading_mode; }
    void set_transparency(Transparency mode) { change_kind(transparency, mode); }
    Transparency get_transparency() const { return transparency; }
    void set_blend_mode(BlendMode mode) { change_kind(blend_mode, mode); }
    BlendMode get_blend_mode() const { return blend_mode; }
    void set_cull_mode(CullMode mode) { change_kind(cull_mode, mode); }
    CullMode get_cull_mode() const { return cull_mode; }
    void set_billboard_mode(BillboardMode mode) { change_kind(billboard_mode, mode); }
    BillboardMode get_billboard_mode() const { return billboard_mode; }
    void set_flag(Flags flag, bool on);
    bool get_flag(Flags flag) const;

    engine::MaterialState *_get_state() override;
};

} // namespace godot
