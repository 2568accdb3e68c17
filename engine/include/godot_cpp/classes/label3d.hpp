#pragma once

#include <godot_cpp/classes/base_material3d.hpp>
#include <godot_cpp/classes/font.hpp>
#include <godot_cpp/classes/geometry_instance3d.hpp>

namespace godot {

// Unlit text in the world, readable from +z. One unit of the font size is `pixel_size` metres. The text is laid out
// only when it is about to be drawn or measured, so that many settings in a row cost one layout.
class Label3D : public GeometryInstance3D {
    GDCLASS(Label3D, GeometryInstance3D)

public:
    enum DrawFlags { FLAG_SHADED, FLAG_DOUBLE_SIDED, FLAG_DISABLE_DEPTH_TEST, FLAG_FIXED_SIZE, FLAG_MAX };

private:
    struct Drawing;
    std::unique_ptr<Drawing> drawing;
    String text;
    Ref<Font> font;
    Color modulate{1, 1, 1, 1}, outline_modulate{0, 0, 0, 1};
    float pixel_size = 0.005f;
    int font_size = 32, outline_size = 12;
    int render_priority = 0, outline_render_priority = -1;
    HorizontalAlignment horizontal_alignment = HORIZONTAL_ALIGNMENT_CENTER;
    VerticalAlignment vertical_alignment = VERTICAL_ALIGNMENT_CENTER;
    BaseMaterial3D::BillboardMode billboard = BaseMaterial3D::BILLBOARD_DISABLED;
    bool double_sided = true, no_depth_test = false;

    void text_changed();
    void lay_out();
    void set_up_material(BaseMaterial3D *material, bool outline) const;
    void look_changed();
    template <typename T> void change_layout(T &setting, T value) {
        if (setting == value) return;
        setting = value;
        text_changed();
    }
    template <typename T> void change_look(T &setting, T value) {
        if (setting == value) return;
        setting = value;
        look_changed();
    }

protected:
    static void _bind_methods();
    void _notification(int what);

public:
    Label3D();
    ~Label3D() override;

    void set_text(const String &new_text); // the text is translated when it is shown
    String get_text() const { return text; }
    void set_font(const Ref<Font> &new_font); // null: the built-in font
    Ref<Font> get_font() const { return font; }
    void set_font_size(int size) { change_layout(font_size, CLAMP(size, 1, 1024)); }
    int get_font_size() const { return font_size; }
    void set_outline_size(int size) { change_layout(outline_size, MAX(size, 0)); } // 0: none
    int get_outline_size() const { return outline_size; }
    void set_pixel_size(float metres) { change_layout(pixel_size, metres); }
    float get_pixel_size() const { return pixel_size; }
    // The position of the node's origin in the text. RIGHT: at the text's right edge; BOTTOM: below its last line.
    void set_horizontal_alignment(HorizontalAlignment side) { change_layout(horizontal_alignment, side); }
    HorizontalAlignment get_horizontal_alignment() const { return horizontal_alignment; }
    void set_vertical_alignment(VerticalAlignment side) { change_layout(vertical_alignment, side); }
    VerticalAlignment get_vertical_alignment() const { return vertical_alignment; }

    void set_modulate(const Color &color) { change_look(modulate, color); } // doesn't colour the outline
    Color get_modulate() const { return modulate; }
    void set_outline_modulate(const Color &color) { change_look(outline_modulate, color); }
    Color get_outline_modulate() const { return outline_modulate; }
    void set_billboard_mode(BaseMaterial3D::BillboardMode mode); // the node's scale still applies
    BaseMaterial3D::BillboardMode get_billboard_mode() const { return billboard; }
    void set_draw_flag(DrawFlags flag, bool on);
    bool get_draw_flag(DrawFlags flag) const;
    void set_render_priority(int priority) { change_look(render_priority, priority); }
    int get_render_priority() const { return render_priority; }
    void set_outline_render_priority(int priority) { change_look(outline_render_priority, priority); }
    int get_outline_render_priority() const { return outline_render_priority; }
};

} // namespace godot
