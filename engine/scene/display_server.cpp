#include "engine/core/monitors.h"
#include "engine/core/service.h"
#include "engine/scene/display.h"

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>

namespace engine {

namespace {
Display no_display;
Display *shown_display = nullptr;
} // namespace

Display &display() { return shown_display ? *shown_display : no_display; }
void set_display(Display *shown) { shown_display = shown; }

} // namespace engine

namespace godot {

using engine::display;

namespace {
int screen_of(int screen) { return screen < 0 ? display().current_screen() : screen; }
const Window *root_window() {
    const auto *tree = Object::cast_to<SceneTree>(engine::monitors().main_loop);
    return tree ? tree->get_root() : nullptr;
}
} // namespace

void DisplayServer::_bind_methods() {
    ClassDB::bind_method(D_METHOD("get_name"), &DisplayServer::get_name);
    ClassDB::bind_method(D_METHOD("window_set_mode", "mode", "window_id"), &DisplayServer::window_set_mode, DEFVAL(0));
    ClassDB::bind_method(D_METHOD("window_get_mode", "window_id"), &DisplayServer::window_get_mode, DEFVAL(0));
}

DisplayServer *DisplayServer::get_singleton() { return engine::Service<DisplayServer>::get(); }

String DisplayServer::get_name() const { return display().name(); }
bool DisplayServer::has_feature(Feature feature) const { return display().has_feature(feature); }

void DisplayServer::window_set_title(const String &title, int /* window */) { display().set_title(title); }
void DisplayServer::window_set_mode(WindowMode mode, int /* window */) { display().set_mode(mode); }
DisplayServer::WindowMode DisplayServer::window_get_mode(int /* window */) const { return display().get_mode(); }
void DisplayServer::window_set_vsync_mode(VSyncMode mode, int /* window */) { display().set_vsync(mode); }
DisplayServer::VSyncMode DisplayServer::window_get_vsync_mode(int /* window */) const { return display().get_vsync(); }
Vector2i DisplayServer::window_get_size(int /* window */) const {
    return root_window() ? root_window()->get_size() : Vector2i();
}
int DisplayServer::window_get_current_screen(int /* window */) const { return display().current_screen(); }
bool DisplayServer::window_is_focused(int /* window */) const { // a dialog takes the focus from the main window
    return display().is_focused() && (!root_window() || root_window()->_get_embedded_windows().empty());
}

Vector2i DisplayServer::screen_get_size(int screen) const {
    return display().notch ? window_get_size() : display().screen_rect(screen_of(screen)).size;
}
float DisplayServer::screen_get_refresh_rate(int screen) const { return display().refresh_rate(screen_of(screen)); }
float DisplayServer::screen_get_scale(int screen) const { return display().scale(screen_of(screen)); }
Rect2i DisplayServer::get_display_safe_area() const {
    if (!display().notch) return display().usable_rect(display().current_screen());
    const Vector2i size = window_get_size();
    const int top = size.y > size.x ? display().notch : 0; // held sideways, the phone has its notch at the side
    return Rect2i(0, top, size.x, size.y - top);
}

// We have no virtual keyboard of our own; the system's appears with the text input.
void DisplayServer::virtual_keyboard_show(const String & /* existing_text */, const Rect2 & /* position */,
                                          VirtualKeyboardType /* type */, int /* max_length */, int /* cursor_start */,
                                          int /* cursor_end */) {
    display().set_text_input(true);
}
void DisplayServer::virtual_keyboard_hide() { display().set_text_input(false); }
int DisplayServer::virtual_keyboard_get_height() const { return 0; }

void DisplayServer::window_set_ime_active(bool active, int /* window */) { display().set_text_input(active); }
void DisplayServer::window_set_ime_position(const Vector2i &position, int /* window */) {
    display().set_text_place(position);
}
String DisplayServer::ime_get_text() const { return display().unfinished_text; }
void DisplayServer::clipboard_set(const String &text) { display().set_clipboard(text); }
String DisplayServer::clipboard_get() const { return display().get_clipboard(); }
void DisplayServer::cursor_set_shape(CursorShape shape) { display().set_pointer_shape(shape); }

} // namespace godot
