#pragma once

#include <godot_cpp/classes/node3d.hpp>

using namespace godot;

// Things that lie on the farm for a while, to be taken by walking up to them: a golden egg, lightning gold.
// Source: economy/prizes.cpp.
namespace prizes {

// Puts the prize on the farm, as a new child of it.
Node3D *lay(Node3D *farm, const Vector3 &at, Node3D *model, const String &sign, float sign_y);
// Turns the prize by `turn`, and bobs it about `height`.
void dance(Node3D *prize, float turn, float height, float clock_s);
bool reached(const Node3D *prize, const Node3D *player);

} // namespace prizes
