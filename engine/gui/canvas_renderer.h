#pragma once

#include <engine/render/canvas_target.h>

namespace engine {

// Draws all canvas layers and items of the viewport in order. Leaves blending off and no program bound.
void draw_canvas(godot::Viewport *viewport, const CanvasTarget &target);

} // namespace engine
