#pragma once

#include <godot_cpp/core/class_db.hpp>

namespace godot {

class DisplayServer : public Object {
    GDCLASS(DisplayServer, Object)

protected:
    static void _bind_methods();

public:
    enum { MAIN_WINDOW_ID = 0 };
    enum { SCREEN_OF_MAIN_WINDOW = -1 };
    enum WindowMode {
        WINDOW_MODE_WINDOWED,
        WINDOW_MODE_MINIMIZED,
        WINDOW_MODE_MAXIMIZED,
        WINDOW_MODE_FULLSCREEN,
        WINDOW_MODE_EXCLUSIVE_FULLSCREEN,
    };
    enum VSyncMode { VSYNC_DISABLED, VSYNC_ENABLED };
    enum Feature {
        FEATURE_TOUCHSCREEN = 2,
        FEATURE_MOUSE,
        FEATURE_MOUSE_WARP,
        FEATURE_CLIPBOARD,
        FEATURE_VIRTUAL_KEYBOARD,
        FEATURE_CURSOR_SHAPE,
    };
    enum VirtualKeyboardType { KEYBOARD_TYPE_DEFAULT, KEYBOARD_TYPE_MULTILINE, KEYBOARD_TYPE_NUMBER };
    enum CursorShape { CURSOR_ARROW, CURSOR_IBEAM, CURSOR_POINTING_HAND, CURSOR_MAX };

    static DisplayServer *get_singleton();

    String get_name() const; // "headless" without a window
    bool has_feature(Feature feature) const;

    void window_set_title(const String &title, int window = MAIN_WINDOW_ID);
    void window_set_mode(WindowMode mode, int window = MAIN_WINDOW_ID);
    WindowMode window_get_mode(int window = MAIN_WINDOW_ID) const;
    void window_set_vsync_mode(VSyncMode mode, int window = MAIN_WINDOW_ID);
    VSyncMode window_get_vsync_mode(int window = MAIN_WINDOW_ID) const;
    Vector2i window_get_size(int window = MAIN_WINDOW_ID) const;
    int window_get_current_screen(int window = MAIN_WINDOW_ID) const;
    bool window_is_focused(int window = MAIN_WINDOW_ID) const;

    Vector2i screen_get_size(int screen = SCREEN_OF_MAIN_WINDOW) const;
    float screen_get_refresh_rate(int screen = SCREEN_OF_MAIN_WINDOW) const; // -1: unknown
    float screen_get_scale(int screen = SCREEN_OF_MAIN_WINDOW) const;        // 1 when unknown
    Rect2i get_display_safe_area() const;                                    // screen area without notches, in pixels

    void virtual_keyboard_show(const String &existing_text, const Rect2 &position = Rect2(),
                               VirtualKeyboardType type = KEYBOARD_TYPE_DEFAULT, int max_length = -1,
                               int cursor_start = -1, int cursor_end = -1);
    void virtual_keyboard_hide();
    int virtual_keyboard_get_height() const; // window pixels, 0 when closed

    // Text fields use these for input methods. The position is the caret's, in window pixels.
    void window_set_ime_active(bool active, int window = MAIN_WINDOW_ID);
    void window_set_ime_position(const Vector2i &position, int window = MAIN_WINDOW_ID);
    String ime_get_text() const; // the text that is still being composed in the input method
    void clipboard_set(const String &text);
    String clipboard_get() const;
    void cursor_set_shape(CursorShape shape);
};

} // namespace godot
