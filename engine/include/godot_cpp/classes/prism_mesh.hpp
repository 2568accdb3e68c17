#pragma once

#include <godot_cpp/classes/primitive_mesh.hpp>

namespace godot {

// A triangle in x and y, extruded along z.
class PrismMesh : public PrimitiveMesh {
    GDCLASS(PrismMesh, PrimitiveMesh)

    Vector3 size{1, 1, 1};
    float left_to_right = 0.5f; // position of the ridge above the base: 0 left, 1 right

protected:
    static void _bind_methods();
    Array _create_arrays() const override;

public:
    void set_size(const Vector3 &extents) { _change(size, extents); }
    Vector3 get_size() const { return size; }
    void set_left_to_right(float share) { _change(left_to_right, share); }
    float get_left_to_right() const { return left_to_right; }
};

} // namespace godot
