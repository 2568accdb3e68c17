#pragma once

#include <godot_cpp/classes/ref.hpp>

namespace godot {
class InputEvent;
class Viewport;
} // namespace godot

// Through these hooks, a frame calls the parts of the engine that are built on the scene tree, such as the GUI. Each
// part sets its own hooks when the engine starts. Hooks that aren't set are skipped, so the tree also runs by itself.

namespace engine {

struct FrameHooks {
    void (*poll_network)() = nullptr;  // before "process_frame"
    void (*settle_layout)() = nullptr; // runs pending layout until all sizes settle; called after deferred calls
    bool (*gui_input)(godot::Viewport *viewport,
                      const godot::Ref<godot::InputEvent> &event) = nullptr; // true: accepted
    void (*update_audio)(double delta) = nullptr; // after the process pass, before drawing; also while paused
    // Every frame: emits "frame_pre_draw", draws all viewports that are due, sub-viewports first, and emits
    // "frame_post_draw". Headless runs only emit the two signals.
    void (*draw)() = nullptr;
};

extern FrameHooks frame_hooks;
// Runs deferred calls and layout until none are left, frees the nodes marked for deletion, then runs both again.
void settle();

extern bool headless; // nothing is drawn; set before the first frame

} // namespace engine
