#pragma once

#include <godot_cpp/variant/array.hpp>
#include <godot_cpp/variant/vector3.hpp>

using namespace godot;

class Player;

// The corners of a shortest walk on the open land past the player's solids, the first one first. Empty: there is none.
Array way_round(const Player &player, const Vector3 &target);
