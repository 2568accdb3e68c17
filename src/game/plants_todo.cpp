#include "src/game/parts.h"

// Not written yet.

// models/plants.cpp

MeshInstance3D *Models::any_tree(float which) { return memnew(MeshInstance3D); }
Node3D *Models::tree(float scale) { return memnew(Node3D); }
Node3D *Models::pine_tree() { return memnew(Node3D); }
Node3D *Models::birch_tree() { return memnew(Node3D); }
Ref<ShaderMaterial> Models::tree_mat() { return {}; }
Node3D *Models::hay_bale() { return memnew(Node3D); }
Node3D *Models::scarecrow() { return memnew(Node3D); }
Node3D *Models::flower(const Color &bloom) { return memnew(Node3D); }
Array Models::field_mesh(const String &kind) { return {}; }
Ref<Mesh> Models::_crop_plant(const String &crop) { return {}; }
void Models::_tomato_plant(Node3D *parent) {}
void Models::_potato_plant(Node3D *parent) {}
void Models::_leaf_blade(Node3D *parent, const Vector3 &pos, float yaw, float tilt, float length, float width,
                         const Color &color) {
    Node3D *stalk = parts::frame(parent, pos, Vector3(tilt, yaw, 0));
    Node3D *squeezed = parts::frame(stalk, Vector3(0, 0, length / 2));
    squeezed->set_scale(Vector3(width / length, 1, 1));
    const float side = 0.707f * length; // a square on its corner
    parts::add(squeezed, parts::BOX, Vector3(side, 0.012f, side), color, Vector3(), Vector3(0, parts::PI / 4, 0),
               parts::NO_SHADOW);
}
