#pragma once

#include <godot_cpp/classes/control.hpp>

namespace godot {

// Draws nothing: the class exists only as a type.
class RichTextLabel : public Control {
    GDCLASS(RichTextLabel, Control)

protected:
    static void _bind_methods() {}
};

} // namespace godot
