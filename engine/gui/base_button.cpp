#include "engine/core/names.h"

#include <godot_cpp/classes/base_button.hpp>
#include <godot_cpp/classes/input_event_key.hpp>
#include <godot_cpp/classes/input_event_mouse_button.hpp>
#include <godot_cpp/classes/input_event_mouse_motion.hpp>

namespace godot {

BaseButton::BaseButton() { set_focus_mode(FOCUS_ALL); }

void BaseButton::_bind_methods() {
    BIND_BOOL_PROPERTY(BaseButton, disabled);
    ADD_SIGNAL(MethodInfo("pressed"));
}

void BaseButton::set_disabled(bool off) {
    if (disabled == off) return;
    disabled = off;
    held = false;
    queue_redraw();
}

BaseButton::DrawMode BaseButton::_get_draw_mode() const {
    if (disabled) return DRAW_DISABLED;
    if (held) return pointer_over ? DRAW_PRESSED : DRAW_NORMAL;
    return hovered ? DRAW_HOVER : DRAW_NORMAL;
}

void BaseButton::_notification(int what) {
    if (what == NOTIFICATION_FOCUS_EXIT) _cancel_press(); // the next focus owner will get the release of a held key
    if (what != NOTIFICATION_MOUSE_ENTER && what != NOTIFICATION_MOUSE_EXIT) return;
    hovered = what == NOTIFICATION_MOUSE_ENTER;
    queue_redraw();
}

void BaseButton::_cancel_press() {
    if (!held) return;
    held = false;
    queue_redraw();
}

// Ignores touches: the first finger also arrives as the left mouse button.
void BaseButton::_handle_input(const Ref<InputEvent> &event) {
    if (disabled) return;
    bool begins = false, ends = false;
    if (auto *button = cast_to<InputEventMouseButton>(event.ptr())) {
        if (button->get_button_index() != MOUSE_BUTTON_LEFT) return;
        begins = button->is_pressed();
        ends = !begins && held;
        if (begins) pointer_over = true; // from then on, only movements tell, as in Godot
    } else if (auto *motion = cast_to<InputEventMouseMotion>(event.ptr())) {
        bool over = _get_rect().has_point(motion->get_position());
        if (held && over != pointer_over) queue_redraw();
        pointer_over = over;
    } else if (auto *key = cast_to<InputEventKey>(event.ptr())) {
        Key code = key->get_keycode();
        if ((code != KEY_ENTER && code != KEY_KP_ENTER && code != KEY_SPACE) || key->is_echo()) return;
        begins = key->is_pressed();
        ends = !begins && held;
        pointer_over = true;
        accept_event();
    }
    if (!begins && !ends) return;
    held = begins;
    queue_redraw();
    if (!ends || !pointer_over) return;
    const uint64_t id = get_instance_id(); // a handler may free this button
    emit_signal(ENGINE_NAME("pressed"));
    if (ObjectDB::get_instance(id) && !is_inside_tree())
        ERR_PRINT(
            "A button was removed during its press. Godot goes on asking it where it is: hide it, and queue_free().");
}

} // namespace godot
