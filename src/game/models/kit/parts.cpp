#include "src/game/models/kit/parts.h"

#include <godot_cpp/classes/torus_mesh.hpp>
#include <godot_cpp/variant/quaternion.hpp>

namespace parts {

static MeshInstance3D *add_rod(Node3D *parent, const Vector3 &a, const Vector3 &b, float radius, const Paint &color,
                               int sides) {
    const Vector3 centre = (a + b) * 0.5f;
    MeshInstance3D *rod = Models::cyl(radius, radius, (b - a).length(), color, centre, parent, sides);
    const Vector3 along = (b - a).normalized();
    if (along != Vector3()) rod->set_transform(Transform3D(Basis(Quaternion(Vector3(0, 1, 0), along)), centre));
    return rod;
}

static MeshInstance3D *add_torus(Node3D *parent, const Part &part) {
    Ref<TorusMesh> mesh;
    mesh.instantiate();
    mesh->set_inner_radius(part.size.x);
    mesh->set_outer_radius(part.size.y);
    mesh->set_rings(part.rings);
    mesh->set_ring_segments(part.sides);
    return Models::mi(mesh, part.color, part.place, parent, part.shadows);
}

MeshInstance3D *add_part(Node3D *parent, const Part &part) {
    MeshInstance3D *made = nullptr;
    const Vector3 &size = part.size;
    switch (part.shape) {
    case Shape::box: made = Models::box(size, part.color, part.place, parent, part.shadows); break;
    case Shape::cyl: made = Models::cyl(size.x, size.y, size.z, part.color, part.place, parent, part.sides); break;
    case Shape::ball: made = Models::sphere(size.x, part.color, part.place, parent, part.scale, part.sides); break;
    case Shape::capsule: made = Models::capsule(size.x, size.y, part.color, part.place, parent); break;
    case Shape::disc:
        made = Models::cyl(size.x, size.x, size.y, part.color, part.place, parent, part.sides);
        made->set_rotation(Vector3(QUARTER, 0, 0));
        return made;
    case Shape::rod: return add_rod(parent, part.place, part.turn, size.x, part.color, part.sides);
    case Shape::torus: made = add_torus(parent, part); break;
    case Shape::leaf:
        Models::_leaf_blade(parent, part.place, part.turn.y, part.turn.x, size.x, size.y, part.color);
        return nullptr;
    }
    if (part.turn != Vector3()) made->set_rotation(part.turn);
    if (part.shape != Shape::ball && part.scale != Vector3(1, 1, 1)) made->set_scale(part.scale);
    return made;
}

void add(Node3D *parent, std::initializer_list<Part> rows) {
    for (const Part &part : rows) add_part(parent, part);
}

Node3D *model(std::initializer_list<Part> rows) {
    Node3D *root = memnew(Node3D);
    add(root, rows);
    return root;
}

void add_sized(Node3D *parent, const Vector3 &base, float size, std::initializer_list<Part> rows) {
    for (Part part : rows) {
        part.size = part.size * size;
        part.place = base + part.place * size;
        add_part(parent, part);
    }
}

Dictionary person_look(std::initializer_list<std::pair<const char *, Variant>> rows) {
    Dictionary look;
    for (const auto &[key, value] : rows) {
        const String name = key;
        const bool text = name == "style" || name == "acc" || name == "id";
        look[name] = value.get_type() == Variant::STRING && !text ? Variant(Color::html(value)) : value;
    }
    return look;
}

Node3D *frame(Node3D *parent, const Vector3 &place, const Vector3 &turn) {
    Node3D *node = memnew(Node3D);
    node->set_position(place);
    if (turn != Vector3()) node->set_rotation(turn);
    parent->add_child(node);
    return node;
}

} // namespace parts
