#include "src/game/conveyor.h"

#include "src/game/models/kit/parts.h"
#include "src/game/sfx.h"

using namespace parts;

static constexpr float OVERLAP = 0.5f; // metres by which segments overlap, to close the corners

// A segment runs along x or z: the axis along which its ends are further apart.
static void add_segment(Node3D *belt, const Vector3 &from, const Vector3 &to, float height) {
    const float length = from.distance_to(to) + OVERLAP;
    const bool along_x = std::abs(to.x - from.x) > std::abs(to.z - from.z);
    Node3D *segment = frame(belt, (from + to) / 2, {0, along_x ? QUARTER : 0, 0});
    add(segment, {{BOX, {.5f, height, length}, "37474f", {0, height / 2, 0}}});
    for (float s : SIDES) add(segment, {{BOX, {.06f, .05f, length}, "fbc02d", {s * .27f, height + .02f, 0}}}); // rail
}

void Conveyor::_ready() {
    set_as_top_level(true);
    set_global_position(Vector3());
    core_join(points, Sfx::inst);
    if (points.size() < 2) return;

    Node3D *belt = memnew(Node3D);
    for (int64_t i = 0; i + 1 < points.size(); i++) add_segment(belt, points[i], points[i + 1], height);
    MeshInstance3D *shown = Models::bake_node(belt);
    shown->set_material_override(Models::vc_plain());
    shown->set_cast_shadows_setting(GeometryInstance3D::SHADOW_CASTING_SETTING_OFF);
    add_child(shown);
}
