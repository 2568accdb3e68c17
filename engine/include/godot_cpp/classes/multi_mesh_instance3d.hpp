#pragma once

#include <godot_cpp/classes/geometry_instance3d.hpp>
#include <godot_cpp/classes/multi_mesh.hpp>

namespace godot {

// The transforms of the instances are relative to this node.
class MultiMeshInstance3D : public GeometryInstance3D {
    GDCLASS(MultiMeshInstance3D, GeometryInstance3D)

    Ref<MultiMesh> multimesh;

protected:
    static void _bind_methods();

public:
    void set_multimesh(const Ref<MultiMesh> &new_multimesh);
    Ref<MultiMesh> get_multimesh() const { return multimesh; }
};

} // namespace godot
