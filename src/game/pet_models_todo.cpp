#include "src/game/pet_models.h"

// Not written yet.

// pet_models/pets.cpp

Node3D *PetModels::skeleton(const String &key, const Callable &builder) { return memnew(Node3D); }
Node3D *PetModels::dog() { return memnew(Node3D); }
Node3D *PetModels::horse() { return memnew(Node3D); }
Node3D *PetModels::_joint(const String &name, const Vector3 &pos, Node3D *parent) {
    Node3D *made = memnew(Node3D);
    parent->add_child(made);
    return made;
}
MeshInstance3D *PetModels::_bone(const Vector3 &from, const Vector3 &to, float r1, float r2, const Color &color,
                                 Node3D *parent, int segments) {
    MeshInstance3D *made = memnew(MeshInstance3D);
    parent->add_child(made);
    return made;
}
void PetModels::_bake_joints(Node3D *node) {}

// pet_models/cart.cpp

const Array &PetModels::CART_DIMS() {
    static const Array value;
    return value;
}
Node3D *PetModels::cart(int level) { return memnew(Node3D); }
float PetModels::cart_reach(int level) { return 0; }
Node3D *PetModels::collar() { return memnew(Node3D); }
Node3D *PetModels::crate() { return memnew(Node3D); }

void statics_pet_models() {}
