#pragma once

#include <godot_cpp/classes/viewport.hpp>

namespace godot {

// The root is the system's window. Any other window is drawn inside the viewport above it, over everything else there,
// and takes the input while it is shown; its sizes are in that viewport's units.
class Window : public Viewport {
    GDCLASS(Window, Viewport)
    friend class SceneTree;

    String title;
    Vector2i size = Vector2i(100, 100); // for the root, in pixels
    Vector2i position;                  // in the viewport that contains the window
    Vector2i content_scale_size;        // smallest size that the interface is laid out for, in units
    Vector2 visible_size;               // the root's visible rectangle, in units
    double content_scale = 1;           // pixels per unit
    bool visible = true;
    bool is_root = false;

    Viewport *embedder = nullptr; // the viewport inside which this window is drawn

    void update_scale();
    void update_embedding(bool in_tree);

protected:
    static void _bind_methods();
    void _notification(int what);

public:
    Window();
    ~Window() override;

    void set_title(const String &text);
    String get_title() const { return title; }
    void set_size(const Vector2i &to);
    Vector2i get_size() const { return size; }
    void set_position(const Vector2i &to) { position = to; }
    Vector2i get_position() const { return position; }

    // The interface always gets at least the base size; spare room makes the visible rectangle wider or taller. May
    // send "size_changed" before it returns.
    void set_content_scale_size(const Vector2i &base);
    Vector2i get_content_scale_size() const { return content_scale_size; }
    double _get_content_scale() const { return content_scale; }

    void popup_centered(const Vector2i &minimum = Vector2i()); // shows the window
    void set_visible(bool on);
    bool is_visible() const { return visible; }
    void show() { set_visible(true); }
    void hide() { set_visible(false); }
    bool is_embedded() const { return !is_root; }

    Rect2 get_visible_rect() const override;
    Vector2i _get_picture_size() const override { return size; }
    void _resized(const Vector2i &pixels); // called when the system's window has this new size
};

} // namespace godot
