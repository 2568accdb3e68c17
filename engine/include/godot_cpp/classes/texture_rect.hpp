#pragma once

#include <godot_cpp/classes/control.hpp>

namespace godot {

class TextureRect : public Control {
    GDCLASS(TextureRect, Control)

public:
    enum ExpandMode { EXPAND_KEEP_SIZE, EXPAND_IGNORE_SIZE };
    enum StretchMode { STRETCH_SCALE = 0, STRETCH_KEEP_ASPECT = 4, STRETCH_KEEP_ASPECT_CENTERED = 5 };

private:
    Ref<Texture2D> texture;
    ExpandMode expand_mode = EXPAND_KEEP_SIZE;
    StretchMode stretch_mode = STRETCH_SCALE;

    void _texture_changed();

protected:
    static void _bind_methods();
    void _notification(int what);
    Vector2 _get_minimum_size() const override;

public:
    TextureRect();
    ~TextureRect() override;
    void set_texture(const Ref<Texture2D> &new_texture);
    Ref<Texture2D> get_texture() const;
    void set_expand_mode(ExpandMode mode);
    ExpandMode get_expand_mode() const { return expand_mode; }
    void set_stretch_mode(StretchMode mode);
    StretchMode get_stretch_mode() const { return stretch_mode; }
};

} // namespace godot
