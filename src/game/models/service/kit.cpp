#include "src/game/service_models.h"

#include "src/game/models/kit/parts.h"

#include <godot_cpp/classes/geometry2d.hpp>
#include <godot_cpp/classes/label3d.hpp>
#include <godot_cpp/classes/surface_tool.hpp>

using namespace parts;

// clang-format off

const Color &ServiceModels::GLOW() {
    static const Color color("ffe08a");
    return color;
}

const Color &ServiceModels::GLASS() {
    static const Color color("9fd0e6");
    return color;
}

const Array &ServiceModels::BOLT() {
    static const Array outline = Array::make(
        Vector2(.08, .5), Vector2(-.18, -.02), Vector2(-.02, -.02), Vector2(-.1, -.5), Vector2(.2, .06),
        Vector2(.04, .06), Vector2(.18, .5));
    return outline;
}

MeshInstance3D *ServiceModels::_rod(Node3D *parent, const Vector3 &a, const Vector3 &b, float radius,
                                    const Paint &color, int sides) {
    return add(parent, ROD, a, b, radius, color, sides);
}


Node3D *ServiceModels::_pivot(Node3D *parent, const Vector3 &pos, const Vector3 &rotation) {
    return frame(parent, pos, rotation);
}

Label3D *ServiceModels::_sign(const String &text, float size, const Paint &color, const Vector3 &pos, Node3D *parent) {
    Label3D *sign = Models::label(text, 96, color, pos, parent, false, 10);
    sign->set_pixel_size(size / 96);
    sign->set_rotation(Vector3()); // upright
    return sign;
}

Node3D *ServiceModels::_glow_root(Node3D *parent) {
    Node3D *glow = memnew(Node3D);
    glow->set_name("NightGlow");
    glow->set_visible(false);
    parent->add_child(glow);
    return glow;
}

MeshInstance3D *ServiceModels::_lit(Node3D *glow, const Vector3 &size, const Vector3 &pos) {
    MeshInstance3D *lit = Models::box(size, GLOW(), pos, glow, false);
    lit->set_material_override(Models::mat(GLOW(), 0.5f, true));
    return lit;
}

MeshInstance3D *ServiceModels::_lit_ball(Node3D *glow, float radius, const Vector3 &pos) {
    MeshInstance3D *lit = Models::sphere(radius, GLOW(), pos, glow, Vector3(1, 1, 1), 8);
    lit->set_material_override(Models::mat(GLOW(), 0.5f, true));
    lit->set_cast_shadows_setting(GeometryInstance3D::SHADOW_CASTING_SETTING_OFF);
    return lit;
}

void ServiceModels::_tri(const Ref<SurfaceTool> &tool, const Vector3 &a, const Vector3 &b, const Vector3 &c,
                         const Vector3 &normal) {
    const bool turned = (b - a).cross(c - a).dot(normal) > 0; // corners must run clockwise, seen from the front
    for (const Vector3 &at : {a, turned ? c : b, turned ? b : c}) {
        tool->set_normal(normal);
        tool->add_vertex(at);
    }
}

MeshInstance3D *ServiceModels::_shape(const Array &outline, float depth, const Paint &color, const Vector3 &pos,
                                      Node3D *parent, float scale) {
    PackedVector2Array points;
    for (int64_t i = 0; i < outline.size(); i++) points.push_back(Vector2(outline[i]) * scale);
    const int64_t count = points.size();
    float area = 0;
    for (int64_t i = 0; i < count; i++) area += points[i].cross(points[(i + 1) % count]);
    const float way = area > 0 ? 1 : -1, half = depth * 0.5f;
    auto at = [&](int64_t i, float z) { return Vector3(points[i].x, points[i].y, z); };

    Ref<SurfaceTool> tool;
    tool.instantiate();
    tool->begin(Mesh::PRIMITIVE_TRIANGLES);
    const PackedInt32Array faces = Geometry2D::get_singleton()->triangulate_polygon(points);
    for (int64_t i = 0; i + 2 < faces.size(); i += 3)
        for (float s : {1.0f, -1.0f})
            _tri(tool, at(faces[i], s * half), at(faces[i + 1], s * half), at(faces[i + 2], s * half),
                 Vector3(0, 0, s));
    for (int64_t i = 0; i < count; i++) {
        const int64_t next = (i + 1) % count;
        const Vector2 edge = points[next] - points[i];
        const Vector3 out = Vector3(edge.y * way, -edge.x * way, 0).normalized();
        _tri(tool, at(i, half), at(next, half), at(next, -half), out);
        _tri(tool, at(i, half), at(next, -half), at(i, -half), out);
    }
    return Models::mi(tool->commit(), color, pos, parent, true);
}

void ServiceModels::_wire(Node3D *parent, const Vector3 &a, const Vector3 &b, float sag, const Paint &color,
                          float radius) {
    Vector3 from = a;
    for (int i = 1; i <= 5; i++) {
        const float t = float(i) / 5;
        const Vector3 to = a + (b - a) * t - Vector3(0, 4 * sag * t * (1 - t), 0);
        _rod(parent, from, to, radius, color, 4);
        from = to;
    }
}

void ServiceModels::_paw(Node3D *parent, const Vector3 &pos, float radius, const Paint &color, float thickness) {
    const Vector3 upright(QUARTER, 0, 0);
    add(parent, CYL, Vector3(radius, radius, thickness), color, pos - Vector3(0, .25f * radius, 0), 12, upright,
        Vector3(1.15, 1, .9));
    constexpr struct { float angle, away; } TOES[] = {{152, 1.45}, {110.7, 1.6}, {69.4, 1.6}, {28.1, 1.45}};
    for (const auto &toe : TOES) {
        const float a = deg(toe.angle), away = toe.away * radius;
        add(parent, CYL, Vector3(.42f * radius, .42f * radius, thickness), color,
            pos + Vector3(away * std::cos(a), .9f * away * std::sin(a) - .05f * radius, 0), 10, upright);
    }
}

void ServiceModels::_cross(Node3D *parent, const Vector3 &pos, float size, const Paint &color, float thickness) {
    add(parent, {
        {BOX, {size, .34f * size, thickness}, color, pos},
        {BOX, {.34f * size, size, thickness}, color, pos},
    });
}

void ServiceModels::_window(Node3D *parent, Node3D *glow, const Paint &frame, const Vector3 &pos, float width,
                            float height) {
    const float w = width, h = height;
    add(parent, {
        {BOX, {w + .12f, h + .12f, .05}, frame, pos + Vector3(0, 0, .025)},
        {BOX, {w, h, .04}, GLASS(), pos + Vector3(0, 0, .04)},
        {BOX, {.12f * w, .5f * h, .01}, lighter(GLASS(), .45), pos + Vector3(-.18f * w, .12f * h, .062), {0, 0, -.5}},
    });
    _lit(glow, Vector3(w - .02f, h - .02f, .004), pos + Vector3(0, 0, .064));
    add(parent, {
        {BOX, {.04, h, .03}, frame, pos + Vector3(0, 0, .075)},
        {BOX, {w, .04, .03}, frame, pos + Vector3(0, 0, .075)},
        {BOX, {w + .2f, .06, .12}, times(frame, .92), pos + Vector3(0, -.5f * h - .07f, .06)}, // sill
    });
}

Node3D *ServiceModels::_roof_board(Node3D *parent, const Vector3 &pos, float width, const Paint &board,
                                   const Paint &posts, const String &text, const Paint &text_color, float text_size) {
    const Vector3 leaning(-PI / 6, 0, 0), face(0, .5, .8660254); // leaning back by 30 degrees
    const float w = width;
    add(parent, {
        {BOX, {.06, .42, .06}, posts, pos + Vector3(-.38f * w, -.16, -.12)},
        {BOX, {.06, .42, .06}, posts, pos + Vector3(.38f * w, -.16, -.12)},
        {BOX, {w + .1f, .5, .05}, posts, pos - face * .03f, leaning},
        {BOX, {w, .42, .06}, board, pos, leaning},
    });
    _sign(text, text_size, text_color, pos + face * .045f, parent)->set_rotation(leaning);
    return frame(parent, pos + face * .04f, leaning);
}

Array ServiceModels::_pin_outline(float radius, float centre_y, float tip_y) {
    Array outline = Array::make(Vector2(0, tip_y));
    for (int i = 0; i < 23; i++) { // an arc over the top, whose ends lie 55 degrees below its centre
        const float a = -.9599311f + float(i) * 5.061455f / 22;
        outline.push_back(Vector2(radius * std::cos(a), centre_y + radius * std::sin(a)));
    }
    return outline;
}
