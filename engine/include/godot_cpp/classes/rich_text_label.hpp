#pragma once

#include <godot_cpp/classes/control.hpp>

namespace godot {

// Draws nothing: only the class itself exists.
class RichTextLabel : public Control {
    GDCLASS(RichTextLabel, Control)

protected:
    static void _bind_methods() {}
};

} // namespace godot
