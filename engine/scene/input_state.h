#pragma once

#include <godot_cpp/classes/input.hpp>

#include <vector>

namespace engine {

// Which keys and buttons are held, and whether mouse and fingers imitate each other. Updated by every event that passes
// through Input.
struct InputState {
    std::vector<godot::Key> keys, physical_keys;
    int64_t mouse_buttons = 0;   // a bit for each button: bit 0 for MouseButton 1
    bool touch_by_mouse = false; // the left button is held and acts as finger 0
    int mouse_finger = -1;       // the finger that acts as the mouse; -1: none

    // The gamepad, 0..1 toward left, right, up, down. Written by engine/program.
    float pad[4] = {};

    bool emulate_touch_from_mouse = true, emulate_mouse_from_touch = true; // project settings
};

InputState &input_state();

} // namespace engine
