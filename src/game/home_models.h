#pragma once

#include "src/game/paint.h"

#include <godot_cpp/classes/mesh_instance3d.hpp>
#include <godot_cpp/variant/variant.hpp>

using namespace godot;

// Models of the workers' dorm, and of the shops and workers of the home-service trades, "plumber" and "appliance".
class HomeModels : public RefCounted {
    GDCLASS(HomeModels, RefCounted)

public:
    // models/home/trades.cpp
    static const Array &TRADES();
    static const Color &WATER();
    static Node3D *building(const String &trade);
    static Node3D *_plumber();
    static Node3D *_appliance();
    static Dictionary look(const String &trade); // empty for any other trade
    static Node3D *tool(const String &trade);
    static Node3D *back_load(const String &trade);
    static Node3D *alert(const String &trade);
    static Node3D *damage(const String &trade);

    // models/home/dorm.cpp
    static const Array &BUNK_X();
    static const Array &BED_Y(); // lower and upper bed
    static const Array &BLANKETS();
    static const Vector3 &TV_AT();
    static const Variant &TV_YAW();
    static const Vector3 &BULB_AT();
    static int bunks_for(int level);
    static Vector3 bed_pos(int bunk, int tier);
    static Node3D *dorm(int level);
    static void _bunk(Node3D *parent, const Vector3 &pos, const Paint &blanket);
    static void fridge(Node3D *parent, const Vector3 &pos);
    static MeshInstance3D *tv_body(Node3D *parent); // returns its "Screen"
    static Node3D *sleeper();

protected:
    static void _bind_methods() {}
};
