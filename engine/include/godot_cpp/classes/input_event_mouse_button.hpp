#pragma once

#include <godot_cpp/classes/input_event_mouse.hpp>

namespace godot {

// Each notch of the wheel gives a press and a release.
class InputEventMouseButton : public InputEventMouse {
    GDCLASS(InputEventMouseButton, InputEventMouse)

    MouseButton button_index = MOUSE_BUTTON_NONE;
    float factor = 1;
    bool pressed = false;
    bool canceled = false;
    bool double_click = false;

protected:
    static void _bind_methods();
    Ref<InputEvent> _transformed(const Transform2D &transform) const override;

public:
    void set_button_index(MouseButton button) { button_index = button; }
    MouseButton get_button_index() const { return button_index; }
    void set_pressed(bool on) { pressed = on; }
    bool is_pressed() const override { return pressed; }
    void set_canceled(bool on) { canceled = on; }
    bool is_canceled() const { return canceled; }
    void set_double_click(bool on) { double_click = on; }
    bool is_double_click() const { return double_click; }
    void set_factor(float notches) { factor = notches; }
    float get_factor() const { return factor; } // how far the wheel was turned, in notches
};

} // namespace godot
