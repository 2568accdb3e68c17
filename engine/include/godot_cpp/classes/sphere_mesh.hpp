#pragma once

#include <godot_cpp/classes/primitive_mesh.hpp>

namespace godot {

// The sphere's poles lie on the y axis. Height and radius are independent.
class SphereMesh : public PrimitiveMesh {
    GDCLASS(SphereMesh, PrimitiveMesh)

    float radius = 0.5f, height = 1;
    int radial_segments = 64, rings = 32;
    bool hemisphere = false;

protected:
    static void _bind_methods();
    Array _create_arrays() const override;

public:
    void set_radius(float metres) { _change(radius, metres); }
    float get_radius() const { return radius; }
    void set_height(float metres) { _change(height, metres); }
    float get_height() const { return height; }
    void set_radial_segments(int count) { _change(radial_segments, MAX(count, 3)); }
    int get_radial_segments() const { return radial_segments; }
    void set_rings(int count) { _change(rings, MAX(count, 1)); } // edge loops between the poles
    int get_rings() const { return rings; }
    void set_is_hemisphere(bool on) { _change(hemisphere, on); } // the upper half, as high as `height`, closed below
    bool get_is_hemisphere() const { return hemisphere; }
};

} // namespace godot
