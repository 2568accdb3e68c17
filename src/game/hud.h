#pragma once

#include <godot_cpp/classes/canvas_layer.hpp>

using namespace godot;

// What lies over the farm.
class Hud : public CanvasLayer {
    GDCLASS(Hud, CanvasLayer)

public:
    // hud/keyboard.cpp
    static float keyboard_lift(Node *node); // height of the keyboard on the screen, in the node's units; 0: closed

protected:
    static void _bind_methods() {}
};
