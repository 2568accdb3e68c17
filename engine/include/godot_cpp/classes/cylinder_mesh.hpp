#pragma once

#include <godot_cpp/classes/primitive_mesh.hpp>

namespace godot {

// A cylinder along the y axis. If one radius is 0, it is a cone, which has no cap at that end.
class CylinderMesh : public PrimitiveMesh {
    GDCLASS(CylinderMesh, PrimitiveMesh)

    float top_radius = 0.5f, bottom_radius = 0.5f, height = 2;
    int radial_segments = 64, rings = 4;
    bool cap_top = true, cap_bottom = true;

protected:
    static void _bind_methods();
    Array _create_arrays() const override;

public:
    void set_top_radius(float metres) { _change(top_radius, metres); }
    float get_top_radius() const { return top_radius; }
    void set_bottom_radius(float metres) { _change(bottom_radius, metres); }
    float get_bottom_radius() const { return bottom_radius; }
    void set_height(float metres) { _change(height, metres); }
    float get_height() const { return height; }
    void set_radial_segments(int count) { _change(radial_segments, MAX(count, 3)); }
    int get_radial_segments() const { return radial_segments; }
    void set_rings(int count) { _change(rings, MAX(count, 0)); } // edge loops between the ends
    int get_rings() const { return rings; }
    void set_cap_top(bool on) { _change(cap_top, on); }
    bool is_cap_top() const { return cap_top; }
    void set_cap_bottom(bool on) { _change(cap_bottom, on); }
    bool is_cap_bottom() const { return cap_bottom; }
};

} // namespace godot
