#pragma once

// Code shared by the buildings of the canteen, the dormitory and the coffee house.

#include "src/game/models.h"
#include "src/game/player.h"
#include "src/game/world.h"

#include <godot_cpp/classes/label3d.hpp>

enum class Furniture { LARGE, SMALL }; // SMALL: on a table; casts no shadow, and is hidden until it is served

inline Node3D *furnish(Node3D *building, const String &key, std::function<Node3D *()> build, const Vector3 &at,
                       Furniture size = Furniture::LARGE) {
    Node3D *piece = Models::baked(key, Models::builder(std::move(build)), size == Furniture::LARGE);
    piece->set_position(at);
    piece->set_visible(size == Furniture::LARGE);
    building->add_child(piece);
    return piece;
}

// Paints the building's name upright on a board. The name isn't translated.
inline void paint_name(Node3D *building, const char *utf8, const char *color, const Vector3 &at, int outline,
                       float pixel_m) {
    Label3D *name = Models::label(String::utf8(utf8), 96, Color(color), at, building, false, outline);
    name->set_pixel_size(pixel_m);
    name->set_rotation(Vector3());
}

inline void keep_player_out(World *world, const Vector3 &centre, const Vector2 &size) {
    world->player->solids.append(Rect2(Vector2(centre.x, centre.z) - size / 2, size));
}

inline void mark_broken(Dictionary &broken, const String &trade, bool on) {
    if (on)
        broken[trade] = true;
    else
        broken.erase(trade);
}

// FarmServices calls these by name to break and repair a building.
template <typename Building> void bind_breakable() {
    ClassDB::bind_method(D_METHOD("svc_trades"), &Building::svc_trades);
    ClassDB::bind_method(D_METHOD("set_broken", "trade", "on"), &Building::set_broken);
    ClassDB::bind_method(D_METHOD("svc_anchor"), &Building::svc_anchor);
    ClassDB::bind_method(D_METHOD("svc_spot"), &Building::svc_spot);
    ClassDB::bind_method(D_METHOD("svc_damage_pos", "trade"), &Building::svc_damage_pos);
}
