#pragma once

#include <godot_cpp/variant/vector2.hpp>

#include <cstdint>

namespace godot {
class Viewport;
}

namespace engine {

// The picture into which a viewport's 2D part is drawn, after its 3D part. Its first row is the top one, as in every
// texture: unit (0, 0) lies at (-1, -1) of OpenGL's clip space, y grows in the same direction in both, and scissor
// rectangles are measured from the top. Colours are written as sRGB. This blend function leaves the picture with
// premultiplied alpha: glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ONE_MINUS_SRC_ALPHA).
struct CanvasTarget {
    uint32_t framebuffer = 0;  // its first row is the top one: upside down for OpenGL
    int width = 0, height = 0; // pixels
    godot::Vector2 units;      // size of the visible rectangle, in which all controls are laid out
    double time = 0;           // TIME of the canvas shaders
};

// Draws a viewport's 2D part. The GUI, a layer above the renderer, sets this hook when it starts; while it is null,
// viewports are drawn without their 2D part.
extern void (*draw_canvas_hook)(godot::Viewport *viewport, const CanvasTarget &target);

} // namespace engine
