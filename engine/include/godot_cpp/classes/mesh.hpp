#pragma once

#include <godot_cpp/classes/material.hpp>
#include <godot_cpp/variant/aabb.hpp>
#include <godot_cpp/variant/array.hpp>

namespace engine {
class Geometry;
}

namespace godot {

// A mesh of triangles, clockwise as seen from the front. Meshes are shared: a change reaches all their users in the
// next frame.
class Mesh : public Resource {
    GDCLASS(Mesh, Resource)

public:
    enum PrimitiveType { PRIMITIVE_TRIANGLES = 3 };
    // Where each kind of data is in a surface's arrays; missing kinds are nil. Without indices, every three vertices in
    // a row make a triangle.
    enum ArrayType {
        ARRAY_VERTEX = 0,  // PackedVector3Array
        ARRAY_NORMAL = 1,  // PackedVector3Array
        ARRAY_TANGENT = 2, // PackedFloat32Array
        ARRAY_COLOR = 3,   // PackedColorArray
        ARRAY_TEX_UV = 4,  // PackedVector2Array
        ARRAY_TEX_UV2 = 5, // PackedVector2Array
        ARRAY_INDEX = 12,  // PackedInt32Array
        ARRAY_MAX = 13,
    };

protected:
    std::unique_ptr<engine::Geometry> geometry;

    static void _bind_methods();

public:
    Mesh();
    ~Mesh() override;

    int get_surface_count() const;
    Array surface_get_arrays(int surface) const;
    void surface_set_material(int surface, const Ref<Material> &material);
    Ref<Material> surface_get_material(int surface) const;
    AABB get_aabb() const; // always up to date

    engine::Geometry *_get_geometry() const { return geometry.get(); }
};

} // namespace godot
