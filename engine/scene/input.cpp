#include <godot_cpp/classes/input.hpp>

#include "engine/core/monitors.h"
#include "engine/core/names.h"
#include "engine/core/service.h"
#include "engine/scene/display.h"
#include "engine/scene/input_state.h"

#include <godot_cpp/classes/input_event_key.hpp>
#include <godot_cpp/classes/input_event_mouse_button.hpp>
#include <godot_cpp/classes/input_event_mouse_motion.hpp>
#include <godot_cpp/classes/input_event_screen_drag.hpp>
#include <godot_cpp/classes/input_event_screen_touch.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>

#include <algorithm>

namespace engine {

InputState &input_state() {
    static InputState state;
    return state;
}

} // namespace engine

namespace godot {

using engine::input_state;

namespace {

constexpr float DEAD_ZONE = 0.5f; // how far the stick must be pushed, if the caller gives no dead zone

bool has(const std::vector<Key> &keys, Key key) { return std::find(keys.begin(), keys.end(), key) != keys.end(); }

void hold(std::vector<Key> &keys, Key key, bool pressed) {
    if (key == KEY_NONE) return;
    if (!pressed)
        std::erase(keys, key);
    else if (!has(keys, key))
        keys.push_back(key);
}

void remember(const InputEvent *event) {
    engine::InputState &state = input_state();
    if (const auto *key = Object::cast_to<InputEventKey>(event)) {
        hold(state.keys, key->get_keycode(), key->is_pressed());
        hold(state.physical_keys, key->get_physical_keycode(), key->is_pressed());
    } else if (const auto *button = Object::cast_to<InputEventMouseButton>(event)) {
        const int64_t bit = (1ll << button->get_button_index()) >> 1; // 0 for MOUSE_BUTTON_NONE
        state.mouse_buttons = button->is_pressed() ? state.mouse_buttons | bit : state.mouse_buttons & ~bit;
    }
}

// Turns the left mouse button into touches of finger 0, and into drags while it is held.
Ref<InputEvent> touch_of(const InputEvent *event) {
    engine::InputState &state = input_state();
    if (const auto *button = Object::cast_to<InputEventMouseButton>(event)) {
        if (button->get_button_index() != MOUSE_BUTTON_LEFT || button->is_pressed() == state.touch_by_mouse) return {};
        state.touch_by_mouse = button->is_pressed();
        Ref<InputEventScreenTouch> touch(memnew(InputEventScreenTouch));
        touch->set_position(button->get_position());
        touch->set_pressed(button->is_pressed());
        touch->set_canceled(button->is_canceled());
        touch->set_double_tap(button->is_double_click());
        return touch;
    }
    const auto *motion = Object::cast_to<InputEventMouseMotion>(event);
    if (!motion || !state.touch_by_mouse) return {};
    Ref<InputEventScreenDrag> drag(memnew(InputEventScreenDrag));
    drag->set_position(motion->get_position());
    drag->set_relative(motion->get_relative());
    return drag;
}

// Turns the first finger into a left mouse button and motion.
Ref<InputEvent> mouse_of(const InputEvent *event) {
    engine::InputState &state = input_state();
    if (const auto *touch = Object::cast_to<InputEventScreenTouch>(event)) {
        if (touch->is_pressed() ? state.mouse_finger >= 0 : state.mouse_finger != touch->get_index()) return {};
        state.mouse_finger = touch->is_pressed() ? touch->get_index() : -1;
        Ref<InputEventMouseButton> button(memnew(InputEventMouseButton));
        button->set_button_index(MOUSE_BUTTON_LEFT);
        button->set_position(touch->get_position());
        button->set_pressed(touch->is_pressed());
        button->set_canceled(touch->is_canceled());
        button->set_double_click(touch->is_double_tap());
        button->set_button_mask(touch->is_pressed() ? MOUSE_BUTTON_MASK_LEFT : 0);
        return button;
    }
    const auto *drag = Object::cast_to<InputEventScreenDrag>(event);
    if (!drag || drag->get_index() != state.mouse_finger) return {};
    Ref<InputEventMouseMotion> motion(memnew(InputEventMouseMotion));
    motion->set_position(drag->get_position());
    motion->set_relative(drag->get_relative());
    motion->set_button_mask(MOUSE_BUTTON_MASK_LEFT);
    return motion;
}

void deliver(const Ref<InputEvent> &event) {
    auto *tree = Object::cast_to<SceneTree>(engine::monitors().main_loop);
    if (tree && tree->get_root()) tree->get_root()->push_input(event);
}

} // namespace

void Input::_bind_methods() {
    ClassDB::bind_method(D_METHOD("is_physical_key_pressed", "keycode"), &Input::is_physical_key_pressed);
    ClassDB::bind_method(D_METHOD("parse_input_event", "event"), &Input::parse_input_event);
}

Input *Input::get_singleton() { return engine::Service<Input>::get(); }

void Input::parse_input_event(const Ref<InputEvent> &event) {
    if (event.is_null()) return;
    remember(event.ptr());
    const engine::InputState &state = input_state();
    if (event->get_device() != InputEvent::DEVICE_ID_EMULATION) { // an emulated event isn't emulated again
        Ref<InputEvent> twin;
        if (state.emulate_touch_from_mouse) twin = touch_of(event.ptr());
        if (twin.is_null() && state.emulate_mouse_from_touch) twin = mouse_of(event.ptr());
        if (twin.is_valid()) {
            twin->set_device(InputEvent::DEVICE_ID_EMULATION);
            remember(twin.ptr());
            deliver(twin);
        }
    }
    deliver(event);
}

void Input::release_pressed_events() {
    engine::InputState &state = input_state();
    state.keys.clear();
    state.physical_keys.clear();
    std::fill(std::begin(state.pad), std::end(state.pad), 0.0f);
}

bool Input::is_physical_key_pressed(Key key) const { return has(input_state().physical_keys, key); }
bool Input::is_mouse_button_pressed(MouseButton button) const {
    return button > 0 && input_state().mouse_buttons >> (button - 1) & 1;
}

float Input::get_action_strength(const StringName &action) const {
    const struct {
        const StringName &name;
        Key key;
    } actions[] = {{ENGINE_NAME("ui_left"), KEY_LEFT},
                   {ENGINE_NAME("ui_right"), KEY_RIGHT},
                   {ENGINE_NAME("ui_up"), KEY_UP},
                   {ENGINE_NAME("ui_down"), KEY_DOWN}};
    for (int i = 0; i < 4; i++)
        if (actions[i].name == action) return has(input_state().keys, actions[i].key) ? 1 : input_state().pad[i];
    return 0;
}

Vector2 Input::get_vector(const StringName &negative_x, const StringName &positive_x, const StringName &negative_y,
                          const StringName &positive_y, float deadzone) const {
    const Vector2 stick(get_action_strength(positive_x) - get_action_strength(negative_x),
                        get_action_strength(positive_y) - get_action_strength(negative_y));
    const float dead = deadzone < 0 ? DEAD_ZONE : deadzone, length = stick.length();
    if (length <= dead) return Vector2();
    if (length > 1) return stick / length;
    return stick * ((length - dead) / (1 - dead) / length);
}

void Input::vibrate_handheld(int duration_ms, float amplitude) { engine::display().vibrate(duration_ms, amplitude); }

} // namespace godot
