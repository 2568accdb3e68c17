#include "src/game/icon_models.h"
#include <godot_cpp/classes/label3d.hpp>

// Not written yet.

// icon_models/icons.cpp

const Color &IconModels::GOLD() {
    static const Color value("ffc63a");
    return value;
}
Node3D *IconModels::sneaker(int side) { return memnew(Node3D); }
Node3D *IconModels::sneakers() { return memnew(Node3D); }
Node3D *IconModels::money_bag() { return memnew(Node3D); }
Node3D *IconModels::heart(const Color &color, float size) { return memnew(Node3D); }
Node3D *IconModels::happy() { return memnew(Node3D); }
Node3D *IconModels::backpack() { return memnew(Node3D); }
Node3D *IconModels::backpack_icon() { return memnew(Node3D); }
Node3D *IconModels::crates() { return memnew(Node3D); }
Node3D *IconModels::trophy() { return memnew(Node3D); }
Node3D *IconModels::bank() { return memnew(Node3D); }
Label3D *IconModels::_sign(const String &text, float size, const Color &color, const Vector3 &pos, Node3D *parent) {
    Label3D *made = memnew(Label3D);
    parent->add_child(made);
    return made;
}
void IconModels::_coin(Node3D *parent, const Vector3 &pos, float tilt) {}
MeshInstance3D *IconModels::_star_mesh(float outer, float inner, float depth, const Color &color) {
    return memnew(MeshInstance3D);
}

// icon_models/gifts.cpp

const Dictionary &IconModels::THEME_COLOR() {
    static const Dictionary value;
    return value;
}
Node3D *IconModels::gift_box(int tier, const String &kind) { return memnew(Node3D); }
float IconModels::_crate(Node3D *parent, const Color &color) { return 0; }
float IconModels::_gift(Node3D *parent, const Color &color) { return 0; }
float IconModels::_chest(Node3D *parent, int tier, const Color &color) { return 0; }
AABB IconModels::_bounds(Node *node, const Transform3D &frame) { return {}; }
