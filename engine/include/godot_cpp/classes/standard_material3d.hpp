#pragma once

#include <godot_cpp/classes/base_material3d.hpp>

namespace godot {

class StandardMaterial3D : public BaseMaterial3D {
    GDCLASS(StandardMaterial3D, BaseMaterial3D)

protected:
    static void _bind_methods() {}
};

} // namespace godot
