#pragma once

#include "src/game/paint.h"

#include <godot_cpp/classes/mesh_instance3d.hpp>
#include <godot_cpp/variant/variant.hpp>

using namespace godot;

// Dog and horse with all their joints, and the horse's cart.
class PetModels : public RefCounted {
    GDCLASS(PetModels, RefCounted)

public:
    // models/pet/pets.cpp
    // Returns a copy of the model kept under `key`. The first call builds it and merges the parts of each joint.
    static Node3D *skeleton(const String &key, const Callable &builder);
    static Node3D *dog();
    static Node3D *horse();
    static Node3D *_joint(const String &name, const Vector3 &pos, Node3D *parent);
    static MeshInstance3D *_bone(const Vector3 &from, const Vector3 &to, float r1, float r2, const Paint &color,
                                 Node3D *parent, int segments);
    static void _bake_joints(Node3D *node);

    // models/pet/cart.cpp
    static const Array &CART_DIMS(); // level: [bed size, wheel radius, load grid]
    static Node3D *cart(int level);  // with "Body", "WheelL", "WheelR" and "Bed"
    static float cart_reach(int level);
    static Node3D *collar();
    static Node3D *crate();

protected:
    static void _bind_methods() {}
};

void statics_pet_models();
