#pragma once

#include <godot_cpp/classes/input_event.hpp>

namespace godot {

class InputEventScreenDrag : public InputEvent {
    GDCLASS(InputEventScreenDrag, InputEvent)

    int index = 0;
    Vector2 position;
    Vector2 relative;

protected:
    static void _bind_methods();
    Ref<InputEvent> _transformed(const Transform2D &transform) const override;

public:
    void set_index(int finger) { index = finger; }
    int get_index() const { return index; }
    void set_position(const Vector2 &at) { position = at; }
    Vector2 get_position() const { return position; }
    void set_relative(const Vector2 &way) { relative = way; }
    Vector2 get_relative() const { return relative; } // how far the finger has moved since its last event
};

} // namespace godot
