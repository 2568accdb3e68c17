#pragma once

#include <godot_cpp/classes/primitive_mesh.hpp>

namespace godot {

class PlaneMesh : public PrimitiveMesh {
    GDCLASS(PlaneMesh, PrimitiveMesh)

public:
    enum Orientation { FACE_X, FACE_Y, FACE_Z }; // faces the positive end of the axis

private:
    Vector2 size{2, 2};
    int subdivide_width = 0, subdivide_depth = 0;
    Orientation orientation = FACE_Y;
    Vector3 center_offset;

protected:
    static void _bind_methods();
    Array _create_arrays() const override;

public:
    void set_size(const Vector2 &extents) { _change(size, extents); }
    Vector2 get_size() const { return size; }
    void set_subdivide_width(int cuts) { _change(subdivide_width, MAX(cuts, 0)); }
    int get_subdivide_width() const { return subdivide_width; }
    void set_subdivide_depth(int cuts) { _change(subdivide_depth, MAX(cuts, 0)); }
    int get_subdivide_depth() const { return subdivide_depth; }
    void set_orientation(Orientation way) { _change(orientation, way); }
    Orientation get_orientation() const { return orientation; }
    void set_center_offset(const Vector3 &offset) { _change(center_offset, offset); }
    Vector3 get_center_offset() const { return center_offset; }
};

} // namespace godot
