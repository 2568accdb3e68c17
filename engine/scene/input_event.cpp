#include <godot_cpp/classes/input_event_key.hpp>
#include <godot_cpp/classes/input_event_mouse_button.hpp>
#include <godot_cpp/classes/input_event_mouse_motion.hpp>
#include <godot_cpp/classes/input_event_screen_drag.hpp>
#include <godot_cpp/classes/input_event_screen_touch.hpp>

namespace godot {

void InputEvent::_bind_methods() {
    BIND_PROPERTY(InputEvent, device);
    ClassDB::bind_method(D_METHOD("is_pressed"), &InputEvent::is_pressed);
    ClassDB::bind_method(D_METHOD("is_echo"), &InputEvent::is_echo);
}

Ref<InputEvent> InputEvent::xformed_by(const Transform2D &transform, const Vector2 &local_offset) const {
    Transform2D whole = transform;
    whole.columns[2] = transform.xform(local_offset);
    Ref<InputEvent> copy = _transformed(whole);
    return copy.is_valid() ? copy : Ref<InputEvent>(const_cast<InputEvent *>(this));
}

void InputEventWithModifiers::_bind_methods() {
    BIND_BOOL_PROPERTY(InputEventWithModifiers, shift_pressed);
    BIND_BOOL_PROPERTY(InputEventWithModifiers, ctrl_pressed);
    BIND_BOOL_PROPERTY(InputEventWithModifiers, alt_pressed);
    BIND_BOOL_PROPERTY(InputEventWithModifiers, meta_pressed);
}

bool InputEventWithModifiers::is_command_or_control_pressed() const {
#ifdef __APPLE__
    return meta;
#else
    return ctrl;
#endif
}

void InputEventKey::_bind_methods() {
    BIND_PROPERTY(InputEventKey, keycode);
    BIND_PROPERTY(InputEventKey, physical_keycode);
    BIND_PROPERTY(InputEventKey, unicode);
    BIND_BOOL_PROPERTY(InputEventKey, pressed);
    BIND_BOOL_PROPERTY(InputEventKey, echo);
}

void InputEventMouse::_bind_methods() {
    BIND_PROPERTY(InputEventMouse, position);
    BIND_PROPERTY(InputEventMouse, global_position);
    BIND_PROPERTY(InputEventMouse, button_mask);
}

void InputEventMouseButton::_bind_methods() {
    BIND_PROPERTY(InputEventMouseButton, button_index);
    BIND_PROPERTY(InputEventMouseButton, factor);
    BIND_BOOL_PROPERTY(InputEventMouseButton, pressed);
    BIND_BOOL_PROPERTY(InputEventMouseButton, canceled);
    BIND_BOOL_PROPERTY(InputEventMouseButton, double_click);
}

void InputEventMouseMotion::_bind_methods() { BIND_PROPERTY(InputEventMouseMotion, relative); }

void InputEventScreenTouch::_bind_methods() {
    BIND_PROPERTY(InputEventScreenTouch, index);
    BIND_PROPERTY(InputEventScreenTouch, position);
    BIND_BOOL_PROPERTY(InputEventScreenTouch, pressed);
    BIND_BOOL_PROPERTY(InputEventScreenTouch, canceled);
    BIND_BOOL_PROPERTY(InputEventScreenTouch, double_tap);
}

void InputEventScreenDrag::_bind_methods() {
    BIND_PROPERTY(InputEventScreenDrag, index);
    BIND_PROPERTY(InputEventScreenDrag, position);
    BIND_PROPERTY(InputEventScreenDrag, relative);
}

namespace {

void copy_mouse(InputEventMouse &to, const InputEventMouse &from, const Transform2D &transform) {
    to.set_device(from.get_device());
    to.set_shift_pressed(from.is_shift_pressed());
    to.set_ctrl_pressed(from.is_ctrl_pressed());
    to.set_alt_pressed(from.is_alt_pressed());
    to.set_meta_pressed(from.is_meta_pressed());
    to.set_position(transform.xform(from.get_position()));
    to.set_global_position(from.get_global_position());
    to.set_button_mask(from.get_button_mask());
}

} // namespace

Ref<InputEvent> InputEventMouseButton::_transformed(const Transform2D &transform) const {
    Ref<InputEventMouseButton> copy(memnew(InputEventMouseButton));
    copy_mouse(*copy.ptr(), *this, transform);
    copy->button_index = button_index;
    copy->factor = factor;
    copy->pressed = pressed;
    copy->canceled = canceled;
    copy->double_click = double_click;
    return copy;
}

Ref<InputEvent> InputEventMouseMotion::_transformed(const Transform2D &transform) const {
    Ref<InputEventMouseMotion> copy(memnew(InputEventMouseMotion));
    copy_mouse(*copy.ptr(), *this, transform);
    copy->relative = transform.basis_xform(relative);
    return copy;
}

Ref<InputEvent> InputEventScreenTouch::_transformed(const Transform2D &transform) const {
    Ref<InputEventScreenTouch> copy(memnew(InputEventScreenTouch));
    copy->set_device(get_device());
    copy->index = index;
    copy->position = transform.xform(position);
    copy->pressed = pressed;
    copy->canceled = canceled;
    copy->double_tap = double_tap;
    return copy;
}

Ref<InputEvent> InputEventScreenDrag::_transformed(const Transform2D &transform) const {
    Ref<InputEventScreenDrag> copy(memnew(InputEventScreenDrag));
    copy->set_device(get_device());
    copy->index = index;
    copy->position = transform.xform(position);
    copy->relative = transform.basis_xform(relative);
    return copy;
}

} // namespace godot
