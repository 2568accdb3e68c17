#pragma once

#include <godot_cpp/variant/array.hpp>
#include <godot_cpp/variant/vector3.hpp>

using namespace godot;

class Player;

// The corners of a shortest walk over open land round the player's solids, in order. Empty: there is no way.
Array way_round(const Player &player, const Vector3 &target);
