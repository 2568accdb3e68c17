/*
 * Gives scripts access to the surfaces of a mesh: checks each surface index and passes the work to
 * the Geometry that the Mesh owns. That Geometry tells its own users about changes, while
 * ArrayMesh also emits Godot's changed signal when surfaces are added or cleared.
 */
#include <engine/render/mesh_buffers.h>

#include <godot_cpp/classes/array_mesh.hpp>

namespace godot {

using engine::Geometry;

Mesh::Mesh() : geometry(std::make_unique<Geometry>()) {}
// Defined here because deleting the Geometry needs its full type.
Mesh::~Mesh() = default;

// Even counting goes through get_surfaces(), so surfaces put off with make_later() are made first.
int Mesh::get_surface_count() const { return int(geometry->get_surfaces().size()); }

Array Mesh::surface_get_arrays(int surface) const {
    // The check also stops negative indices, which the cast to size_t would turn into huge ones.
    ERR_FAIL_INDEX_V(surface, get_surface_count(), Array());
    return geometry->get_surfaces()[size_t(surface)].arrays.duplicate(); // the caller may change the copy
}

void Mesh::surface_set_material(int surface, const Ref<Material> &material) {
    ERR_FAIL_INDEX(surface, get_surface_count());
    geometry->set_surface_material(surface, material);
}

Ref<Material> Mesh::surface_get_material(int surface) const {
    ERR_FAIL_INDEX_V(surface, get_surface_count(), Ref<Material>());
    return geometry->get_surfaces()[size_t(surface)].material;
}

AABB Mesh::get_aabb() const { return geometry->get_box(); }

void Mesh::_bind_methods() {
    ClassDB::bind_method(D_METHOD("get_surface_count"), &Mesh::get_surface_count);
    ClassDB::bind_method(D_METHOD("surface_get_arrays", "surface"), &Mesh::surface_get_arrays);
    ClassDB::bind_method(D_METHOD("surface_set_material", "surface", "material"), &Mesh::surface_set_material);
    ClassDB::bind_method(D_METHOD("surface_get_material", "surface"), &Mesh::surface_get_material);
    ClassDB::bind_method(D_METHOD("get_aabb"), &Mesh::get_aabb);
}

// Blend shapes, lods and flags are accepted but not used. The new surface has no material until
// surface_set_material() gives it one.
void ArrayMesh::add_surface_from_arrays(PrimitiveType primitive, const Array &arrays, const TypedArray<Array> &,
                                        const Dictionary &, uint64_t) {
    ERR_FAIL_COND_MSG(primitive != PRIMITIVE_TRIANGLES, "A surface can only be made of triangles.");
    Array own = arrays.duplicate(); // the caller may go on changing the original
    // A refused surface leaves the mesh as it was, so no signal is sent.
    ERR_FAIL_COND_MSG(!geometry->add_surface(own), "The arrays of this surface don't fit together.");
    emit_changed();
}

void ArrayMesh::clear_surfaces() {
    geometry->clear();
    emit_changed();
}

int ArrayMesh::surface_get_array_len(int surface) const {
    ERR_FAIL_INDEX_V(surface, get_surface_count(), 0);
    return geometry->get_surfaces()[size_t(surface)].vertex_count;
}

// 0 can mean a wrong surface index, which also reports an error, or a surface drawn without
// indices.
int ArrayMesh::surface_get_array_index_len(int surface) const {
    ERR_FAIL_INDEX_V(surface, get_surface_count(), 0);
    return geometry->get_surfaces()[size_t(surface)].index_count;
}

// Returns an [arrays, material] pair for each surface, as _set_surfaces() expects. The arrays are
// not copied here; _set_surfaces() duplicates what it takes in.
Array ArrayMesh::_get_surfaces() const {
    Array surfaces;
    for (const Geometry::Surface &surface : geometry->get_surfaces())
        surfaces.push_back(Array::make(surface.arrays, surface.material));
    return surfaces;
}

void ArrayMesh::_set_surfaces(const Array &surfaces) {
    std::vector<std::pair<Array, Ref<Material>>> parts;
    for (const Variant &surface : surfaces) {
        Array pair = surface;
        // Entries that aren't pairs are skipped, and set_surfaces() drops those whose arrays don't
        // fit together, so later surfaces can move to a lower index.
        if (pair.size() == 2) parts.emplace_back(Array(pair[0]).duplicate(), Ref<Material>(pair[1]));
    }
    geometry->set_surfaces(parts);
}

void ArrayMesh::_bind_methods() {
    ClassDB::bind_method(D_METHOD("add_surface_from_arrays", "primitive", "arrays", "blend_shapes", "lods", "flags"),
                         &ArrayMesh::add_surface_from_arrays, DEFVAL(Array()), DEFVAL(Dictionary()), DEFVAL(0));
    ClassDB::bind_method(D_METHOD("clear_surfaces"), &ArrayMesh::clear_surfaces);
    ClassDB::bind_method(D_METHOD("surface_get_array_len", "surface"), &ArrayMesh::surface_get_array_len);
    ClassDB::bind_method(D_METHOD("surface_get_array_index_len", "surface"), &ArrayMesh::surface_get_array_index_len);
    BIND_PROPERTY_AS(ArrayMesh, "_surfaces", _set_surfaces, _get_surfaces);
}

} // namespace godot
