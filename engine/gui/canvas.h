#pragma once

namespace godot {
class Viewport;
}

namespace engine {

void register_canvas_classes(); // called by register_gui_classes() before the controls

// Runs the draw code of all visible items due for a redraw, and returns their number. draw_canvas() does this first.
int run_queued_drawing(godot::Viewport *viewport);

} // namespace engine
