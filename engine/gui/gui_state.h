#pragma once

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/viewport.hpp>

#include <vector>

namespace engine {

// Which controls currently get the mouse, touch and key events of one viewport. Most are stored by id, since they may
// be freed at any time.
struct GuiState {
    std::vector<godot::Control *> roots; // controls without a parent control, in no particular order
    uint64_t focus = 0;
    uint64_t under_mouse = 0;      // at the mouse's last event
    std::vector<uint64_t> hovered; // the control under the pointer, then the parents that get its events
    uint64_t pressed = 0;          // the control that gets all motion and releases while mouse buttons are held
    uint64_t scrolling = 0;        // the ScrollContainer that the current press scrolls
    int held_buttons = 0;          // a bit for each button
    struct Finger {
        int index;
        uint64_t control; // 0: the touch began outside all controls
    };
    std::vector<Finger> fingers;
    bool accepted = false; // the event being delivered has been accepted
    uint64_t tooltip = 0;  // instance id of the layer that shows the tooltip; 0: none
    int tooltip_wait = 0;  // increased to cancel a wait: the timers of earlier waits then show nothing

    void let_go() {
        pressed = scrolling = 0;
        held_buttons = 0;
        fingers.clear();
    }
    static GuiState &of(godot::Viewport *viewport);
};

// Gives the engine access to private members of controls.
struct ControlAccess {
    static godot::Control *pick(godot::Viewport *viewport, const godot::Vector2 &point);
    static bool deliver(godot::Control *target, const godot::Ref<godot::InputEvent> &event, bool passes_stop = false);
    static void set_focus(godot::Viewport *viewport, godot::Control *control);
    static void cancel_press(godot::Control *from, const godot::Control *up_to);
    static void forget(godot::Control *control); // called when the control is hidden or leaves the tree
    static void hover(godot::Viewport *viewport, godot::Control *control);

private:
    static godot::Control *pick_in(godot::Control *control, const godot::Vector2 &point);
    static bool call(godot::Control *control, const godot::Ref<godot::InputEvent> &event, GuiState &state);
};

bool gui_input(godot::Viewport *viewport, const godot::Ref<godot::InputEvent> &event);

// Shows a tooltip when the pointer has been on a control for half a second. The text is the control's own or that of a
// parent that gets its events.
void await_tooltip(godot::Control *control);
void show_tooltip(godot::Control *control, int wait);
void hide_tooltip(godot::Viewport *viewport);

} // namespace engine
