#pragma once

#include <godot_cpp/variant/array.hpp>
#include <godot_cpp/variant/vector3.hpp>

using namespace godot;

class Player;

// The corners of a shortest path over open land that avoids everything solid, in order. Empty if there is no path.
Array way_round(const Player &player, const Vector3 &target);
