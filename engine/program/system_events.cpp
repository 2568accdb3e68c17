#include "engine/program/system_events.h"

#include "engine/program/keys.h"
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

using namespace godot;

namespace {

constexpr SDL_FingerID NO_FINGER = -1;

void send(const Ref<InputEvent> &event) { Input::get_singleton()->parse_input_event(event); }

// For a key, pass the modifiers that SDL stored in its event: the current ones may already be those of a later event.
void add_modifiers(InputEventWithModifiers &event, int held = SDL_GetModState()) {
    event.set_shift_pressed(held & KMOD_SHIFT);
    event.set_ctrl_pressed(held & KMOD_CTRL);
    event.set_alt_pressed(held & KMOD_ALT);
    event.set_meta_pressed(held & KMOD_GUI);
}

// Whether SDL is about to report that the window lost the focus. Before that, it reports all keys as released, though
// the player hasn't released them.
bool is_losing_focus() {
    SDL_Event waiting[32];
    const int count = SDL_PeepEvents(waiting, int(std::size(waiting)), SDL_PEEKEVENT, SDL_WINDOWEVENT, SDL_WINDOWEVENT);
    return std::any_of(waiting, waiting + std::max(count, 0),
                       [](const SDL_Event &event) { return event.window.event == SDL_WINDOWEVENT_FOCUS_LOST; });
}

MouseButton button_of(int sdl_button) {
    switch (sdl_button) {
    case SDL_BUTTON_LEFT: return MOUSE_BUTTON_LEFT;
    case SDL_BUTTON_RIGHT: return MOUSE_BUTTON_RIGHT;
    case SDL_BUTTON_MIDDLE: return MOUSE_BUTTON_MIDDLE;
    case SDL_BUTTON_X1: return MOUSE_BUTTON_XBUTTON1;
    case SDL_BUTTON_X2: return MOUSE_BUTTON_XBUTTON2;
    default: return MOUSE_BUTTON_NONE;
    }
}

} // namespace

SystemEvents::~SystemEvents() {
    for (SDL_GameController *pad : pads) SDL_GameControllerClose(pad);
}

void SystemEvents::notify(int what) const { tree->get_root()->propagate_notification(what); }

Vector2 SystemEvents::window_pixels() const { return Vector2(tree->get_root()->get_size()); }

Vector2 SystemEvents::pixels(float x, float y) const {
    int width = 0, height = 0;
    if (window) SDL_GetWindowSize(window, &width, &height);
    if (width <= 0 || height <= 0) return Vector2(x, y);
    return Vector2(x / float(width), y / float(height)) * window_pixels();
}

void SystemEvents::deliver() {
    SDL_Event event;
    while (SDL_PollEvent(&event)) handle(event);
    if (!pads.empty()) read_pads();
}

void SystemEvents::handle(const SDL_Event &event) {
    switch (event.type) {
    case SDL_QUIT: tree->_request_close(); break;
    case SDL_APP_LOWMEMORY: notify(Node::NOTIFICATION_OS_MEMORY_WARNING); break;
    case SDL_APP_WILLENTERBACKGROUND: notify(Node::NOTIFICATION_APPLICATION_PAUSED); break;
    case SDL_APP_DIDENTERFOREGROUND: notify(Node::NOTIFICATION_APPLICATION_RESUMED); break;
    case SDL_WINDOWEVENT: handle_window(event.window); break;
    case SDL_KEYUP:
        if (is_losing_focus()) break;
        [[fallthrough]];
    case SDL_KEYDOWN: handle_key(event.key); break;
    case SDL_TEXTINPUT: handle_text(event.text.text); break;
    case SDL_TEXTEDITING:
        display().unfinished_text = String::utf8(event.edit.text);
        notify(Node::NOTIFICATION_OS_IME_UPDATE);
        break;
    case SDL_MOUSEMOTION: {
        Ref<InputEventMouseMotion> motion(memnew(InputEventMouseMotion));
        motion->set_position(pixels(float(event.motion.x), float(event.motion.y)));
        motion->set_global_position(motion->get_position());
        motion->set_relative(pixels(float(event.motion.xrel), float(event.motion.yrel)));
        motion->set_button_mask(held_buttons);
        add_modifiers(*motion.ptr());
        send(motion);
        break;
    }
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP: handle_button(event.button); break;
    case SDL_MOUSEWHEEL: handle_wheel(event.wheel); break;
    case SDL_FINGERDOWN:
    case SDL_FINGERUP:
    case SDL_FINGERMOTION: handle_finger(event.tfinger); break;
    case SDL_CONTROLLERDEVICEADDED:
        if (SDL_GameController *pad = SDL_GameControllerOpen(event.cdevice.which)) pads.push_back(pad);
        break;
    case SDL_CONTROLLERDEVICEREMOVED:
        std::erase_if(pads, [](SDL_GameController *pad) {
            if (SDL_GameControllerGetAttached(pad)) return false;
            SDL_GameControllerClose(pad);
            return true;
        });
        read_pads(); // releases the stick of the lost pad
        break;
    default: break;
    }
}

void SystemEvents::handle_window(const SDL_WindowEvent &event) {
    switch (event.event) {
    case SDL_WINDOWEVENT_SIZE_CHANGED: {
        int width = event.data1, height = event.data2;
        if (window) SDL_GL_GetDrawableSize(window, &width, &height);
        tree->get_root()->_resized(Vector2i(width, height));
        break;
    }
    case SDL_WINDOWEVENT_FOCUS_GAINED:
        notify(Node::NOTIFICATION_WM_WINDOW_FOCUS_IN);
        notify(Node::NOTIFICATION_APPLICATION_FOCUS_IN);
        break;
    case SDL_WINDOWEVENT_FOCUS_LOST:
        Input::get_singleton()->release_pressed_events();
        notify(Node::NOTIFICATION_WM_WINDOW_FOCUS_OUT);
        notify(Node::NOTIFICATION_APPLICATION_FOCUS_OUT);
        break;
    default: break;
    }
}

void SystemEvents::handle_key(const SDL_KeyboardEvent &event) {
    if (event.keysym.sym == SDLK_AC_BACK) {
        if (event.type == SDL_KEYDOWN && !event.repeat) tree->_request_go_back();
        return;
    }
    Ref<InputEventKey> key(memnew(InputEventKey));
    key->set_keycode(key_by_layout(event.keysym.sym, event.keysym.scancode));
    key->set_physical_keycode(key_by_place(event.keysym.scancode));
    key->set_pressed(event.type == SDL_KEYDOWN);
    key->set_echo(event.repeat);
    add_modifiers(*key.ptr(), event.keysym.mod);
    // SDL reports the text that a key types as a separate event, right after the key's own. The game gets both as one.
    SDL_Event next;
    String text;
    if (key->is_pressed() && SDL_PeepEvents(&next, 1, SDL_PEEKEVENT, SDL_FIRSTEVENT, SDL_LASTEVENT) == 1 &&
        next.type == SDL_TEXTINPUT) {
        SDL_PeepEvents(&next, 1, SDL_GETEVENT, SDL_FIRSTEVENT, SDL_LASTEVENT);
        text = String::utf8(next.text.text);
        if (!text.is_empty()) key->set_unicode(text[0]);
    }
    send(key);
    if (text.length() > 1) handle_text(text.substr(1).utf8().get_data());
}

// For text from an input method, and for keys that give more than one character.
void SystemEvents::handle_text(const char *utf8) {
    const String text = String::utf8(utf8);
    display().unfinished_text = String();
    for (int64_t i = 0; i < text.length(); i++) {
        Ref<InputEventKey> key(memnew(InputEventKey));
        key->set_unicode(text[i]);
        key->set_pressed(true);
        send(key);
    }
}

void SystemEvents::handle_button(const SDL_MouseButtonEvent &event) {
    const MouseButton index = button_of(event.button);
    if (index == MOUSE_BUTTON_NONE) return;
    const int64_t bit = 1ll << (index - 1);
    const bool pressed = event.type == SDL_MOUSEBUTTONDOWN;
    held_buttons = pressed ? held_buttons | bit : held_buttons & ~bit;
    Ref<InputEventMouseButton> button(memnew(InputEventMouseButton));
    button->set_button_index(index);
    button->set_pressed(pressed);
    button->set_double_click(pressed && event.clicks == 2);
    button->set_position(pixels(float(event.x), float(event.y)));
    button->set_global_position(button->get_position());
    button->set_button_mask(held_buttons);
    add_modifiers(*button.ptr());
    send(button);
}

void SystemEvents::handle_wheel(const SDL_MouseWheelEvent &event) {
    const struct {
        int notches;
        MouseButton index;
    } ways[] = {{event.y, MOUSE_BUTTON_WHEEL_UP},
                {-event.y, MOUSE_BUTTON_WHEEL_DOWN},
                {event.x, MOUSE_BUTTON_WHEEL_RIGHT},
                {-event.x, MOUSE_BUTTON_WHEEL_LEFT}};
    for (const auto &way : ways)
        for (int i = 0; i < way.notches; i++)
            for (bool pressed : {true, false}) {
                Ref<InputEventMouseButton> button(memnew(InputEventMouseButton));
                button->set_button_index(way.index);
                button->set_pressed(pressed);
                button->set_position(pixels(float(event.mouseX), float(event.mouseY)));
                button->set_global_position(button->get_position());
                button->set_button_mask(held_buttons);
                add_modifiers(*button.ptr());
                send(button);
            }
}

void SystemEvents::handle_finger(const SDL_TouchFingerEvent &event) {
    auto finger = std::find(fingers.begin(), fingers.end(), event.fingerId);
    const Vector2 position = Vector2(event.x, event.y) * window_pixels();
    if (event.type == SDL_FINGERDOWN && finger == fingers.end()) {
        finger = std::find(fingers.begin(), fingers.end(), NO_FINGER);
        if (finger == fingers.end()) finger = fingers.insert(finger, NO_FINGER);
        *finger = event.fingerId;
    }
    if (finger == fingers.end()) return;
    const int index = int(finger - fingers.begin());
    if (event.type == SDL_FINGERMOTION) {
        Ref<InputEventScreenDrag> drag(memnew(InputEventScreenDrag));
        drag->set_index(index);
        drag->set_position(position);
        drag->set_relative(Vector2(event.dx, event.dy) * window_pixels());
        send(drag);
        return;
    }
    if (event.type == SDL_FINGERUP) *finger = NO_FINGER;
    Ref<InputEventScreenTouch> touch(memnew(InputEventScreenTouch));
    touch->set_index(index);
    touch->set_position(position);
    touch->set_pressed(event.type == SDL_FINGERDOWN);
    send(touch);
}

// Reads the directional pads and left sticks of all gamepads. For each direction, the strongest one counts.
void SystemEvents::read_pads() const {
    float ways[4] = {}; // left, right, up, down
    for (SDL_GameController *pad : pads) {
        const float x = float(SDL_GameControllerGetAxis(pad, SDL_CONTROLLER_AXIS_LEFTX)) / 32767,
                    y = float(SDL_GameControllerGetAxis(pad, SDL_CONTROLLER_AXIS_LEFTY)) / 32767;
        const float stick[4] = {-x, x, -y, y};
        const SDL_GameControllerButton cross[4] = {SDL_CONTROLLER_BUTTON_DPAD_LEFT, SDL_CONTROLLER_BUTTON_DPAD_RIGHT,
                                                   SDL_CONTROLLER_BUTTON_DPAD_UP, SDL_CONTROLLER_BUTTON_DPAD_DOWN};
        for (int i = 0; i < 4; i++)
            ways[i] =
                std::max({ways[i], std::min(stick[i], 1.0f), SDL_GameControllerGetButton(pad, cross[i]) ? 1.0f : 0.0f});
    }
    std::copy(ways, ways + 4, input_state().pad);
}

} // namespace engine
