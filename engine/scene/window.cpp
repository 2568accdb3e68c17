#include <godot_cpp/classes/window.hpp>

#include "engine/core/names.h"
#include "engine/scene/display.h"

namespace godot {

void Window::_bind_methods() {
    BIND_PROPERTY(Window, title);
    BIND_PROPERTY(Window, size);
    BIND_PROPERTY(Window, position);
    BIND_PROPERTY(Window, content_scale_size);
    BIND_BOOL_PROPERTY(Window, visible);
    ClassDB::bind_method(D_METHOD("popup_centered", "minsize"), &Window::popup_centered, DEFVAL(Vector2i()));
    ADD_SIGNAL(MethodInfo("visibility_changed"));
    ADD_SIGNAL(MethodInfo("close_requested"));
}

Window::Window() = default;
Window::~Window() = default;

void Window::_notification(int what) {
    if (what == NOTIFICATION_ENTER_TREE) update_embedding(true);
    if (what == NOTIFICATION_EXIT_TREE) update_embedding(false);
}

// ---- the system's window

void Window::set_title(const String &text) {
    if (title == text) return;
    title = text;
    if (is_root) engine::display().set_title(text);
}

void Window::set_size(const Vector2i &to) {
    if (is_root) engine::display().resize(to); // the system may report another size later
    _resized(to);
}

void Window::_resized(const Vector2i &pixels) {
    size = Vector2i(MAX(pixels.x, 1), MAX(pixels.y, 1));
    update_scale();
}

void Window::set_content_scale_size(const Vector2i &base) {
    if (content_scale_size == base) return;
    content_scale_size = base;
    update_scale();
}

void Window::update_scale() {
    double scale = 1;
    Vector2 units = size;
    if (content_scale_size.x > 0 && content_scale_size.y > 0) {
        scale = MIN(double(size.x) / content_scale_size.x, double(size.y) / content_scale_size.y);
        constexpr double rounding = 1e-6; // or floor() could cut a unit off the side that fits exactly
        units = Vector2(real_t(std::floor(size.x / scale + rounding)), real_t(std::floor(size.y / scale + rounding)));
    }
    if (units == visible_size && scale == content_scale) return;
    visible_size = units;
    content_scale = scale;
    emit_signal(ENGINE_NAME("size_changed")); // handlers may call this function again
}

Rect2 Window::get_visible_rect() const {
    return Rect2(Vector2(), visible_size == Vector2() ? Vector2(size) : visible_size);
}

// ---- windows inside another viewport

void Window::update_embedding(bool in_tree) {
    if (is_root) return;
    Viewport *above = in_tree && visible ? get_parent()->get_viewport() : nullptr;
    if (embedder == above) return;
    if (embedder) std::erase(embedder->embedded_windows, this);
    embedder = above;
    if (embedder) embedder->embedded_windows.push_back(this);
}

void Window::set_visible(bool on) {
    if (visible == on) return;
    visible = on;
    update_embedding(is_inside_tree());
    emit_signal(ENGINE_NAME("visibility_changed"));
}

void Window::popup_centered(const Vector2i &minimum) {
    if (!is_root && is_inside_tree()) {
        const Vector2 room = get_parent()->get_viewport()->get_visible_rect().size;
        Vector2 wanted = minimum;
        if (wanted == Vector2()) wanted = size;
        wanted = wanted.min(room);
        set_size(wanted);
        position = (room - wanted) / 2;
    }
    set_visible(true);
}

} // namespace godot
