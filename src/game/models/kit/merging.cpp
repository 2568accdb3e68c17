#include "src/game/models/kit/merging.h"

#include <godot_cpp/variant/utility_functions.hpp>

static void collect_parts(Node *node, std::vector<MeshInstance3D *> &parts) {
    for (int64_t i = 0, count = node->get_child_count(true); i < count; i++) {
        Node *child = node->get_child(i, true);
        if (MeshInstance3D *part = Object::cast_to<MeshInstance3D>(child)) parts.push_back(part);
        collect_parts(child, parts);
    }
}

std::vector<MeshInstance3D *> mesh_parts(Node *root) {
    std::vector<MeshInstance3D *> parts;
    collect_parts(root, parts);
    return parts;
}

Transform3D transform_below(const Node3D *part, const Node3D *root) {
    Transform3D transform = part->get_transform();
    for (const Node3D *node = part->get_parent_node_3d(); node && node != root; node = node->get_parent_node_3d())
        transform = node->get_transform() * transform;
    return transform;
}

Color part_color(const MeshInstance3D *part) {
    const Ref<Material> mat = part->get_material_override();
    if (const auto *plain = Object::cast_to<BaseMaterial3D>(mat.ptr())) return plain->get_albedo();
    const auto *paint = Object::cast_to<ShaderMaterial>(mat.ptr());
    const Variant color = paint ? paint->get_shader_parameter("albedo") : Variant();
    return color.get_type() == Variant::COLOR ? Color(color) : Color(1, 1, 1);
}

Ref<ArrayMesh> new_mesh(const Array &arrays) {
    Ref<ArrayMesh> mesh;
    mesh.instantiate();
    if (PackedVector3Array(arrays[Mesh::ARRAY_VERTEX]).is_empty())
        UtilityFunctions::print("SOWBROOK empty mesh skipped");
    else
        mesh->add_surface_from_arrays(Mesh::PRIMITIVE_TRIANGLES, arrays);
    return mesh;
}

namespace {

// A part's own arrays.
struct Source {
    PackedVector3Array vertices, normals;
    PackedColorArray colors;  // empty: the whole part has one colour
    PackedInt32Array indices; // empty: the vertices are used in order

    int64_t corners() const { return indices.is_empty() ? vertices.size() : indices.size(); }
};

Source source_of(const MergedPart &part) {
    Models::lowpoly(part.mesh);
    const Array arrays = Models::_arrays(part.mesh);
    if (arrays.is_empty()) return {};
    return {arrays[Mesh::ARRAY_VERTEX], arrays[Mesh::ARRAY_NORMAL], arrays[Mesh::ARRAY_COLOR],
            arrays[Mesh::ARRAY_INDEX]};
}

// Each write_...() function writes one part's data into the merged arrays.

void write_vertices(const Source &source, const Transform3D &transform, Vector3 *place, Vector3 *normal) {
    const Basis turn = transform.basis.inverse().transposed();
    for (const Vector3 &vertex : source.vertices) *place++ = transform.xform(vertex);
    for (int64_t i = 0, count = source.vertices.size(); i < count; i++)
        *normal++ = i < source.normals.size() ? turn.xform(source.normals.ptr()[i]).normalized() : Vector3();
}

void write_colors(const Source &source, const Paint &plain, Color *color) {
    if (source.colors.size() >= source.vertices.size())
        std::copy_n(source.colors.ptr(), source.vertices.size(), color);
    else
        std::fill_n(color, source.vertices.size(), plain);
}

void write_triangles(const Source &source, bool mirrored, int32_t first_vertex, int32_t *begin) {
    int32_t *index = begin;
    if (source.indices.is_empty())
        for (int32_t i = 0; i < int32_t(source.vertices.size()); i++) *index++ = first_vertex + i;
    else
        for (int32_t i : source.indices) *index++ = first_vertex + i;
    if (mirrored) // mirroring has turned the faces inwards, so turn them back
        for (int32_t *corner = begin; corner + 2 < index; corner += 3) std::swap(corner[1], corner[2]);
}

} // namespace

Array merge_parts(const std::vector<MergedPart> &parts, bool tagged) {
    std::vector<Source> sources;
    sources.reserve(parts.size());
    int64_t vertex_count = 0, index_count = 0;
    for (const MergedPart &part : parts) {
        const Source &source = sources.emplace_back(source_of(part));
        vertex_count += source.vertices.size();
        index_count += source.corners();
    }

    PackedVector3Array vertices, normals;
    PackedColorArray colors;
    PackedVector2Array pivots, joints;
    PackedInt32Array indices;
    vertices.resize(vertex_count);
    normals.resize(vertex_count);
    colors.resize(vertex_count);
    indices.resize(index_count);
    if (tagged) {
        pivots.resize(vertex_count);
        joints.resize(vertex_count);
    }

    int32_t first = 0, *index = indices.ptrw();
    for (size_t p = 0; p < parts.size(); p++) {
        const MergedPart &part = parts[p];
        const Source &source = sources[p];
        const int32_t count = int32_t(source.vertices.size());
        write_vertices(source, part.transform, vertices.ptrw() + first, normals.ptrw() + first);
        write_colors(source, part.color, colors.ptrw() + first);
        write_triangles(source, part.transform.basis.determinant() < 0, first, index);
        if (tagged) {
            std::fill_n(pivots.ptrw() + first, count, part.pivot);
            std::fill_n(joints.ptrw() + first, count, Vector2(float(part.joint), 0));
        }
        first += count;
        index += source.corners();
    }

    Array arrays;
    arrays.resize(Mesh::ARRAY_MAX);
    arrays[Mesh::ARRAY_VERTEX] = vertices;
    arrays[Mesh::ARRAY_NORMAL] = normals;
    arrays[Mesh::ARRAY_COLOR] = colors;
    arrays[Mesh::ARRAY_INDEX] = indices;
    if (tagged) {
        arrays[Mesh::ARRAY_TEX_UV] = pivots;
        arrays[Mesh::ARRAY_TEX_UV2] = joints;
    }
    return arrays;
}
