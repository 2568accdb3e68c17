#pragma once

#include <godot_cpp/classes/node3d.hpp>

namespace godot {
class Label3D;
}
class Producer;

using namespace godot;

// What the fox, the wolves and the thief have in common. They are children of the farm. Source: upkeep/raids.cpp.
namespace raids {

bool caught(const Node3D *raider, const Node3D *player); // the player is near enough to chase the raider off
bool comes(float &in_s, float dt);  // counts `in_s` down while somebody is playing; true: it is over
bool may_rob(const Producer *yard); // false on land that the bank has frozen

Label3D *make_warning(Node3D *farm); // a red "!"
void hover(Label3D *warning, const Node3D *raider, float height, bool shown);

// Moves an animal one step along `way`, never beyond its end. Its first child is its body, which hops.
void run(Node3D *beast, const Vector3 &way, float speed, float dt, float hop);

bool snatch(Producer *yard, const Vector3 &to); // the tray's topmost good flies to `to`; false: nothing to take
void give_back(Producer *yard, int count, const Vector3 &from);

} // namespace raids
