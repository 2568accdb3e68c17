#include "src/game/models.h"

// Not written yet.

// models/goods.cpp

const Dictionary &Models::ITEM_HEIGHT() {
    static const Dictionary value;
    return value;
}
Node3D *Models::item(const String &kind) { return memnew(Node3D); }
Node3D *Models::_item(const String &kind) { return memnew(Node3D); }
void Models::_crate(Node3D *parent, const Color &color, float height) {}
void Models::_slat_crate(Node3D *parent, const Color &color, float height) {}
void Models::_plate(Node3D *parent) {}

// models/produce.cpp

void Models::_tomato(Node3D *parent, const Vector3 &at, float radius, const Color &color, bool detail, int segments) {}
void Models::_lettuce_head(Node3D *parent, float size, int detail) {}
void Models::_potato(Node3D *parent, const Vector3 &at, float radius, const Color &color, float turn, int segments) {}
void Models::_fries(Node3D *parent, const Vector3 &base, float size) {}

// models/money.cpp

const Dictionary &Models::MONEY_HEIGHT() {
    static const Dictionary value;
    return value;
}
Node3D *Models::bill() { return memnew(Node3D); }
Node3D *Models::money(const String &kind) { return memnew(Node3D); }
Node3D *Models::golden_egg() { return memnew(Node3D); }
Node3D *Models::crown() { return memnew(Node3D); }
Ref<ArrayMesh> Models::star_mesh() { return {}; }
MeshInstance3D *Models::star(const Color &color) { return memnew(MeshInstance3D); }
Node3D *Models::carcass() { return memnew(Node3D); }
Node3D *Models::meat_chunk() { return memnew(Node3D); }
