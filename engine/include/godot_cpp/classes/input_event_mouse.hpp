#pragma once

#include <godot_cpp/classes/global_constants.hpp>
#include <godot_cpp/classes/input_event_with_modifiers.hpp>

namespace godot {

class InputEventMouse : public InputEventWithModifiers {
    GDCLASS(InputEventMouse, InputEventWithModifiers)

    Vector2 position;
    Vector2 global_position;
    int64_t button_mask = 0;

protected:
    static void _bind_methods();

public:
    void set_position(const Vector2 &at) { position = at; }
    Vector2 get_position() const { return position; }
    void set_global_position(const Vector2 &at) { global_position = at; }
    Vector2 get_global_position() const { return global_position; } // in viewport coordinates, even inside a control
    void set_button_mask(int64_t mask) { button_mask = mask; }
    int64_t get_button_mask() const { return button_mask; } // MouseButtonMask of the held buttons
};

} // namespace godot
