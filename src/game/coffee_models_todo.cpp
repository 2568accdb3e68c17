#include "src/game/coffee_models.h"

// Not written yet.

// coffee_models/plantation.cpp

const Array &CoffeeModels::SHRUBS() {
    static const Array value;
    return value;
}
const Array &CoffeeModels::LEAF() {
    static const Array value;
    return value;
}
const Array &CoffeeModels::CHERRY() {
    static const Array value;
    return value;
}
const Color &CoffeeModels::BEAN() {
    static const Color value("4e2c17");
    return value;
}
const Color &CoffeeModels::KRAFT() {
    static const Color value("b48a5a");
    return value;
}
const Color &CoffeeModels::BRASS() {
    static const Color value("d4a640");
    return value;
}
Node3D *CoffeeModels::coffee_farm() { return memnew(Node3D); }
Array CoffeeModels::shrub_spots() { return {}; }
Node3D *CoffeeModels::cherry_basket() { return memnew(Node3D); }
Dictionary CoffeeModels::picker_look() { return {}; }
void CoffeeModels::_bean(Node3D *parent, const Vector3 &pos, float size, float yaw, const Color &color) {}
void CoffeeModels::_shrub(Node3D *parent, const Vector3 &pos, int seed, float height) {}
void CoffeeModels::_drying_bed(Node3D *parent, const Vector3 &pos, float width, float depth, bool roasted) {}
void CoffeeModels::_basket(Node3D *parent, const Vector3 &pos, float top, float bottom, float height) {}

// coffee_models/goods.cpp

bool CoffeeModels::item(const String &kind, Node3D *parent) { return false; }
void CoffeeModels::_bean_sack(Node3D *parent) {}
void CoffeeModels::_coffee_packs(Node3D *parent) {}
Array CoffeeModels::look(const String &kind) { return {}; }
bool CoffeeModels::extras(Node3D *node, const String &product) { return false; }

// coffee_models/ahwa.cpp

const Vector3 &CoffeeModels::SHISHA_TOP() {
    static const Vector3 value(0.45, 0.78, 0.42);
    return value;
}
void CoffeeModels::tea_glass(Node3D *parent, const Vector3 &pos) {}
void CoffeeModels::coffee_cup(Node3D *parent, const Vector3 &pos) {}
void CoffeeModels::shisha(Node3D *parent, const Vector3 &pos, const Color &color) {}
void CoffeeModels::tawla(Node3D *parent, const Vector3 &pos, float yaw) {}
Node3D *CoffeeModels::ahwa_table(bool with_shisha, bool with_tawla) { return memnew(Node3D); }
Node3D *CoffeeModels::kiosk() { return memnew(Node3D); }
Node3D *CoffeeModels::ahwa_floor(float width, float depth) { return memnew(Node3D); }
Dictionary CoffeeModels::qahwagi_look() { return {}; }
Node3D *CoffeeModels::tray(bool coffee) { return memnew(Node3D); }
Node3D *CoffeeModels::stock_shelf() { return memnew(Node3D); }
