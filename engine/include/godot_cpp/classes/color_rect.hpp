/*
 * A control that shows a single colour, opaque white until `set_color` is called, and draws it
 * from its notification handler.
 */
#pragma once

#include <godot_cpp/classes/control.hpp>

namespace godot {

class ColorRect : public Control {
    GDCLASS(ColorRect, Control)

    Color color{1, 1, 1};

protected:
    static void _bind_methods();
    void _notification(int what);

public:
    void set_color(const Color &new_color);
    Color get_color() const { return color; }
};

} // namespace godot
