#pragma once

#include "src/game/paint.h"

#include <godot_cpp/classes/mesh_instance3d.hpp>
#include <godot_cpp/variant/variant.hpp>

using namespace godot;

// The staff canteen and where everybody sits in it.
// Source: models/canteen.cpp.
class CanteenModels : public RefCounted {
    GDCLASS(CanteenModels, RefCounted)

public:
    static const Array &TABLES(); // centres: x and z
    static const Array &SEAT_X(); // x of the seats along a bench
    static const Vector3 &COOK_AT();
    static const Array &POTS();
    static const Color &WOOD();
    static const Color &STEEL();
    static int tables_for(int level);
    static Vector3 seat_pos(int table, int seat); // seats 0 to 2 on the -z bench, 3 to 5 on the other
    static Node3D *hall(int level);
    static void _kitchen(Node3D *parent, int level);
    static void _table(Node3D *parent, const Vector2 &at);
    static Node3D *meal();
    static Dictionary cook_look();
    static Node3D *icon();

protected:
    static void _bind_methods() {}
};
