/*
 * Answers the decoration calls with neutral results: empty catalogs, a price and charm of zero,
 * and bare nodes in place of models. The windmill hub position is the one piece of real data. The
 * part builders still attach a mesh to the parent they are given, while the whole-model builders
 * return a node without a parent.
 */
#include "src/game/decor.h"
#include <godot_cpp/classes/standard_material3d.hpp>

// Not written yet.

// decor/rules.cpp

const Dictionary &Decor::TYPES() {
    // Built on the first call rather than at load time, because Godot's containers need the
    // engine's interface to be ready before they are constructed.
    static const Dictionary value;
    return value;
}
const Array &Decor::ROWS() {
    static const Array value;
    return value;
}
int Decor::price(const String &id, int owned) { return 0; }
int Decor::charm_of(const Array &placed) { return 0; }
Vector3 Decor::free_spot(World *world, float x, const String &id) { return {}; }
bool Decor::_clear(World *world, const Vector3 &at, const Array &blocked, float radius) { return false; }

// decor/build.cpp

Node3D *Decor::build(const String &id, const Ref<Material> &glow) { return memnew(Node3D); }
void Decor::animate(Node3D *root) {}
Node3D *Decor::_flowers() { return memnew(Node3D); }
Node3D *Decor::_bench() { return memnew(Node3D); }
Node3D *Decor::_lamp_post() { return memnew(Node3D); }
Node3D *Decor::_fountain() { return memnew(Node3D); }
Node3D *Decor::_fountain_water() { return memnew(Node3D); }
Node3D *Decor::_fountain_jet() { return memnew(Node3D); }
Node3D *Decor::_pedestal() { return memnew(Node3D); }
// The reference is null, so check it before calling a method through it.
Ref<StandardMaterial3D> Decor::_water_mat() { return {}; }

// decor/windmill.cpp

const Vector3 &Decor::WINDMILL_HUB() {
    // In metres along x, y and z, as Godot counts them: 3.78 up and 0.98 towards positive z.
    static const Vector3 value(0, 3.78, 0.98);
    return value;
}
MeshInstance3D *Decor::_bar(Node3D *parent, const Vector3 &a, const Vector3 &b, float width, float height,
                            const Color &color) {
    // The parent owns the mesh once it is added and frees it with itself, so the returned pointer
    // is just for further changes. The parent must not be null.
    MeshInstance3D *made = memnew(MeshInstance3D);
    parent->add_child(made);
    return made;
}
MeshInstance3D *Decor::_rod(Node3D *parent, const Vector3 &a, const Vector3 &b, float radius, const Color &color,
                            int sides) {
    MeshInstance3D *made = memnew(MeshInstance3D);
    parent->add_child(made);
    return made;
}
MeshInstance3D *Decor::_oct(float top, float bottom, float height, const Color &color, const Vector3 &pos,
                            Node3D *parent) {
    MeshInstance3D *made = memnew(MeshInstance3D);
    parent->add_child(made);
    return made;
}
Vector3 Decor::_ov(float radius, int corner, float height) { return {}; }
void Decor::_scroll(Node3D *parent, float x, float cy, float cz, float from_radius, float to_radius, float from,
                    float turns, int segments, float width, const Color &color) {}
void Decor::_mill_window(Node3D *parent, float yaw, float height, float distance, float tilt, float width,
                         const Color &shutters) {}
Node3D *Decor::_windmill() { return memnew(Node3D); }
Node3D *Decor::_blades() { return memnew(Node3D); }
Node3D *Decor::_gazebo() { return memnew(Node3D); }

void statics_decor() {}
