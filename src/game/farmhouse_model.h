#pragma once

#include "src/game/paint.h"

#include <godot_cpp/classes/mesh_instance3d.hpp>
#include <godot_cpp/variant/variant.hpp>

using namespace godot;

// The player's house. Its porch faces +z.
class FarmhouseModel : public RefCounted {
    GDCLASS(FarmhouseModel, RefCounted)

public:
    // models/farmhouse/house.cpp
    static const Rect2 &FOOTPRINT(); // x and z, without porch and grounds
    static const Vector3 &CHAIR_POS();
    static constexpr float SEAT_HEIGHT_M = .47f; // above CHAIR_POS
    static const Vector3 &PORCH_POS();
    static const Array &PET_SPOTS();
    static const Color &SIDING();
    static const Color &TRIM();
    static const Color &ROOF();
    static const Color &SHUTTER();
    static const Color &DOOR();
    static const Color &STONE();
    static const Color &WOOD();
    static const Color &GLASS();
    static const Color &DARK();
    static Node3D *_pivot(Node3D *parent, const Vector3 &pos, float yaw);
    static void _body(Node3D *root);
    static void _roof(Node3D *root);
    static void _chimney(Node3D *root);
    static void _windows(Node3D *root);
    static void _dormer(Node3D *root, float x);
    static void _window(Node3D *parent, float width, float height, bool shutters, bool dressed, int flower);

    // models/farmhouse/porch.cpp
    static Node3D *build();      // the whole house
    static Node3D *open_porch(); // the whole house without the porch's roof
    static Node3D *porch_roof();
    static Node3D *chair();
    static void _porch(Node3D *root);
    static void _porch_roof(Node3D *root);
    static void _front_door(Node3D *root);
    static void _rail(Node3D *parent, const Vector3 &pos, float length, bool along_z, const Paint &color);

    // models/farmhouse/grounds.cpp
    static void _yard(Node3D *root);
    static void _kennel(Node3D *root);
    static void _garden(Node3D *root);

protected:
    static void _bind_methods() {}
};
