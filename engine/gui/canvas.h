#pragma once

namespace godot {
class Viewport;
}

namespace engine {

void register_canvas_classes(); // by register_gui_classes, before the controls

// Runs the draw code of the items that asked for it and can be seen; draw_canvas does it first. 0: nothing was due.
int run_queued_drawing(godot::Viewport *viewport);

} // namespace engine
