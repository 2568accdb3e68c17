#pragma once

#include <godot_cpp/classes/ref.hpp>

namespace godot {
class InputEvent;
class Viewport;
} // namespace godot

// What the frame asks of the folders above the scene tree. Each folder fills in its own part when the layer starts;
// a missing one is skipped, so the tree also runs alone.

namespace engine {

struct FrameHooks {
    void (*poll_network)() = nullptr;  // before "process_frame"
    void (*settle_layout)() = nullptr; // sorts waiting containers until sizes stay; after events and each pass
    bool (*gui_input)(godot::Viewport *viewport,
                      const godot::Ref<godot::InputEvent> &event) = nullptr; // true: accepted
    void (*update_audio)(double delta) = nullptr; // after the process pass, before drawing; also while paused
    // Every frame: "frame_pre_draw", all viewports that are due, sub-viewports first, "frame_post_draw". When headless
    // only the two signals.
    void (*draw)() = nullptr;
};

extern FrameHooks frame_hooks;
// Deferred calls and layout until all rests, then marked nodes are freed, then the same again. For tests.
void settle();

extern bool headless; // nothing is drawn; set before the first frame

} // namespace engine
