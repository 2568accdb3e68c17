// Parts often lie flush: a plank in its floor, a pane in its frame. Faces of two colours in one plane flicker while the
// camera moves, since the depth buffer can't tell which of them is nearer. So one is lifted a little.

#include "src/game/models/kit/merging.h"

#include <godot_cpp/classes/box_mesh.hpp>
#include <godot_cpp/classes/cylinder_mesh.hpp>

#include <algorithm>
#include <cmath>

// Metres.
static constexpr float GAP = 0.001f;           // enough for any depth buffer, too little to look like a step
static constexpr float HIGHEST = 0.004f;       // faces on top of each other rise at most this far
static constexpr float SAME_PLANE = 0.0001f;   // tolerance, because rotated parts don't meet exactly
static constexpr float LEAST_OVERLAP = 0.004f; // narrower overlaps are too thin to be seen

namespace {

struct FlatFace {
    Vector3 centre, half[2];
    Vector3 out; // from the middle of the part to the face
    Vector3 normal;
    uint64_t direction; // equal for faces that point the same way
    float distance;     // from the origin to the face's plane
    float area, lift;
    int part, axis; // index of the part, and which of its axes is perpendicular to the face
    bool round;

    float reach(const Vector3 &way) const {
        const float a = half[0].dot(way), b = half[1].dot(way);
        return round ? std::sqrt(a * a + b * b) : std::fabs(a) + std::fabs(b);
    }
};

} // namespace

static uint64_t rough_direction(const Vector3 &normal) {
    auto step = [](float component) { return uint64_t(std::lround(component * 1000) + 1000); };
    return step(normal.x) << 32 | step(normal.y) << 16 | step(normal.z);
}

static std::vector<FlatFace> flat_faces(const std::vector<MergedPart> &parts) {
    std::vector<FlatFace> faces;
    faces.reserve(parts.size() * 5);
    for (size_t i = 0; i < parts.size(); i++) {
        const Transform3D &place = parts[i].transform;
        auto add = [&](int axis, const Vector3 &out, const Vector3 &half_a, const Vector3 &half_b, bool round) {
            const Vector3 across = half_a.cross(half_b), centre = place.origin + out;
            const float area = across.length();
            if (area < 1e-6f) return;
            const Vector3 normal = across / (across.dot(out) < 0 ? -area : area);
            if (normal.y < -0.7f) return; // the camera never sees faces that look down
            faces.push_back({centre,
                             {half_a, half_b},
                             out,
                             normal,
                             rough_direction(normal),
                             centre.dot(normal),
                             area,
                             0,
                             int(i),
                             axis,
                             round});
        };
        const Vector3 x = place.basis.get_column(0), y = place.basis.get_column(1), z = place.basis.get_column(2);
        if (const auto *box = Object::cast_to<BoxMesh>(parts[i].mesh.ptr())) {
            const Vector3 size = box->get_size() * 0.5f;
            const Vector3 half[3] = {x * size.x, y * size.y, z * size.z};
            for (int axis = 0; axis < 3; axis++)
                for (const Vector3 &out : {half[axis], -half[axis]})
                    add(axis, out, half[(axis + 1) % 3], half[(axis + 2) % 3], false);
        } else if (const auto *cyl = Object::cast_to<CylinderMesh>(parts[i].mesh.ptr())) {
            const Vector3 up = y * (cyl->get_height() / 2);
            const float top = cyl->get_top_radius(), bottom = cyl->get_bottom_radius();
            if (cyl->is_cap_top()) add(1, up, x * top, z * top, true);
            if (cyl->is_cap_bottom()) add(1, -up, x * bottom, z * bottom, true);
        }
    }
    return faces;
}

static bool overlap(const FlatFace &a, const FlatFace &b) {
    const Vector3 between = b.centre - a.centre;
    for (const Vector3 &way : {a.half[0], a.half[1], b.half[0], b.half[1]})
        if (std::fabs(between.dot(way)) > a.reach(way) + b.reach(way) - LEAST_OVERLAP * way.length()) return false;
    return true;
}

// Sorts the faces that point the same way: lower planes come first. Within a plane, larger faces come first, because
// the smaller ones are details that belong on top.
static std::vector<FlatFace *> from_below(std::vector<FlatFace> &faces) {
    std::vector<FlatFace *> order;
    order.reserve(faces.size());
    for (FlatFace &face : faces) order.push_back(&face);
    std::sort(order.begin(), order.end(), [](const FlatFace *a, const FlatFace *b) {
        if (a->direction != b->direction) return a->direction < b->direction;
        return a->distance != b->distance ? a->distance < b->distance : a < b;
    });
    for (auto from = order.begin(), to = from; from != order.end(); from = to) {
        do to++;
        while (to != order.end() && (*to)->direction == (*from)->direction &&
               (*to)->distance - to[-1]->distance < SAME_PLANE);
        std::sort(from, to,
                  [](const FlatFace *a, const FlatFace *b) { return a->area != b->area ? a->area > b->area : a < b; });
    }
    return order;
}

// Makes the part thicker until the face has risen by its `lift`. The opposite face stays where it is, so no gap opens.
static void lift_face(Transform3D &transform, const FlatFace &face) {
    const float thickness = 2 * face.out.dot(face.normal);
    if (thickness < 1e-5f) {
        transform.origin += face.normal * face.lift;
        return;
    }
    const float growth = face.lift / thickness;
    transform.basis.set_column(face.axis, transform.basis.get_column(face.axis) * (1 + growth));
    transform.origin += face.out * growth;
}

void lift_flush_faces(std::vector<MergedPart> &parts) {
    std::vector<FlatFace> faces = flat_faces(parts);
    const std::vector<FlatFace *> order = from_below(faces);
    std::vector<float> taken; // heights of the faces that this one must avoid, measured from its own plane
    for (size_t i = 1; i < order.size(); i++) {
        FlatFace &face = *order[i];
        MergedPart &part = parts[size_t(face.part)];
        taken.clear();
        for (size_t j = i; j-- > 0;) {
            const FlatFace &other = *order[j];
            if (other.direction != face.direction || face.distance - other.distance > HIGHEST + GAP) break;
            const float height = other.distance + other.lift - face.distance;
            if (height <= face.lift - GAP || parts[size_t(other.part)].color == part.color || !overlap(other, face))
                continue;
            if (face.distance - other.distance > SAME_PLANE || other.area > face.area * 1.1f)
                face.lift = height + GAP;
            else
                taken.push_back(height);
        }
        // Among faces of about the same size, this one takes the lowest free height. If each rose above the one before
        // it, a row of shingles would become a staircase.
        std::sort(taken.begin(), taken.end());
        for (float height : taken)
            if (std::fabs(face.lift - height) < GAP * 0.9f) face.lift = height + GAP;
        if (face.lift > 0) lift_face(part.transform, face);
    }
}
