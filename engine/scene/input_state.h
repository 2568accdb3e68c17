#pragma once

#include <godot_cpp/classes/input.hpp>

#include <vector>

namespace engine {

// What is held, and which pointer imitates which. Written by the events that pass through Input.
struct InputState {
    std::vector<godot::Key> keys, physical_keys;
    int64_t mouse_buttons = 0;   // a bit for each, MouseButton - 1
    bool touch_by_mouse = false; // finger 0 is the left button
    int mouse_finger = -1;       // the finger that is the mouse

    // The gamepad, 0..1 toward left, right, up, down. By the program.
    float pad[4] = {};

    bool emulate_touch_from_mouse = true, emulate_mouse_from_touch = true; // project settings
};

InputState &input_state();

} // namespace engine
