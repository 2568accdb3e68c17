#pragma once

#include <godot_cpp/classes/mesh.hpp>

namespace godot {

// A mesh with one surface that is computed from a few dimensions and centred on the origin. After a change, it is
// rebuilt when it is next needed.
class PrimitiveMesh : public Mesh {
    GDCLASS(PrimitiveMesh, Mesh)

    Ref<Material> material;

protected:
    static void _bind_methods();

    void _shape_changed();
    template <typename T> void _change(T &measure, T value) {
        if (measure == value) return;
        measure = value;
        _shape_changed();
    }
    virtual Array _create_arrays() const { return Array(); }

public:
    PrimitiveMesh();

    Array get_mesh_arrays() const { return surface_get_arrays(0); }
    void set_material(const Ref<Material> &new_material);
    Ref<Material> get_material() const { return material; }
};

} // namespace godot
