#pragma once

#include <godot_cpp/classes/box_container.hpp>

namespace godot {

class VBoxContainer : public BoxContainer {
    GDCLASS(VBoxContainer, BoxContainer)

protected:
    static void _bind_methods() {}

public:
    VBoxContainer() : BoxContainer(true) {}
};

} // namespace godot
