#pragma once

#include <godot_cpp/classes/primitive_mesh.hpp>

namespace godot {

// Along the y axis; the height includes both domes and is never less than two radii.
class CapsuleMesh : public PrimitiveMesh {
    GDCLASS(CapsuleMesh, PrimitiveMesh)

    float radius = 0.5f, height = 2;
    int radial_segments = 64, rings = 8;

protected:
    static void _bind_methods();
    Array _create_arrays() const override;

public:
    void set_radius(float metres); // may raise the height
    float get_radius() const { return radius; }
    void set_height(float metres); // may lower the radius
    float get_height() const { return height; }
    void set_radial_segments(int count) { _change(radial_segments, MAX(count, 3)); }
    int get_radial_segments() const { return radial_segments; }
    void set_rings(int count) { _change(rings, MAX(count, 0)); } // edge loops on each dome and on the side
    int get_rings() const { return rings; }
};

} // namespace godot
