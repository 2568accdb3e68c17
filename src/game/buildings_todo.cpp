#include "src/game/buildings.h"
#include "src/game/parts.h"

// Not written yet.

// buildings/factory.cpp

const Dictionary &Buildings::LOOK() {
    static const Dictionary value;
    return value;
}
const Vector3 &Buildings::LEFT() {
    static const Vector3 value(-0.85, 0, 1.65);
    return value;
}
const Vector3 &Buildings::RIGHT() {
    static const Vector3 value(0.85, 0, 1.65);
    return value;
}
const Vector3 &Buildings::BLOCK_AT() {
    static const Vector3 value(0.95, 0, 1.6);
    return value;
}
const Vector3 &Buildings::PTABLE() {
    static const Vector3 value(-0.35, 0, 2.1);
    return value;
}
const Vector3 &Buildings::GRILL() {
    static const Vector3 value(0, 0, 2.2);
    return value;
}
const Array &Buildings::GANTRY_X() {
    static const Array value;
    return value;
}
MeshInstance3D *Buildings::_b(const Vector3 &size, const Color &color, const Vector3 &pos, Node3D *parent,
                              const Vector3 &rotation) {
    return parts::add(parent, parts::BOX, size, color, pos, rotation);
}
Node3D *Buildings::factory(const Color &body, const String &title, const String &product) { return memnew(Node3D); }
void Buildings::_foundation(Node3D *node) {}
void Buildings::_walls(Node3D *node, const String &material, const Color &wall) {}
void Buildings::_chimney(Node3D *node, bool stone) {}
void Buildings::_front(Node3D *node, const Color &trim, const Color &body, const String &title) {}
void Buildings::_belts(Node3D *node) {}

// buildings/extras.cpp

void Buildings::_extras(Node3D *node, const String &product, const Color &trim) {}

// buildings/stations.cpp

void Buildings::_slaughter_yard(Node3D *node) {}
void Buildings::_poultry_table(Node3D *node) {}
void Buildings::_bbq(Node3D *node, const String &product) {}
void Buildings::_grill(Node3D *node, const Vector3 &pos, const String &product) {}
void Buildings::_table(Node3D *node, const Vector3 &pos, const Color &color) {}
void Buildings::_bottle_prop(Node3D *parent, const Color &color) {}
void Buildings::_plucked(Node3D *node, float size) {}
Node3D *Buildings::anim(const String &product) { return memnew(Node3D); }
