#pragma once

#include <godot_cpp/classes/control.hpp>

namespace godot {

// Only searched for by its class name.
class RichTextLabel : public Control {
    GDCLASS(RichTextLabel, Control)

protected:
    static void _bind_methods() {}
};

} // namespace godot
