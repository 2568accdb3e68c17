#include "src/game/parts.h"
#include "src/game/service_models.h"
#include <godot_cpp/classes/label3d.hpp>
#include <godot_cpp/classes/surface_tool.hpp>

// Not written yet.

// service_models/kit.cpp

const Color &ServiceModels::GLOW() {
    static const Color value("ffe08a");
    return value;
}
const Color &ServiceModels::GLASS() {
    static const Color value("9fd0e6");
    return value;
}
const Array &ServiceModels::BOLT() {
    static const Array value;
    return value;
}
MeshInstance3D *ServiceModels::_rod(Node3D *parent, const Vector3 &a, const Vector3 &b, float radius,
                                    const Color &color, int sides) {
    return parts::add(parent, parts::ROD, a, b, radius, color, sides);
}
MeshInstance3D *ServiceModels::_disc(float radius, float thickness, const Color &color, const Vector3 &pos,
                                     Node3D *parent, int sides) {
    return parts::add(parent, parts::DISC, Vector2(radius, thickness), color, pos, sides);
}
Node3D *ServiceModels::_pivot(Node3D *parent, const Vector3 &pos, const Vector3 &rotation) {
    return parts::frame(parent, pos, rotation);
}
Label3D *ServiceModels::_sign(const String &text, float size, const Color &color, const Vector3 &pos, Node3D *parent) {
    Label3D *made = memnew(Label3D);
    parent->add_child(made);
    return made;
}
Node3D *ServiceModels::_glow_root(Node3D *parent) {
    Node3D *made = memnew(Node3D);
    parent->add_child(made);
    return made;
}
MeshInstance3D *ServiceModels::_lit(Node3D *glow, const Vector3 &size, const Vector3 &pos) {
    MeshInstance3D *made = memnew(MeshInstance3D);
    glow->add_child(made);
    return made;
}
MeshInstance3D *ServiceModels::_lit_ball(Node3D *glow, float radius, const Vector3 &pos) {
    MeshInstance3D *made = memnew(MeshInstance3D);
    glow->add_child(made);
    return made;
}
void ServiceModels::_tri(const Ref<SurfaceTool> &tool, const Vector3 &a, const Vector3 &b, const Vector3 &c,
                         const Vector3 &normal) {}
MeshInstance3D *ServiceModels::_shape(const Array &outline, float depth, const Color &color, const Vector3 &pos,
                                      Node3D *parent, float scale) {
    MeshInstance3D *made = memnew(MeshInstance3D);
    parent->add_child(made);
    return made;
}
void ServiceModels::_wire(Node3D *parent, const Vector3 &a, const Vector3 &b, float sag, const Color &color,
                          float radius) {}
void ServiceModels::_paw(Node3D *parent, const Vector3 &pos, float radius, const Color &color, float thickness) {}
void ServiceModels::_cross(Node3D *parent, const Vector3 &pos, float size, const Color &color, float thickness) {}
void ServiceModels::_window(Node3D *parent, Node3D *glow, const Color &frame, const Vector3 &pos, float width,
                            float height) {}
Node3D *ServiceModels::_roof_board(Node3D *parent, const Vector3 &pos, float width, const Color &board,
                                   const Color &posts, const String &text, const Color &text_color, float text_size) {
    Node3D *made = memnew(Node3D);
    parent->add_child(made);
    return made;
}
Array ServiceModels::_pin_outline(float radius, float centre_y, float tip_y) { return {}; }

// service_models/shops.cpp

Node3D *ServiceModels::building(const String &trade) { return memnew(Node3D); }
Node3D *ServiceModels::_carpenter() { return memnew(Node3D); }
Node3D *ServiceModels::_electric() { return memnew(Node3D); }
Node3D *ServiceModels::_vet() { return memnew(Node3D); }
void ServiceModels::_drum(Node3D *parent, const Vector3 &pos, float radius, const Color &color) {}

// service_models/workers.cpp

Dictionary ServiceModels::look(const String &trade) { return {}; }
Node3D *ServiceModels::tool(const String &trade) { return memnew(Node3D); }
Node3D *ServiceModels::back_load(const String &trade) { return memnew(Node3D); }
Node3D *ServiceModels::alert(const String &trade) { return memnew(Node3D); }
Node3D *ServiceModels::damage(const String &trade) { return memnew(Node3D); }
