#pragma once

#include <godot_cpp/classes/primitive_mesh.hpp>

namespace godot {

// A ring that lies flat, around the y axis. The radii are the distances from the axis to the tube's inner and outer
// edge.
class TorusMesh : public PrimitiveMesh {
    GDCLASS(TorusMesh, PrimitiveMesh)

    float inner_radius = 0.5f, outer_radius = 1;
    int rings = 64, ring_segments = 32;

protected:
    static void _bind_methods();
    Array _create_arrays() const override;

public:
    void set_inner_radius(float metres) { _change(inner_radius, metres); }
    float get_inner_radius() const { return inner_radius; }
    void set_outer_radius(float metres) { _change(outer_radius, metres); }
    float get_outer_radius() const { return outer_radius; }
    void set_rings(int count) { _change(rings, MAX(count, 3)); } // number of segments around the ring
    int get_rings() const { return rings; }
    void set_ring_segments(int count) { _change(ring_segments, MAX(count, 3)); } // sides of the tube's cross-section
    int get_ring_segments() const { return ring_segments; }
};

} // namespace godot
