// Removes geometry that nobody sees: small parts, and corners that round parts don't need at their size.

#include "src/game/models/kit/merging.h"

#include <godot_cpp/classes/capsule_mesh.hpp>
#include <godot_cpp/classes/cylinder_mesh.hpp>
#include <godot_cpp/classes/sphere_mesh.hpp>
#include <godot_cpp/classes/torus_mesh.hpp>

// The part's size along its own axes, including all scaling below the root.
static Vector3 scaled_size(const MeshInstance3D *part, const Node3D *root) {
    const Vector3 size = part->get_mesh()->get_aabb().size;
    const Basis basis = transform_below(part, root).basis;
    return size * Vector3(basis.get_column(0).length(), basis.get_column(1).length(), basis.get_column(2).length());
}

// Deletes each part for which `keep` returns false, with everything below it.
template <typename Keep> static void filter_parts(Node *node, const Node3D *root, Keep &&keep) {
    for (int64_t i = 0; i < node->get_child_count();) {
        Node *child = node->get_child(i);
        MeshInstance3D *part = Object::cast_to<MeshInstance3D>(child);
        if (part && part->get_mesh().is_valid() && !keep(part->get_mesh().ptr(), scaled_size(part, root))) {
            memdelete(part);
            continue;
        }
        filter_parts(child, root, keep);
        i++;
    }
}

static void limit_sphere(SphereMesh *sphere, int segments, int rings) {
    sphere->set_radial_segments(MIN(sphere->get_radial_segments(), segments));
    sphere->set_rings(MIN(sphere->get_rings(), rings));
}

void Models::thin(Node3D *root, float smallest) {
    filter_parts(root, root, [smallest](Mesh *mesh, const Vector3 &size) {
        const float largest = MAX(size.x, MAX(size.y, size.z));
        if (largest < smallest) return false;
        const bool big = largest > 0.6f;
        if (auto *sphere = Object::cast_to<SphereMesh>(mesh)) {
            limit_sphere(sphere, big ? 10 : 6, big ? 5 : 3);
        } else if (auto *cyl = Object::cast_to<CylinderMesh>(mesh)) {
            cyl->set_radial_segments(MIN(cyl->get_radial_segments(), big ? 10 : 6));
            cyl->set_rings(MIN(cyl->get_rings(), 1));
        } else if (auto *capsule = Object::cast_to<CapsuleMesh>(mesh)) {
            capsule->set_radial_segments(MIN(capsule->get_radial_segments(), 8));
            capsule->set_rings(MIN(capsule->get_rings(), 2));
        } else if (auto *torus = Object::cast_to<TorusMesh>(mesh)) {
            torus->set_rings(MIN(torus->get_rings(), 10));
            torus->set_ring_segments(MIN(torus->get_ring_segments(), 5));
        }
        return true;
    });
}

// Changes only shapes with the default number of segments, which is far more than the farm needs.
void Models::lowpoly(const Ref<Mesh> &mesh) {
    if (auto *sphere = Object::cast_to<SphereMesh>(mesh.ptr())) {
        if (sphere->get_radial_segments() != 64 || sphere->get_rings() != 32) return;
        const int segments = sphere->get_radius() < 0.6f ? 12 : 20;
        sphere->set_radial_segments(segments);
        sphere->set_rings(segments / 2);
    } else if (auto *cyl = Object::cast_to<CylinderMesh>(mesh.ptr())) {
        if (cyl->get_radial_segments() != 64 || cyl->get_rings() != 4) return;
        cyl->set_radial_segments(MAX(cyl->get_top_radius(), cyl->get_bottom_radius()) < 0.6f ? 12 : 20);
        cyl->set_rings(1);
    } else if (auto *capsule = Object::cast_to<CapsuleMesh>(mesh.ptr())) {
        if (capsule->get_radial_segments() != 64 || capsule->get_rings() != 8) return;
        capsule->set_radial_segments(12);
        capsule->set_rings(4);
    } else if (auto *torus = Object::cast_to<TorusMesh>(mesh.ptr())) {
        if (torus->get_rings() != 64 || torus->get_ring_segments() != 32) return;
        torus->set_rings(24);
        torus->set_ring_segments(8);
    }
}

void Models::_repeat_detail(Node3D *root) {
    filter_parts(root, root, [](Mesh *mesh, const Vector3 &size) {
        const float sum = size.x + size.y + size.z;
        if (sum > 1.2f) return true;
        const bool big = sum >= 0.3f;
        if (auto *sphere = Object::cast_to<SphereMesh>(mesh)) {
            limit_sphere(sphere, big ? 8 : 5, big ? 4 : 2);
        } else if (auto *cyl = Object::cast_to<CylinderMesh>(mesh)) {
            cyl->set_radial_segments(MIN(cyl->get_radial_segments(), big ? 7 : 4));
            cyl->set_rings(1);
        } else if (auto *capsule = Object::cast_to<CapsuleMesh>(mesh)) {
            capsule->set_radial_segments(MIN(capsule->get_radial_segments(), 6));
            capsule->set_rings(1);
        }
        return true;
    });
}

// A field shows thousands of plants: stems become open tubes of three sides.
void Models::_field_detail(Node3D *root) {
    filter_parts(root, root, [](Mesh *mesh, const Vector3 &size) {
        if (size.x + size.y + size.z < 0.14f) return false;
        if (auto *sphere = Object::cast_to<SphereMesh>(mesh)) {
            sphere->set_radial_segments(MIN(sphere->get_radial_segments(), 5));
            sphere->set_rings(2);
        } else if (auto *cyl = Object::cast_to<CylinderMesh>(mesh)) {
            cyl->set_radial_segments(3);
            cyl->set_cap_top(false);
            cyl->set_cap_bottom(false);
        }
        return true;
    });
}

void Models::show_nearest(const Array &nodes, const Vector3 &pos, float radius, int count, bool by_parent) {
    struct Near {
        float distance_squared;
        const Node3D *node;
    };
    std::vector<Near> kept; // nearest first; ties keep their order
    for (const Variant &entry : nodes) {
        const Node3D *node = Object::cast_to<Node3D>(entry);
        const Node3D *from = node && by_parent ? node->get_parent_node_3d() : node;
        if (!from) continue;
        const Vector3 at = from->get_global_position();
        const Vector2 away(at.x - pos.x, at.z - pos.z);
        const float distance = away.length_squared();
        if (distance > radius * radius) continue;
        size_t place = kept.size();
        while (place && kept[place - 1].distance_squared > distance) place--;
        if (int(place) >= count) continue;
        kept.insert(kept.begin() + int64_t(place), {distance, node});
        if (int(kept.size()) > count) kept.pop_back();
    }
    for (const Variant &entry : nodes) {
        Node3D *node = Object::cast_to<Node3D>(entry);
        if (!node) continue;
        node->set_visible(std::any_of(kept.begin(), kept.end(), [&](const Near &near) { return near.node == node; }));
    }
}
