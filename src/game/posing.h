#pragma once

// Small helpers for posing a figure by hand. Bodies face their -z; angles are radians. After turning a person's joint,
// call Walker::mark_pose() or Models::mark_pose(). Source: people/posing.cpp.

#include "src/game/places.h"
#include "src/mowstead.h"

namespace godot {
class MeshInstance3D;
}

namespace posing {

// ---- directions

inline Vector3 on_ground(const Vector3 &p) { return Vector3(p.x, 0, p.z); }
using ::yaw_toward;

// ---- easing: `share` is the part of the remaining way that this step covers, 1 for all of it

using ::ease_share;
inline float eased(float from, float to, float share) { return from + (to - from) * share; }
inline float eased_angle(float from, float to, float share) { return from + shortest_turn(from, to) * share; }

// Each of these changes one component of the joint's rotation or position and keeps the others. A missing joint (null)
// is skipped.
void ease_pitch(Node3D *joint, float x, float share = 1); // about x: a limb swings forward
void ease_roll(Node3D *joint, float z, float share = 1);  // about z
void ease_yaw(Node3D *joint, float y, float share = 1);   // about y, by the shorter arc
void ease_height(Node3D *joint, float y, float share = 1);

// Seconds of the engine's clock, for motions that only repeat: stirring, sipping, a flicker.
double clock_s();

// ---- ropes, lines and chains

// A thin cylinder of length 1 without a shadow, hidden until it is stretched. `parent` owns it.
MeshInstance3D *make_cord(Node3D *parent, float radius, const Color &color, int sides = 4);
// The transform that stretches a model of length 1 along y so that it reaches from `a` to `b`. The two points must
// differ.
Transform3D span(const Vector3 &a, const Vector3 &b);
// Lays a cord between two points of the farm and shows it, or hides it when they are less than 1 cm apart.
void stretch(Node3D *cord, const Vector3 &a, const Vector3 &b);

} // namespace posing
