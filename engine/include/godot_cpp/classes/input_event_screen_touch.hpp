#pragma once

#include <godot_cpp/classes/input_event.hpp>

namespace godot {

class InputEventScreenTouch : public InputEvent {
    GDCLASS(InputEventScreenTouch, InputEvent)

    int index = 0;
    Vector2 position;
    bool pressed = false;
    bool canceled = false;
    bool double_tap = false;

protected:
    static void _bind_methods();
    Ref<InputEvent> _transformed(const Transform2D &transform) const override;

public:
    void set_index(int finger) { index = finger; }
    int get_index() const { return index; } // the finger's number: the lowest free one, from 0
    void set_position(const Vector2 &at) { position = at; }
    Vector2 get_position() const { return position; }
    void set_pressed(bool on) { pressed = on; }
    bool is_pressed() const override { return pressed; }
    void set_canceled(bool on) { canceled = on; }
    bool is_canceled() const { return canceled; }
    void set_double_tap(bool on) { double_tap = on; }
    bool is_double_tap() const { return double_tap; }
};

} // namespace godot
