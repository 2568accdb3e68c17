#include "src/game/posing.h"

#include "src/game/clocks.h"
#include "src/game/models.h"

#include <godot_cpp/classes/cylinder_mesh.hpp>

namespace posing {

static constexpr float SHORTEST_CORD_M = 0.01f;

static void ease_about(Node3D *joint, Vector3::Axis axis, float to, float share) {
    if (!joint) return;
    Vector3 rotation = joint->get_rotation();
    rotation[axis] = (axis == Vector3::AXIS_Y ? eased_angle : eased)(rotation[axis], to, share);
    joint->set_rotation(rotation);
}

void ease_pitch(Node3D *joint, float x, float share) { ease_about(joint, Vector3::AXIS_X, x, share); }
void ease_yaw(Node3D *joint, float y, float share) { ease_about(joint, Vector3::AXIS_Y, y, share); }
void ease_roll(Node3D *joint, float z, float share) { ease_about(joint, Vector3::AXIS_Z, z, share); }

void ease_height(Node3D *joint, float y, float share) {
    if (!joint) return;
    Vector3 position = joint->get_position();
    position.y = eased(position.y, y, share);
    joint->set_position(position);
}

double clock_s() { return clocks::uptime_s(); }

MeshInstance3D *make_cord(Node3D *parent, float radius, const Color &color, int sides) {
    Ref<CylinderMesh> mesh(memnew(CylinderMesh));
    mesh->set_top_radius(radius);
    mesh->set_bottom_radius(radius);
    mesh->set_height(1);
    mesh->set_radial_segments(sides);
    mesh->set_rings(1);
    MeshInstance3D *cord = Models::mi(mesh, color, Vector3(), nullptr, false);
    cord->set_as_top_level(true);
    cord->set_visible(false);
    parent->add_child(cord);
    return cord;
}

Transform3D span(const Vector3 &a, const Vector3 &b) {
    const Vector3 along = b - a, direction = along.normalized();
    const Vector3 off_axis = std::fabs(direction.y) < 0.9f ? Vector3(0, 1, 0) : Vector3(1, 0, 0);
    const Vector3 across = direction.cross(off_axis).normalized();
    return Transform3D(Basis(across, along, across.cross(direction)), (a + b) / 2);
}

void stretch(Node3D *cord, const Vector3 &a, const Vector3 &b) {
    const bool shown = a.distance_to(b) >= SHORTEST_CORD_M;
    if (shown) cord->set_global_transform(span(a, b));
    cord->set_visible(shown);
}

} // namespace posing
