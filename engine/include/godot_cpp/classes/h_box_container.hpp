#pragma once

#include <godot_cpp/classes/box_container.hpp>

namespace godot {

class HBoxContainer : public BoxContainer {
    GDCLASS(HBoxContainer, BoxContainer)

protected:
    static void _bind_methods() {}

public:
    HBoxContainer() : BoxContainer(false) {}
};

} // namespace godot
