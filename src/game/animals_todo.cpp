#include "src/game/models.h"

// Not written yet.

// models/animals.cpp

Node3D *Models::chicken(bool brown) { return memnew(Node3D); }
Node3D *Models::cow(const Color &body, const Color &patches) { return memnew(Node3D); }
Node3D *Models::calf() { return memnew(Node3D); }
Node3D *Models::fox() { return memnew(Node3D); }

// models/fish.cpp

const Array &Models::FISH_KINDS() {
    static const Array value;
    return value;
}
const Vector3 &Models::POND_C() {
    static const Vector3 value(0, 0, -0.6);
    return value;
}
const Vector2 &Models::POND_R() {
    static const Vector2 value(2.2, 1.64);
    return value;
}
void Models::_fish_shape(Node3D *parent, const Vector3 &base, const Color &color, float size) {}
Node3D *Models::fish_animal(const Color &color) { return memnew(Node3D); }
Node3D *Models::pond() { return memnew(Node3D); }
