#include "src/game/canteen_models.h"

// Not written yet.

const Array &CanteenModels::TABLES() {
    static const Array value;
    return value;
}
const Array &CanteenModels::SEAT_X() {
    static const Array value;
    return value;
}
const Vector3 &CanteenModels::COOK_AT() {
    static const Vector3 value(-1.5, 0, -1.95);
    return value;
}
const Array &CanteenModels::POTS() {
    static const Array value;
    return value;
}
const Color &CanteenModels::WOOD() {
    static const Color value("9c6b3c");
    return value;
}
const Color &CanteenModels::STEEL() {
    static const Color value("b0bec5");
    return value;
}
int CanteenModels::tables_for(int level) { return 0; }
Vector3 CanteenModels::seat_pos(int table, int seat) { return {}; }
Node3D *CanteenModels::hall(int level) { return memnew(Node3D); }
void CanteenModels::_kitchen(Node3D *parent, int level) {}
void CanteenModels::_table(Node3D *parent, const Vector2 &at) {}
Node3D *CanteenModels::meal() { return memnew(Node3D); }
Dictionary CanteenModels::cook_look() { return {}; }
Node3D *CanteenModels::icon() { return memnew(Node3D); }
