#pragma once

#include "src/game/held.h"

#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/variant/transform3d.hpp>

#include <unordered_set>
#include <vector>

class World;

using namespace godot;

// Borrows the world's camera for two short flights that a tap skips: down to the farmer when the farm has loaded, and
// over to land that was just bought, whose new things pop into view. The world goes on placing the camera in every
// frame before it calls fly(), so a flight always ends where the world wants the camera.
// Signal "finished" (kind). Source: guidance/cinematic.cpp.
class Cinematic : public Node {
    GDCLASS(Cinematic, Node)

public:
    World *world = nullptr;
    bool active = false;
    String kind; // "intro" or "land"; "" while none is running

    static bool off();             // no flights in fast-forward, for bots and on visits
    void intro(bool long_form);    // the long one is for a new farm, and hides the HUD
    void land(const String &area); // call before building the area; ends with the world's signal "land_cinematic_done"

    void fly(float dt); // does nothing while no cinematic is running

    void _input(const Ref<InputEvent> &event) override;

protected:
    static void _bind_methods();

private:
    struct Pop {
        Held<Node3D> node;
        Vector3 place;
        int turn = 0; // place in the order of appearance; things in the same cell of the ground appear together
    };

    float t = 0, dur = 0; // seconds
    Basis home_basis;
    Transform3D shown; // the camera's pose as last shown; the world has moved the camera since
    float skip_t = -1; // seconds since the tap; -1: none
    Transform3D skip_from;

    Transform3D intro_pose; // relative to the player
    float intro_yaw = 0;

    String area;
    Transform3D land_pose;
    bool chained = false; // this flight cut off another, and starts from `prev_pose`
    Transform3D prev_pose;
    std::unordered_set<uint64_t> known; // ids of the world's children before the land was bought
    std::vector<Pop> pops;              // new things that are still hidden
    float pop_gap_s = 0;

    void _begin(const String &new_kind, float seconds);
    void _finish();
    void _skip();
    void _show(const Transform3D &pose);
    Transform3D _home() const;
    Transform3D _intro_at() const;
    Transform3D _land_at() const;
    void _hide_newcomers();
    void _take_turns();
    void _land_pops();
    void _reveal_all();
};
