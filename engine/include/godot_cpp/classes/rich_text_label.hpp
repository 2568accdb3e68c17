#pragma once

#include <godot_cpp/classes/control.hpp>

namespace godot {

// Only a class name: it draws nothing.
class RichTextLabel : public Control {
    GDCLASS(RichTextLabel, Control)

protected:
    static void _bind_methods() {}
};

} // namespace godot
