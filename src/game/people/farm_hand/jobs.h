#pragma once

#include <godot_cpp/classes/node3d.hpp>

using namespace godot;

// The differences between the farm hands of the yards. The table is in jobs.cpp.
struct HandJob {
    struct Arm {                   // its pitch swings around a middle value
        float middle, swing, rate; // rad, rad, rad/s
    };
    struct Pose {
        Arm left, right;
        float bow = 0, height = 0;         // of the body: pitch in rad, offset in metres
        float left_leg = 0, right_leg = 0; // pitch in rad
    };

    const char *kind;
    Dictionary (*look)();
    Node3D *(*load)(); // what is carried to the tray
    Node3D *(*tool)(); // in the right hand; null: none
    Array (*spots)();  // places to work, in front of hives, trees or shrubs; null: works among the animals
    int spots_a_round;
    float work_s; // time spent at each spot
    Pose pose;
    bool from_aisle = false; // works from the aisle, because the plants line both sides of the yard
};
