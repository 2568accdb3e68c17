#pragma once

#include <godot_cpp/classes/global_constants.hpp>
#include <godot_cpp/classes/input_event.hpp>

namespace godot {

// The keys, buttons and sticks that are held at this moment, whatever has the focus.
class Input : public Object {
    GDCLASS(Input, Object)

protected:
    static void _bind_methods();

public:
    static Input *get_singleton();

    // The only actions are "ui_left", "ui_right", "ui_up" and "ui_down": the arrow keys, the D-pad and the left stick.
    Vector2 get_vector(const StringName &negative_x, const StringName &positive_x, const StringName &negative_y,
                       const StringName &positive_y, float deadzone = -1) const;
    float get_action_strength(const StringName &action) const;
    bool is_physical_key_pressed(Key key) const; // by position on the keyboard, whatever the layout
    bool is_mouse_button_pressed(MouseButton button) const;
    void vibrate_handheld(int duration_ms = 500, float amplitude = -1); // does nothing without the hardware

    // Handles an event as if it came from the system, including the touch or mouse event that is emulated from it.
    // Positions are in window pixels.
    void parse_input_event(const Ref<InputEvent> &event);
    // Treats all keys and gamepad inputs as released, without sending release events.
    void release_pressed_events();
};

} // namespace godot
