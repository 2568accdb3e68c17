#include "src/game/addon_models.h"
#include "src/game/parts.h"

// Not written yet.

// addon_models/kit.cpp

MeshInstance3D *AddonModels::_torus(float inner, float outer, const Color &color, const Vector3 &pos, Node3D *parent,
                                    int rings, int ring_segments) {
    return parts::add(parent, parts::TORUS, Vector2(inner, outer), color, pos, Vector2i(rings, ring_segments));
}
Node3D *AddonModels::_node(Node3D *parent, const Vector3 &pos, float yaw) {
    return parts::frame(parent, pos, Vector3(0, yaw, 0));
}
MeshInstance3D *AddonModels::_tri(const Vector3 &a, const Vector3 &b, const Vector3 &c, const Color &color,
                                  Node3D *parent) {
    MeshInstance3D *made = memnew(MeshInstance3D);
    parent->add_child(made);
    return made;
}
void AddonModels::_fence(Node3D *parent, float back_z, float back_length, float side_x) {}

// addon_models/fruit.cpp

const Array &AddonModels::APPLE_REDS() {
    static const Array value;
    return value;
}
const Array &AddonModels::ORANGES() {
    static const Array value;
    return value;
}
const Color &AddonModels::WOOL() {
    static const Color value("f6f1e6");
    return value;
}
const Color &AddonModels::WOOL2() {
    static const Color value("ebe3d2");
    return value;
}
const Color &AddonModels::WOOL3() {
    static const Color value("fbf8f1");
    return value;
}
void AddonModels::_fruit(const String &kind, Node3D *parent, const Vector3 &at, float radius, int seed, bool leaf,
                         int segments) {}
void AddonModels::_apple(Node3D *parent, const Vector3 &at, float radius, const Color &color, bool leaf, int segments) {
}
void AddonModels::_orange(Node3D *parent, const Vector3 &at, float radius, const Color &color, bool leaf,
                          int segments) {}
void AddonModels::_fluff(Node3D *parent, const Vector3 &at, const Vector3 &half, int puffs, int seed) {}
void AddonModels::_cob(Node3D *parent, const Vector3 &pos, const Vector3 &rotation, float scale) {}

// addon_models/goods.cpp

bool AddonModels::item(const String &kind, Node3D *parent) { return false; }

// addon_models/goods_parts.cpp

void AddonModels::_jar(Node3D *parent, const Vector3 &base, float radius, float height) {}
void AddonModels::_egg(Node3D *parent, const Vector3 &pos, float size, float yaw) {}
void AddonModels::_toast(Node3D *parent, const Vector3 &pos, const Vector3 &rotation, float size) {}
void AddonModels::_blanket(Node3D *parent, const Vector3 &pos, float yaw, float width, float height, float depth,
                           const Color &main, const Color &stripe) {}
void AddonModels::_twine(Node3D *parent, const Vector3 &at, const Vector2 &radii, const Array &offsets) {}
void AddonModels::_grain_sack(Node3D *parent) {}
void AddonModels::_mini_bale(Node3D *parent) {}
void AddonModels::_medicine(Node3D *parent) {}

// addon_models/apiary.cpp

const Array &AddonModels::HIVES() {
    static const Array value;
    return value;
}
const Array &AddonModels::HIVE_COLORS() {
    static const Array value;
    return value;
}
Node3D *AddonModels::apiary() { return memnew(Node3D); }
Array AddonModels::apiary_spots() { return {}; }
void AddonModels::_hive(Node3D *parent, const Vector3 &pos, const Color &color, int supers, float yaw) {}
void AddonModels::_lavender(Node3D *parent, const Vector3 &pos, float size) {}
void AddonModels::_wildflowers(Node3D *parent, const Vector3 &pos, int seed) {}
void AddonModels::_skep(Node3D *parent, const Vector3 &pos) {}

// addon_models/bees.cpp

Node3D *AddonModels::bee() { return memnew(Node3D); }
void AddonModels::_bee_parts(Node3D *parent) {}
Node3D *AddonModels::honey_frame() { return memnew(Node3D); }
Node3D *AddonModels::smoker() { return memnew(Node3D); }
Node3D *AddonModels::veil_hat() { return memnew(Node3D); }
Dictionary AddonModels::beekeeper_look() { return {}; }

// addon_models/orchard.cpp

const Array &AddonModels::TREES() {
    static const Array value;
    return value;
}
Node3D *AddonModels::orchard(const String &kind) { return memnew(Node3D); }
Array AddonModels::orchard_spots() { return {}; }
Node3D *AddonModels::fruit_basket(const String &kind) { return memnew(Node3D); }
Dictionary AddonModels::picker_look() { return {}; }
void AddonModels::_fruit_tree(Node3D *parent, const Vector3 &pos, const String &kind, int seed, float height) {}
void AddonModels::_ladder(Node3D *parent, const Vector3 &foot, const Vector3 &top) {}
void AddonModels::_fruit_crate(Node3D *parent, const Vector3 &pos, float yaw, const String &kind, float scale) {}
void AddonModels::_basket_body(Node3D *parent, const Vector3 &pos, float top, float bottom, float height,
                               const String &kind) {}

// addon_models/sheep.cpp

Node3D *AddonModels::sheep(bool shorn) { return memnew(Node3D); }
Node3D *AddonModels::wool_sack() { return memnew(Node3D); }
Node3D *AddonModels::shears() { return memnew(Node3D); }
Dictionary AddonModels::shearer_look() { return {}; }

// addon_models/sheep_shed.cpp

Node3D *AddonModels::sheep_shed() { return memnew(Node3D); }
void AddonModels::_wool_bag(Node3D *parent, const Vector3 &pos) {}

// addon_models/crops.cpp

Node3D *AddonModels::trough(const String &kind) { return memnew(Node3D); }
bool AddonModels::crop_plant(const String &kind, Node3D *parent) { return false; }
void AddonModels::_corn_plant(Node3D *parent) {}
void AddonModels::_alfalfa(Node3D *parent) {}

// addon_models/shops.cpp

Array AddonModels::look(const String &kind) { return {}; }
bool AddonModels::extras(Node3D *node, const String &kind) { return false; }
void AddonModels::_press(Node3D *parent, const Vector3 &pos) {}
void AddonModels::_spinning_wheel(Node3D *parent, const Vector3 &pos) {}
void AddonModels::_menu_board(Node3D *parent, const Vector3 &pos) {}

// addon_models/pharmacy.cpp

Node3D *AddonModels::pharmacy() { return memnew(Node3D); }
Dictionary AddonModels::pharmacist_look() { return {}; }
Node3D *AddonModels::sick_badge() { return memnew(Node3D); }

// addon_models/diner.cpp

Node3D *AddonModels::table_set() { return memnew(Node3D); }
Node3D *AddonModels::tip_bills() { return memnew(Node3D); }
