#pragma once

#include <godot_cpp/classes/viewport.hpp>

namespace godot {

// Drawn before the window in the same frame, even while the game is paused.
class SubViewport : public Viewport {
    GDCLASS(SubViewport, Viewport)

public:
    enum UpdateMode {
        UPDATE_DISABLED, // keeps the last picture
        UPDATE_ONCE,     // draws one frame; then the renderer sets it back to DISABLED
        UPDATE_WHEN_VISIBLE,
        UPDATE_WHEN_PARENT_VISIBLE,
        UPDATE_ALWAYS,
    };

private:
    Vector2i size = Vector2i(512, 512);
    Vector2i size_2d_override;
    bool size_2d_override_stretch = false;
    UpdateMode update_mode = UPDATE_WHEN_VISIBLE;

protected:
    static void _bind_methods();

public:
    void set_size(const Vector2i &pixels);
    Vector2i get_size() const { return size; }
    // With stretch on, 2D content is laid out as if the viewport had this size, then scaled to the real one.
    void set_size_2d_override(const Vector2i &units);
    Vector2i get_size_2d_override() const { return size_2d_override; }
    void set_size_2d_override_stretch(bool on);
    bool is_size_2d_override_stretch_enabled() const { return size_2d_override_stretch; }
    void set_update_mode(UpdateMode mode) { update_mode = mode; }
    UpdateMode get_update_mode() const { return update_mode; }

    Rect2 get_visible_rect() const override;
    Vector2i _get_picture_size() const override { return size; }
};

} // namespace godot
