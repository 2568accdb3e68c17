#include "src/game/farmhouse_model.h"
#include "src/game/parts.h"

// Not written yet.

// farmhouse_model/house.cpp

const Rect2 &FarmhouseModel::FOOTPRINT() {
    static const Rect2 value(-2.8, -1.6, 6.05, 3.2);
    return value;
}
const Vector3 &FarmhouseModel::CHAIR_POS() {
    static const Vector3 value(-1.75, 0.4, 2.1);
    return value;
}
const Vector3 &FarmhouseModel::PORCH_POS() {
    static const Vector3 value(-1.55, 0.4, 2.72);
    return value;
}
const Array &FarmhouseModel::PET_SPOTS() {
    static const Array value;
    return value;
}
const Color &FarmhouseModel::SIDING() {
    static const Color value("f4dd9a");
    return value;
}
const Color &FarmhouseModel::TRIM() {
    static const Color value("fbf8ef");
    return value;
}
const Color &FarmhouseModel::ROOF() {
    static const Color value("35626a");
    return value;
}
const Color &FarmhouseModel::SHUTTER() {
    static const Color value("4f8a74");
    return value;
}
const Color &FarmhouseModel::DOOR() {
    static const Color value("b5523b");
    return value;
}
const Color &FarmhouseModel::STONE() {
    static const Color value("a49c90");
    return value;
}
const Color &FarmhouseModel::WOOD() {
    static const Color value("c69c6d");
    return value;
}
const Color &FarmhouseModel::GLASS() {
    static const Color value("9fd0e6");
    return value;
}
const Color &FarmhouseModel::DARK() {
    static const Color value("4e342e");
    return value;
}
Node3D *FarmhouseModel::_pivot(Node3D *parent, const Vector3 &pos, float yaw) {
    return parts::frame(parent, pos, Vector3(0, yaw, 0));
}
void FarmhouseModel::_body(Node3D *root) {}
void FarmhouseModel::_roof(Node3D *root) {}
void FarmhouseModel::_chimney(Node3D *root) {}
void FarmhouseModel::_windows(Node3D *root) {}
void FarmhouseModel::_dormer(Node3D *root, float x) {}
void FarmhouseModel::_window(Node3D *parent, float width, float height, bool shutters, bool dressed, int flower) {}

// farmhouse_model/porch.cpp

Node3D *FarmhouseModel::build() { return memnew(Node3D); }
Node3D *FarmhouseModel::chair() { return memnew(Node3D); }
void FarmhouseModel::_porch(Node3D *root) {}
void FarmhouseModel::_front_door(Node3D *root) {}
void FarmhouseModel::_yard(Node3D *root) {}
void FarmhouseModel::_kennel(Node3D *root) {}
void FarmhouseModel::_garden(Node3D *root) {}
void FarmhouseModel::_rail(Node3D *parent, const Vector3 &pos, float length, bool along_z, const Color &color) {}
