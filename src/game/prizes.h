#pragma once

#include <godot_cpp/classes/node3d.hpp>

using namespace godot;

// Things that lie on the farm for a while, to be taken by walking up to them: a golden egg, lightning gold.
// Source: economy/prizes.cpp.
namespace prizes {

Node3D *lay(Node3D *farm, const Vector3 &at, Node3D *model, const String &sign,
            float sign_y); // a new child of the farm
void dance(Node3D *prize, float turn, float height,
           float clock_s); // turns it by `turn`, and bobs it about `height`
bool reached(const Node3D *prize, const Node3D *player);

} // namespace prizes
