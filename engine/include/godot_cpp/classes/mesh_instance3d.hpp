#pragma once

#include <godot_cpp/classes/geometry_instance3d.hpp>
#include <godot_cpp/classes/mesh.hpp>

namespace godot {

class MeshInstance3D : public GeometryInstance3D {
    GDCLASS(MeshInstance3D, GeometryInstance3D)

    Ref<Mesh> mesh;

protected:
    static void _bind_methods();

public:
    void set_mesh(const Ref<Mesh> &new_mesh);
    Ref<Mesh> get_mesh() const { return mesh; }
    Ref<Material> get_active_material(int surface) const; // the override if there is one, otherwise the surface's own
};

} // namespace godot
