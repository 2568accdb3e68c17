#pragma once

#include "src/game/paint.h"

#include <godot_cpp/classes/mesh_instance3d.hpp>
#include <godot_cpp/variant/variant.hpp>

using namespace godot;

// Models for everything to do with coffee, from the shrub to the glass on the terrace.
class CoffeeModels : public RefCounted {
    GDCLASS(CoffeeModels, RefCounted)

public:
    // models/coffee/plantation.cpp
    static const Array &SHRUBS();
    static const Array &LEAF();
    static const Array &CHERRY();
    static const Color &BEAN();
    static const Color &KRAFT();
    static const Color &BRASS();
    static Node3D *coffee_farm();
    static Array shrub_spots(); // where the picker works, in front of the shrubs
    static Node3D *cherry_basket();
    static Dictionary picker_look();
    static void _bean(Node3D *parent, const Vector3 &pos, float size, float yaw, const Paint &color);
    static void _shrub(Node3D *parent, const Vector3 &pos, int seed, float height);
    static void _drying_bed(Node3D *parent, const Vector3 &pos, float width, float depth, bool roasted);
    static void _basket(Node3D *parent, const Vector3 &pos, float top, float bottom, float height);

    // models/coffee/goods.cpp
    static bool item(const String &kind, Node3D *parent);
    static void _bean_sack(Node3D *parent);
    static void _coffee_packs(Node3D *parent);
    static Array look(const String &kind);
    static bool extras(Node3D *node, const String &product);

    // models/coffee/ahwa.cpp
    static const Vector3 &SHISHA_TOP(); // where the shisha's smoke rises, relative to the table
    static void tea_glass(Node3D *parent, const Vector3 &pos);
    static void coffee_cup(Node3D *parent, const Vector3 &pos);
    static void shisha(Node3D *parent, const Vector3 &pos, const Paint &color);
    static void tawla(Node3D *parent, const Vector3 &pos, float yaw);
    static Node3D *ahwa_table(bool with_shisha, bool with_tawla);
    static Node3D *kiosk();
    static Node3D *ahwa_floor(float width, float depth);
    static Dictionary qahwagi_look();
    static Node3D *tray(bool coffee);
    static Node3D *stock_shelf();

protected:
    static void _bind_methods() {}
};
