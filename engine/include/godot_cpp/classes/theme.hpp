#pragma once

#include <godot_cpp/classes/font.hpp>

namespace godot {

// The default font for a control and everything below it.
class Theme : public Resource {
    GDCLASS(Theme, Resource)

    Ref<Font> default_font; // null: the built-in font
    int default_font_size = 16;

protected:
    static void _bind_methods();

public:
    void set_default_font(const Ref<Font> &font);
    Ref<Font> get_default_font() const { return default_font; }
    void set_default_font_size(int size);
    int get_default_font_size() const { return default_font_size; }
};

} // namespace godot
