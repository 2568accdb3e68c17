#pragma once

#include <godot_cpp/classes/mesh.hpp>
#include <godot_cpp/variant/dictionary.hpp>
#include <godot_cpp/variant/typed_array.hpp>

namespace godot {

class ArrayMesh : public Mesh {
    GDCLASS(ArrayMesh, Mesh)

protected:
    static void _bind_methods();

public:
    // Adds a surface of triangles. Blend shapes, levels of detail and flags are accepted, but have no effect.
    void add_surface_from_arrays(PrimitiveType primitive, const Array &arrays,
                                 const TypedArray<Array> &blend_shapes = TypedArray<Array>(),
                                 const Dictionary &lods = Dictionary(), uint64_t flags = 0);
    void clear_surfaces();
    int surface_get_array_len(int surface) const;
    int surface_get_array_index_len(int surface) const; // 0 without indices

    void _set_surfaces(const Array &surfaces); // arrays and material of each surface, for duplicate()
    Array _get_surfaces() const;
};

} // namespace godot
