/*
 * Describes a box by its edge lengths and its cuts per axis, from which `_create_arrays` builds
 * the geometry. The setters all hand their new value to the base class's `_change` instead of
 * assigning the field directly.
 */
#pragma once

#include <godot_cpp/classes/primitive_mesh.hpp>

namespace godot {

class BoxMesh : public PrimitiveMesh {
    GDCLASS(BoxMesh, PrimitiveMesh)

    Vector3 size{1, 1, 1};
    int subdivide_width = 0, subdivide_height = 0, subdivide_depth = 0;

protected:
    static void _bind_methods();
    Array _create_arrays() const override;

public:
    void set_size(const Vector3 &extents) { _change(size, extents); } // full edge lengths, not half
    Vector3 get_size() const { return size; }
    // Negative counts are stored as 0, so -3 reads back as 0.
    void set_subdivide_width(int cuts) { _change(subdivide_width, MAX(cuts, 0)); }
    int get_subdivide_width() const { return subdivide_width; }
    void set_subdivide_height(int cuts) { _change(subdivide_height, MAX(cuts, 0)); }
    int get_subdivide_height() const { return subdivide_height; }
    void set_subdivide_depth(int cuts) { _change(subdivide_depth, MAX(cuts, 0)); }
    int get_subdivide_depth() const { return subdivide_depth; }
};

} // namespace godot
