#pragma once

#include <godot_cpp/variant/vector2.hpp>

#include <cstdint>

namespace godot {
class Viewport;
}

namespace engine {

// The picture into which a viewport's 2D part is drawn, after its 3D part.
struct CanvasTarget {
    uint32_t framebuffer = 0;
    int width = 0, height = 0; // pixels
    godot::Vector2 units;      // size of the visible rectangle, in which all controls are laid out
    double time = 0;           // TIME of the canvas shaders
};

// Draws all canvas layers and items of the viewport in order. Leaves blending off and no program bound.
void draw_canvas(godot::Viewport *viewport, const CanvasTarget &target);

} // namespace engine
