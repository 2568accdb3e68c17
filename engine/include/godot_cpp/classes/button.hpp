/*
 * Adds a text and an icon to the press and hover handling of its base class. The shaped text lives
 * behind a pointer to a type that is only declared here, which keeps the text layout out of this
 * header.
 */
#pragma once

#include <godot_cpp/classes/base_button.hpp>

#include <memory>

namespace godot {

class Button : public BaseButton {
    GDCLASS(Button, BaseButton)

    struct Face;
    // `Face` is incomplete here, so the constructor and destructor must be defined where it is
    // complete; a defaulted destructor in this header would not compile.
    std::unique_ptr<Face> face; // the shaped text
    String text;
    Ref<Texture2D> icon;
    HorizontalAlignment alignment = HORIZONTAL_ALIGNMENT_CENTER;
    HorizontalAlignment icon_alignment = HORIZONTAL_ALIGNMENT_LEFT;
    bool expand_icon = false;
    bool clip_text = false;

    // Returns a reference to a shared pointer, not a new owner: copy the pointer to keep the block
    // alive for longer. Being const does not stop it from changing `*face`, since a `unique_ptr`
    // does not pass constness on.
    const std::shared_ptr<const engine::TextBlock> &_block(real_t width = 0) const;
    Vector2 _capped_icon_size(Vector2 icon_size) const;
    void _translate();
    void _icon_changed();
    void _draw_face();

protected:
    static void _bind_methods();
    void _notification(int what);
    Vector2 _get_minimum_size() const override;

public:
    Button();
    ~Button() override;
    void set_text(const String &new_text);
    String get_text() const { return text; }
    void set_button_icon(const Ref<Texture2D> &texture); // null removes the icon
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
