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
    Ref<StandardMaterial3D> mat = part->get_material_override();
    return mat.is_valid() ? mat->get_albedo() : Color(1, 1, 1);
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

Array merge_parts(const std::vector<MergedPart> &parts, bool tagged) {
    struct Source {
        PackedVector3Array vertices, normals;
        PackedColorArray colors;
        PackedInt32Array indices;
    };
    std::vector<Source> sources;
    sources.reserve(parts.size());
    int64_t vertex_count = 0, index_count = 0;
    for (const MergedPart &part : parts) {
        Models::lowpoly(part.mesh);
        const Array arrays = Models::_arrays(part.mesh);
        if (arrays.is_empty()) {
            sources.emplace_back(); // an empty mesh
            continue;
        }
        Source &source = sources.emplace_back(Source{arrays[Mesh::ARRAY_VERTEX], arrays[Mesh::ARRAY_NORMAL],
                                                     PackedColorArray(), arrays[Mesh::ARRAY_INDEX]});
        if (tagged) source.colors = PackedColorArray(arrays[Mesh::ARRAY_COLOR]);
        vertex_count += source.vertices.size();
        index_count += source.indices.is_empty() ? source.vertices.size() : source.indices.size();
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
    Vector3 *place = vertices.ptrw(), *normal = normals.ptrw();
    Color *color = colors.ptrw();
    Vector2 *pivot = pivots.ptrw(), *joint = joints.ptrw();
    int32_t *index = indices.ptrw(), first = 0;

    for (size_t p = 0; p < parts.size(); p++) {
        const MergedPart &part = parts[p];
        const Source &source = sources[p];
        const int64_t count = source.vertices.size();
        const Basis turn = part.transform.basis.inverse().transposed();
        for (const Vector3 &vertex : source.vertices) *place++ = part.transform.xform(vertex);
        for (int64_t i = 0; i < count; i++)
            *normal++ = i < source.normals.size() ? turn.xform(source.normals.ptr()[i]).normalized() : Vector3();
        if (source.colors.size() >= count)
            color = std::copy_n(source.colors.ptr(), count, color);
        else
            color = std::fill_n(color, count, part.color);
        if (tagged) {
            pivot = std::fill_n(pivot, count, part.pivot);
            joint = std::fill_n(joint, count, Vector2(float(part.joint), 0));
        }

        int32_t *begin = index;
        if (source.indices.is_empty())
            for (int32_t i = 0; i < int32_t(count); i++) *index++ = first + i;
        else
            for (int32_t i : source.indices) *index++ = first + i;
        if (part.transform.basis.determinant() < 0) // mirrored: its faces would look inwards
            for (int32_t *corner = begin; corner + 2 < index; corner += 3) std::swap(corner[1], corner[2]);
        first += int32_t(count);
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
