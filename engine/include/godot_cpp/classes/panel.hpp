#pragma once

#include <godot_cpp/classes/control.hpp>

namespace godot {

// Draws the style box "panel" and nothing else.
class Panel : public Control {
    GDCLASS(Panel, Control)

protected:
    static void _bind_methods() {}
    void _notification(int what);
};

} // namespace godot
