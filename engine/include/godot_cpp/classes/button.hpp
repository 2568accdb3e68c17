#pragma once

#include <godot_cpp/classes/base_button.hpp>

namespace godot {

class Button : public BaseButton {
    GDCLASS(Button, BaseButton)

    struct Face; // the shaped text
    mutable Face *face = nullptr;
    String text;
    Ref<Texture2D> icon;
    HorizontalAlignment alignment = HORIZONTAL_ALIGNMENT_CENTER;
    HorizontalAlignment icon_alignment = HORIZONTAL_ALIGNMENT_LEFT;
    bool expand_icon = false;
    bool clip_text = false;

    const Face &_face() const;
    Vector2 _icon_size(real_t free_height) const;
    void _draw_face();
    void _icon_changed();

protected:
    static void _bind_methods();
    void _notification(int what);
    Vector2 _get_minimum_size() const override;

public:
    Button();
    ~Button() override;
    void set_text(const String &new_text);
    String get_text() const { return text; }
    void set_button_icon(const Ref<Texture2D> &texture);
    Ref<Texture2D> get_button_icon() const;
    void set_text_alignment(HorizontalAlignment new_alignment);
    HorizontalAlignment get_text_alignment() const { return alignment; }
    void set_icon_alignment(HorizontalAlignment new_alignment);
    HorizontalAlignment get_icon_alignment() const { return icon_alignment; }
    void set_expand_icon(bool on);
    bool is_expand_icon() const { return expand_icon; }
    void set_clip_text(bool on);
    bool get_clip_text() const { return clip_text; }
};

} // namespace godot
