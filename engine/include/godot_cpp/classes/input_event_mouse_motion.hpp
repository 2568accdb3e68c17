#pragma once

#include <godot_cpp/classes/input_event_mouse.hpp>

namespace godot {

class InputEventMouseMotion : public InputEventMouse {
    GDCLASS(InputEventMouseMotion, InputEventMouse)

    Vector2 relative;

protected:
    static void _bind_methods();
    Ref<InputEvent> _transformed(const Transform2D &transform) const override;

public:
    void set_relative(const Vector2 &way) { relative = way; }
    Vector2 get_relative() const { return relative; } // how far the mouse has moved since the last motion event
};

} // namespace godot
