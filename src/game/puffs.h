#pragma once

#include <godot_cpp/classes/cpu_particles3d.hpp>

using namespace godot;

// Little balls that rise from a point: steam, smoke, dust. Source: people/puffs.cpp.
struct Puffs {
    int amount = 8;
    float lifetime_s = 1;
    float spread_deg = 15;
    Vector2 speed; // minimum and maximum, m/s upward
    Vector3 gravity;
    Vector2 scale = Vector2(1, 1); // minimum and maximum
    float radius = 0.07f;
    Color color; // unshaded

    CPUParticles3D *add_to(Node3D *parent, const Vector3 &at) const; // not yet emitting
};

inline void keep_emitting(CPUParticles3D *emitter, bool on) {
    if (emitter->is_emitting() != on) emitter->set_emitting(on);
}
