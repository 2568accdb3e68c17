#pragma once

#include <godot_cpp/classes/display_server.hpp>
#include <godot_cpp/classes/global_constants.hpp>
#include <godot_cpp/variant/rect2i.hpp>

namespace engine {

// The system behind DisplayServer. This base class serves runs without a window: it only remembers what was set.
class Display {
protected:
    using Server = godot::DisplayServer;
    using Vector2i = godot::Vector2i;
    using Rect2i = godot::Rect2i;
    using String = godot::String;

    Server::WindowMode mode = Server::WINDOW_MODE_WINDOWED;
    Server::VSyncMode vsync = Server::VSYNC_ENABLED;
    String clipboard;

public:
    virtual ~Display() = default;

    virtual String name() const { return "headless"; }
    virtual bool has_feature(Server::Feature feature) const {
        return is_phone && feature == Server::FEATURE_VIRTUAL_KEYBOARD;
    }

    virtual void resize(const Vector2i & /* pixels */) {}
    virtual void set_title(const String & /* title */) {}
    virtual void set_mode(Server::WindowMode to) { mode = to; }
    virtual Server::WindowMode get_mode() const { return mode; }
    virtual void set_vsync(Server::VSyncMode to) { vsync = to; }
    Server::VSyncMode get_vsync() const { return vsync; }
    virtual bool is_focused() const { return true; }

    virtual int current_screen() const { return 0; }
    virtual Rect2i screen_rect(int /* screen */) const { return Rect2i(0, 0, 1920, 1080); }
    virtual Rect2i usable_rect(int screen) const { return screen_rect(screen); }
    virtual float refresh_rate(int /* screen */) const { return -1; } // Hz
    virtual float scale(int /* screen */) const { return 1; }

    virtual void set_text_input(bool /* on */) {}
    virtual void set_text_place(const Vector2i & /* pixels */) {}
    virtual void set_clipboard(const String &text) { clipboard = text; }
    virtual String get_clipboard() const { return clipboard; }
    virtual void set_pointer_shape(Server::CursorShape /* shape */) {}
    virtual void vibrate(int /* ms */, float /* amplitude */) {}

    bool is_phone = false;
    int notch = 0; // height of a phone's notch in pixels; if above 0, the window fills the phone's screen

    String unfinished_text; // typed into the input method, not yet confirmed
};

Display &display();
void set_display(Display *shown); // null: no window; the caller keeps ownership

} // namespace engine
