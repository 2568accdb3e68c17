#pragma once

#include <godot_cpp/classes/global_constants.hpp>
#include <godot_cpp/classes/input_event_with_modifiers.hpp>

namespace godot {

// One event for each press, repeat and release. Text from an input method comes as presses with a `unicode` and no key.
class InputEventKey : public InputEventWithModifiers {
    GDCLASS(InputEventKey, InputEventWithModifiers)

    Key keycode = KEY_NONE;
    Key physical_keycode = KEY_NONE;
    int64_t unicode = 0;
    bool pressed = false;
    bool echo = false;

protected:
    static void _bind_methods();

public:
    void set_keycode(Key key) { keycode = key; }
    Key get_keycode() const { return keycode; } // depends on the keyboard layout
    void set_physical_keycode(Key key) { physical_keycode = key; }
    // The key's position on the keyboard, whatever the layout.
    Key get_physical_keycode() const { return physical_keycode; }
    void set_unicode(int64_t code) { unicode = code; }
    int64_t get_unicode() const { return unicode; } // the character typed, 0 for none
    void set_pressed(bool on) { pressed = on; }
    bool is_pressed() const override { return pressed; }
    void set_echo(bool on) { echo = on; }
    bool is_echo() const override { return echo; } // an automatic repeat while the key is held
};

} // namespace godot
