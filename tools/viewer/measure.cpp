/*
 * Finds models in the viewer's tables and describes node trees built from them. Most of the
 * functions walk a tree from a node down through its children, only reading it, and leave it to
 * the caller to delete. summary joins the part count with the bounds; print_children gives a short
 * list of the direct children, and print_parts goes down to every node. The results go to standard
 * output or back as plain values.
 */
#include "tools/viewer/measure.h"

#include <godot_cpp/classes/box_mesh.hpp>
#include <godot_cpp/classes/capsule_mesh.hpp>
#include <godot_cpp/classes/cylinder_mesh.hpp>
#include <godot_cpp/classes/label3d.hpp>
#include <godot_cpp/classes/mesh_instance3d.hpp>
#include <godot_cpp/classes/multi_mesh.hpp>
#include <godot_cpp/classes/multi_mesh_instance3d.hpp>
#include <godot_cpp/classes/sphere_mesh.hpp>
#include <godot_cpp/classes/standard_material3d.hpp>
#include <godot_cpp/classes/torus_mesh.hpp>

#include <algorithm>
#include <cstdio>
#include <cstring>

// Follows the chain of tables and sorts by name, so the order in which they were chained doesn't
// matter. The pointers lead into the tables themselves and must not be deleted.
std::vector<const ViewerRow *> all_rows() {
    std::vector<const ViewerRow *> rows;
    for (const ViewerTable *table = ViewerTable::first; table; table = table->next)
        for (int i = 0; i < table->count; i++) rows.push_back(&table->rows[i]);
    std::sort(rows.begin(), rows.end(),
              [](const ViewerRow *a, const ViewerRow *b) { return std::strcmp(a->name, b->name) < 0; });
    return rows;
}

// Names should be unique: among equal ones, the sort doesn't settle which comes first.
const ViewerRow *find_row(const std::string &name) {
    for (const ViewerRow *row : all_rows())
        if (row->name == name) return row;
    return nullptr;
}

// The result lies in one static buffer that the next call overwrites. Use it at once, and never
// call this twice within one expression or printf.
static const char *text(const String &string) {
    static std::string kept;
    kept = string.utf8().get_data();
    return kept.c_str();
}

// Counts the node itself too, if it is a MeshInstance3D; other kinds of node add only what lies
// below them.
int part_count(Node *node) {
    int count = Object::cast_to<MeshInstance3D>(node) ? 1 : 0;
    for (int64_t i = 0; i < node->get_child_count(); i++) count += part_count(node->get_child(i));
    return count;
}

int triangle_count(Node *node) {
    int64_t corners = 0;
    Ref<Mesh> mesh;
    if (const auto *part = Object::cast_to<MeshInstance3D>(node)) mesh = part->get_mesh();
    if (const auto *figure = Object::cast_to<MultiMeshInstance3D>(node))
        if (figure->get_multimesh().is_valid()) mesh = figure->get_multimesh()->get_mesh();
    for (int i = 0; mesh.is_valid() && i < mesh->get_surface_count(); i++) {
        const Array arrays = mesh->surface_get_arrays(i);
        const PackedInt32Array indices = arrays[Mesh::ARRAY_INDEX];
        // With indices, corners share vertices, so the indices are counted: a box with 24 vertices
        // and 36 indices has 12 triangles. Without them, every three vertices make one.
        corners += indices.is_empty() ? PackedVector3Array(arrays[Mesh::ARRAY_VERTEX]).size() : indices.size();
    }
    int count = int(corners / 3);
    for (int64_t i = 0; i < node->get_child_count(); i++) count += triangle_count(node->get_child(i));
    return count;
}

static void add_bounds(Node *node, const Transform3D &above, AABB &box, bool &any) {
    // A node that isn't a Node3D has no transform, so its children get the one from above
    // unchanged.
    Transform3D transform = above;
    if (Node3D *node3d = Object::cast_to<Node3D>(node)) transform = above * node3d->get_transform();
    if (VisualInstance3D *drawn = Object::cast_to<VisualInstance3D>(node)) {
        const AABB own = transform.xform(drawn->get_aabb());
        // Nodes with nothing to draw would add a mere point. A flat box still counts, as only one
        // of its sides is zero.
        if (own.size != Vector3()) {
            // The first box replaces the default one, which lies at the origin: merging a box from
            // x 2 to 3 with that would give 0 to 3.
            box = any ? box.merge(own) : own;
            any = true;
        }
    }
    for (int64_t i = 0; i < node->get_child_count(); i++) add_bounds(node->get_child(i), transform, box, any);
}

AABB bounds(Node3D *model) {
    AABB box;
    bool any = false;
    // add_bounds applies the model's own transform as well, and the inverse cancels it. A model
    // standing at x 5 is thus measured as if it stood at 0.
    add_bounds(model, model->get_transform().affine_inverse(), box, any);
    return box;
}

std::string summary(Node3D *model) {
    const AABB box = bounds(model);
    const Vector3 from = box.position, to = box.position + box.size;
    char line[200];
    std::snprintf(line, sizeof line, "%d parts, x %.2f to %.2f, y %.2f to %.2f, z %.2f to %.2f", part_count(model),
                  double(from.x), double(to.x), double(from.y), double(to.y), double(from.z), double(to.z));
    return line;
}

void print_children(Node3D *model) {
    // Plain meshes without children are only counted, and the count is printed before the next
    // other child and at the end, which keeps the order. Two meshes, a group and a mesh give "2
    // parts", the group's line and "1 part".
    int loose = 0;
    auto print_loose = [&] {
        if (loose) std::printf("  %d part%s\n", loose, loose > 1 ? "s" : "");
        loose = 0;
    };
    for (int64_t i = 0; i < model->get_child_count(); i++) {
        Node *child = model->get_child(i);
        if (Object::cast_to<MeshInstance3D>(child) && !child->get_child_count()) {
            loose++;
            continue;
        }
        print_loose();
        const Node3D *node = Object::cast_to<Node3D>(child);
        const Vector3 at = node ? node->get_position() : Vector3();
        // Two calls of printf, because name and class both come from text, whose buffer holds only
        // one string.
        std::printf("  %s", text(child->get_name()));
        std::printf(" (%s) at %g %g %g, %d parts\n", text(child->get_class()), double(at.x), double(at.y), double(at.z),
                    part_count(child));
    }
    print_loose();
}

static std::string numbers(const Vector3 &v) {
    char line[80];
    std::snprintf(line, sizeof line, "%g %g %g", double(v.x), double(v.y), double(v.z));
    return line;
}

static std::string shape(Mesh *mesh) {
    // What remains for a mesh of any class not tested below.
    char line[120] = "mesh";
    if (auto *box = Object::cast_to<BoxMesh>(mesh)) {
        std::snprintf(line, sizeof line, "box %s", numbers(box->get_size()).c_str());
    } else if (auto *cyl = Object::cast_to<CylinderMesh>(mesh)) {
        std::snprintf(line, sizeof line, "cyl %g/%g x %g, %d", double(cyl->get_top_radius()),
                      double(cyl->get_bottom_radius()), double(cyl->get_height()), cyl->get_radial_segments());
    } else if (auto *sphere = Object::cast_to<SphereMesh>(mesh)) {
        std::snprintf(line, sizeof line, "ball %g, %d", double(sphere->get_radius()), sphere->get_radial_segments());
    } else if (auto *capsule = Object::cast_to<CapsuleMesh>(mesh)) {
        std::snprintf(line, sizeof line, "capsule %g x %g", double(capsule->get_radius()),
                      double(capsule->get_height()));
    } else if (auto *torus = Object::cast_to<TorusMesh>(mesh)) {
        std::snprintf(line, sizeof line, "torus %g/%g, %d %d", double(torus->get_inner_radius()),
                      double(torus->get_outer_radius()), torus->get_rings(), torus->get_ring_segments());
    }
    return line;
}

static void print_part(Node *node, int depth) {
    const Node3D *placed = Object::cast_to<Node3D>(node);
    std::string line(size_t(depth) * 2, ' ');
    if (auto *part = Object::cast_to<MeshInstance3D>(node)) {
        // Stays invalid when there is no override or when it is another kind of material; the
        // colour is then left out.
        Ref<StandardMaterial3D> mat = part->get_material_override();
        line += shape(part->get_mesh().ptr());
        // Alpha is written only for a colour that isn't opaque: ff8800, but ff880080 at half.
        if (mat.is_valid()) line += std::string("  ") + text(mat->get_albedo().to_html(mat->get_albedo().a < 1));
        if (part->get_cast_shadows_setting() == GeometryInstance3D::SHADOW_CASTING_SETTING_OFF) line += " no shadow";
    } else if (auto *label = Object::cast_to<Label3D>(node)) {
        line += std::string("label \"") + text(label->get_text()) + "\"";
    } else {
        line += std::string("[") + text(node->get_name()) + "]";
    }
    if (placed) {
        line += "  at " + numbers(placed->get_position());
        // In radians. Turn and scale are printed only where they differ from the default, which
        // keeps most lines short.
        if (placed->get_rotation() != Vector3()) line += "  turn " + numbers(placed->get_rotation());
        if (placed->get_scale() != Vector3(1, 1, 1)) line += "  scale " + numbers(placed->get_scale());
    }
    std::printf("%s\n", line.c_str());
    for (int64_t i = 0; i < node->get_child_count(); i++) print_part(node->get_child(i), depth + 1);
}

void print_parts(Node3D *model) {
    // The model itself is not printed; its children start at depth 1, two spaces in.
    for (int64_t i = 0; i < model->get_child_count(); i++) print_part(model->get_child(i), 1);
}
