#pragma once

#include <godot_cpp/classes/control.hpp>

namespace godot {

class BaseButton : public Control {
    GDCLASS(BaseButton, Control)

    bool disabled = false;
    bool hovered = false;
    bool held = false;         // pressed on this button and not released yet
    bool pointer_over = false; // only kept up to date while held

protected:
    enum DrawMode { DRAW_NORMAL, DRAW_PRESSED, DRAW_HOVER, DRAW_DISABLED };

    static void _bind_methods();
    void _notification(int what);
    void _handle_input(const Ref<InputEvent> &event) override;
    void _cancel_press() override;
    DrawMode _get_draw_mode() const;

public:
    BaseButton();
    void set_disabled(bool off);
    bool is_disabled() const { return disabled; }
    bool is_hovered() const { return hovered; }
    bool is_pressed() const { return held && pointer_over; }
};

} // namespace godot
