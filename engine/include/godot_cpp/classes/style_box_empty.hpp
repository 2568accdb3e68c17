#pragma once

#include <godot_cpp/classes/style_box.hpp>

namespace godot {

class StyleBoxEmpty : public StyleBox {
    GDCLASS(StyleBoxEmpty, StyleBox)

protected:
    static void _bind_methods() {}
};

} // namespace godot
