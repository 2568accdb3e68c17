#pragma once

#include <godot_cpp/classes/input_event.hpp>

namespace godot {

class InputEventWithModifiers : public InputEvent {
    GDCLASS(InputEventWithModifiers, InputEvent)

    bool shift = false, ctrl = false, alt = false, meta = false;

protected:
    static void _bind_methods();

public:
    void set_shift_pressed(bool pressed) { shift = pressed; }
    bool is_shift_pressed() const { return shift; }
    void set_ctrl_pressed(bool pressed) { ctrl = pressed; }
    bool is_ctrl_pressed() const { return ctrl; }
    void set_alt_pressed(bool pressed) { alt = pressed; }
    bool is_alt_pressed() const { return alt; }
    void set_meta_pressed(bool pressed) { meta = pressed; }
    bool is_meta_pressed() const { return meta; }
    // The modifier key for the system's shortcuts: Command on a Mac, otherwise Ctrl.
    bool is_command_or_control_pressed() const;
};

} // namespace godot
