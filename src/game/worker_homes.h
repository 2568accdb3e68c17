#pragma once

#include <godot_cpp/classes/material.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/standard_material3d.hpp>

namespace godot {
class Label3D;
class MeshInstance3D;
} // namespace godot

using namespace godot;

class World;

// The staff's dormitory. Staff who are inside are hidden. The schedule counts them, and the bunks show a figure for
// each one who sleeps. Source: staff_day/worker_homes.cpp.
class WorkerHomes : public Node3D {
    GDCLASS(WorkerHomes, Node3D)

public:
    static const Vector3 &AT();

    // Set by the builder before `add_child`.
    World *world = nullptr;
    Vector3 at = AT();
    float scale = 1;

    int level = 1;
    int sleepers = 0;
    int occupants = 0; // staff who are inside, asleep or awake
    Dictionary broken; // its keys are the trades that have something to repair here

    void _ready() override;
    void _process(double delta) override;
    void set_level(int to);
    int beds() const;     // beds shown in the model
    int capacity() const; // staff that it houses
    float rest_quality() const;
    Vector3 door() const;
    Array way_in() const; // from the road through the door

    // FarmServices calls these by name.
    Array svc_trades() const;
    void set_broken(const String &trade, bool on);
    Vector3 svc_anchor() const;
    Vector3 svc_spot() const;
    Vector3 svc_damage_pos(const String &trade) const; // relative to the home

protected:
    static void _bind_methods();

private:
    Node3D *dorm = nullptr;
    std::vector<Node3D *> figures; // one per bed
    Label3D *zzz = nullptr;
    MeshInstance3D *bulb = nullptr, *screen = nullptr;
    Ref<Material> dark;
    Ref<StandardMaterial3D> glow;
    float refresh = 0; // seconds until the people and lights are updated

    void _show_sleepers();
    void _show_lights();
};
