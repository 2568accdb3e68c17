#pragma once

#include <godot_cpp/variant/vector2.hpp>
#include <godot_cpp/variant/vector3.hpp>

#include <cmath>

using namespace godot;

// Points on the farm, in metres: x runs along the strip of areas, z toward the camera, y up.

// Stands for "no point": no target, no fox, nowhere to fly to.
inline const Vector3 V3_INF(INFINITY, INFINITY, INFINITY);

inline bool is_set(const Vector3 &p) { return std::isfinite(p.x) || std::isfinite(p.y) || std::isfinite(p.z); }
inline float ground_distance(const Vector3 &a, const Vector3 &b) { return Vector2(a.x - b.x, a.z - b.z).length(); }
inline Vector3 on_ground(const Vector2 &xz) { return Vector3(xz.x, 0, xz.y); } // for "pos" and "pad" of FarmData nodes
