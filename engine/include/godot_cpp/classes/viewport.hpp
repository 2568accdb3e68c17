#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/rect2.hpp>

#include <memory>

namespace engine {
struct GuiState;
struct ViewportRender;
} // namespace engine

namespace godot {

class Camera3D;
class CanvasLayer;
class Control;
class ViewportTexture;

class Viewport : public Node {
    GDCLASS(Viewport, Node)

public:
    enum MSAA { MSAA_DISABLED, MSAA_2X, MSAA_4X, MSAA_8X, MSAA_MAX };

private:
    friend class CanvasLayer;
    friend class Node;
    friend class Window;

    MSAA msaa_3d = MSAA_DISABLED;
    float scaling_3d_scale = 1;
    bool own_world_3d = false;
    bool transparent_bg = false;
    bool input_handled = false;
    mutable bool layers_unsorted = false;
    mutable std::vector<CanvasLayer *> canvas_layers;
    std::vector<Window *> embedded_windows; // the windows that are shown, the topmost last
    std::vector<Node *> input_nodes;        // those that override _input() or _unhandled_input()
    Vector2 pointer;

    void ask_nodes(const Ref<InputEvent> &event, bool unhandled);
    void spread_world(Node *below, bool entered) const;

protected:
    static void _bind_methods();

public:
    Viewport();
    ~Viewport() override;

    // The visible area, which starts at (0, 0), in the units in which controls are laid out.
    virtual Rect2 get_visible_rect() const;
    virtual Vector2i _get_picture_size() const { return Vector2i(); } // pixels

    void set_msaa_3d(MSAA samples) { msaa_3d = samples; }
    MSAA get_msaa_3d() const { return msaa_3d; }
    void set_scaling_3d_scale(float scale) { scaling_3d_scale = scale; } // affects only 3D; 2D stays sharp
    float get_scaling_3d_scale() const { return scaling_3d_scale; }
    void set_use_own_world_3d(bool on);
    bool is_using_own_world_3d() const { return own_world_3d; }
    void set_transparent_background(bool on) { transparent_bg = on; } // alpha 0 where nothing is drawn
    bool has_transparent_background() const { return transparent_bg; }
    Viewport *_get_world_viewport(); // the viewport that owns the 3D world shown here: this one or one above

    // Delivers an event first to _input() of all nodes, then to the interface, then to _unhandled_input(). Positions
    // are in this viewport's pixels or, with `in_local_coords`, in the visible rect's units.
    void push_input(const Ref<InputEvent> &event, bool in_local_coords = false);
    void set_input_as_handled() { input_handled = true; }
    bool is_input_handled() const { return input_handled; }
    Vector2 get_mouse_position() const { return pointer; } // from the last event that arrived here

    // Lower layers first, then tree order. Controls outside any CanvasLayer count as layer 0.
    const std::vector<CanvasLayer *> &_get_canvas_layers() const;
    // Windows that are drawn inside this viewport, over all layers, the topmost last. Each is a viewport of its own,
    // placed at Window::get_position(), and lays out its controls in the same units as this one.
    const std::vector<Window *> &_get_embedded_windows() const { return embedded_windows; }

    // --- engine/render
    std::shared_ptr<engine::ViewportRender> _render; // used only in engine/render
    RID get_viewport_rid() const;
    Ref<ViewportTexture> get_texture() const;
    Camera3D *get_camera_3d() const;
    // --- engine/gui
    std::shared_ptr<engine::GuiState> _gui; // used only in engine/gui
    Control *gui_get_focus_owner() const;
    void gui_release_focus();
    // The control that was under the mouse at its last event. update_mouse_cursor_state() looks again, for example
    // because a card has opened under the resting mouse.
    Control *gui_get_hovered_control() const;
    void update_mouse_cursor_state();
};

} // namespace godot
