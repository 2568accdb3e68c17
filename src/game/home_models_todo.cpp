#include "src/game/home_models.h"

// Not written yet.

// home_models/trades.cpp

const Array &HomeModels::TRADES() {
    static const Array value;
    return value;
}
const Color &HomeModels::WATER() {
    static const Color value("4fa3e0");
    return value;
}
Node3D *HomeModels::building(const String &trade) { return memnew(Node3D); }
Node3D *HomeModels::_plumber() { return memnew(Node3D); }
Node3D *HomeModels::_appliance() { return memnew(Node3D); }
Dictionary HomeModels::look(const String &trade) { return {}; }
Node3D *HomeModels::tool(const String &trade) { return memnew(Node3D); }
Node3D *HomeModels::back_load(const String &trade) { return memnew(Node3D); }
Node3D *HomeModels::alert(const String &trade) { return memnew(Node3D); }
Node3D *HomeModels::damage(const String &trade) { return memnew(Node3D); }

// home_models/dorm.cpp

const Array &HomeModels::BUNK_X() {
    static const Array value;
    return value;
}
const Array &HomeModels::BED_Y() {
    static const Array value;
    return value;
}
const Array &HomeModels::BLANKETS() {
    static const Array value;
    return value;
}
const Vector3 &HomeModels::TV_AT() {
    static const Vector3 value(3.05, 0.6, -0.2);
    return value;
}
const Variant &HomeModels::TV_YAW() {
    static const Variant value;
    return value;
}
const Vector3 &HomeModels::BULB_AT() {
    static const Vector3 value(-1.2, 2.12, 0.9);
    return value;
}
int HomeModels::bunks_for(int level) { return 0; }
Vector3 HomeModels::bed_pos(int bunk, int tier) { return {}; }
Node3D *HomeModels::dorm(int level) { return memnew(Node3D); }
void HomeModels::_bunk(Node3D *parent, const Vector3 &pos, const Color &blanket) {}
void HomeModels::fridge(Node3D *parent, const Vector3 &pos) {}
MeshInstance3D *HomeModels::tv_body(Node3D *parent) {
    MeshInstance3D *made = memnew(MeshInstance3D);
    parent->add_child(made);
    return made;
}
Node3D *HomeModels::sleeper() { return memnew(Node3D); }
