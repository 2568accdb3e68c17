#pragma once

#include "src/game/paint.h"

#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/variant/variant.hpp>

using namespace godot;

// What lies on the grill: "grilled_fish", "grilled_chicken", "steak", "burger". Any other dish is an empty node.
// Source: models/grill_food.cpp.
class GrillFood : public RefCounted {
    GDCLASS(GrillFood, RefCounted)

public:
    static Node3D *raw_piece(const String &dish);
    static Node3D *done_piece(const String &dish);
    static Node3D *plated(const String &dish);
    static void _fish(Node3D *parent, const Paint &color, bool grilled);
    static void _drumstick(Node3D *parent, const Vector3 &at, const Paint &color, bool grilled, bool mirrored);
    static void _steak(Node3D *parent, const Paint &meat, const Paint &fat, bool grilled);
    static void _patty(Node3D *parent, const Paint &color, bool grilled);

protected:
    static void _bind_methods();
};
