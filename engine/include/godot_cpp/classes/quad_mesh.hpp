#pragma once

#include <godot_cpp/classes/plane_mesh.hpp>

namespace godot {

// Upright, one metre wide and high, facing +z.
class QuadMesh : public PlaneMesh {
    GDCLASS(QuadMesh, PlaneMesh)

protected:
    static void _bind_methods() {}

public:
    QuadMesh();
};

} // namespace godot
