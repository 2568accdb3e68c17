// Shapes that many decorations share.

#include "src/game/decor.h"
#include "src/game/models/kit/parts.h"

using namespace parts;

// A bar from a to b, turned so that its `height` runs as close to vertical as it can.
MeshInstance3D *Decor::_bar(Node3D *parent, const Vector3 &a, const Vector3 &b, float width, float height,
                            const Paint &color) {
    const Vector3 way = b - a, centre = (a + b) / 2;
    MeshInstance3D *bar = Models::box(Vector3(width, height, way.length()), color, centre, parent);
    const bool upright = std::fabs(way.normalized().y) >= .97f;
    bar->set_transform(Transform3D(Basis::looking_at(way, upright ? Vector3(1, 0, 0) : Vector3(0, 1, 0)), centre));
    return bar;
}

MeshInstance3D *Decor::_rod(Node3D *parent, const Vector3 &a, const Vector3 &b, float radius, const Paint &color,
                            int sides) {
    return add(parent, ROD, a, b, radius, color, sides);
}

MeshInstance3D *Decor::_oct(float top, float bottom, float height, const Paint &color, const Vector3 &pos,
                            Node3D *parent) {
    return add(parent, CYL, Vector3(top, bottom, height), color, pos, 8, Vector3(0, PI / 8, 0));
}

Vector3 Decor::_ov(float radius, int corner, float height) {
    return around_front(radius, float((corner + .5) * Math::PI / 4), height);
}

void Decor::_scroll(Node3D *parent, float x, float cy, float cz, float from_radius, float to_radius, float from,
                    float turns, int segments, float width, const Paint &color) {
    Vector3 last;
    for (int i = 0; i <= segments; i++) {
        const float t = float(i) / float(segments);
        const float radius = from_radius + (to_radius - from_radius) * t, angle = from + TAU * turns * t;
        const Vector3 point(x, cy + radius * std::sin(angle), cz + radius * std::cos(angle));
        if (i) _bar(parent, last, point, width, width, color);
        last = point;
    }
    add(parent, BALL, width * .9f, color, last, 6);
}

void Decor::_mill_window(Node3D *parent, float yaw, float height, float distance, float tilt, float width,
                         const Paint &shutters) {
    constexpr Paint FRAME = "fbf8f0";
    Node3D *side = frame(parent, Vector3(), Vector3(0, yaw, 0));
    const float w = width, h = width * 1.3f, shutter = w * .78f + .03f;
    // clang-format off
    add(frame(side, Vector3(0, height, distance), Vector3(-tilt, 0, 0)), {
        {BOX, {w + .06f, h + .06f, .03}, FRAME, {0, 0, .01}},
        {BOX, {w, h, .03}, "3f6377", {0, 0, .02}},
        {BOX, {w, .02, .03}, FRAME, {0, 0, .03}},
        {BOX, {.02, h, .03}, FRAME, {0, 0, .03}},
        {BOX, {w * .5f, h, .025}, shutters, {-shutter, 0, .02}},
        {BOX, {w * .5f, h, .025}, shutters, {shutter, 0, .02}},
        {BOX, {w * .4f, .015, .01}, times(shutters, .7f), {-shutter, 0, .035}},
        {BOX, {w * .4f, .015, .01}, times(shutters, .7f), {shutter, 0, .035}},
        {BOX, {w + .12f, .04, .08}, FRAME, {0, h * -.5f - .05f, .04}},
    });
    // clang-format on
}
