#pragma once

#include <godot_cpp/classes/global_constants.hpp>
#include <godot_cpp/classes/input_event.hpp>

namespace godot {

// What is held at this moment, whoever has the focus.
class Input : public Object {
    GDCLASS(Input, Object)

protected:
    static void _bind_methods();

public:
    static Input *get_singleton();

    // Actions "ui_left", "ui_right", "ui_up", "ui_down": arrow keys, gamepad cross and left stick.
    Vector2 get_vector(const StringName &negative_x, const StringName &positive_x, const StringName &negative_y,
                       const StringName &positive_y, float deadzone = -1) const;
    float get_action_strength(const StringName &action) const;
    bool is_physical_key_pressed(Key key) const; // by place on the keyboard, whatever the layout
    bool is_mouse_button_pressed(MouseButton button) const;
    void vibrate_handheld(int duration_ms = 500, float amplitude = -1); // nothing without the hardware

    // Feeds an event as if the system had sent it; positions in window pixels. Its twin comes along.
    void parse_input_event(const Ref<InputEvent> &event);
    // Lets go of all keys and of the gamepad, without release events.
    void release_pressed_events();
};

} // namespace godot
