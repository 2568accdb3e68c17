#pragma once

// The arithmetic of motion that all cores share. Bodies face their -z; angles are radians.

#include <godot_cpp/variant/vector3.hpp>

#include <cmath>

// The shorter turn from one yaw to another.
inline float shortest_turn(float from, float to) {
    constexpr float turn = 6.2831855f;
    float d = std::fmod(to - from, turn);
    return std::fmod(2 * d, turn) - d;
}
inline float yaw_toward(const godot::Vector3 &direction) { return std::atan2(-direction.x, -direction.z); }
inline float ground_length(const godot::Vector3 &way) { return std::sqrt(way.x * way.x + way.z * way.z); }

// The share of the remaining distance that an easing covers in a step of `dt`. The motion is the same at any step size.
inline float ease_share(float rate_per_s, float dt) { return 1 - std::exp(-rate_per_s * dt); }

// The distance of place `i` from the middle of a row of `count` places, as a number of places.
inline float from_middle(int i, int count) { return float(i) - float(count - 1) * 0.5f; }
