#pragma once

#include <godot_cpp/classes/container.hpp>

namespace godot {

class HScrollBar;
class VScrollBar;

// Shows a part of its one child; moved by finger, wheel and bars.
class ScrollContainer : public Container {
    GDCLASS(ScrollContainer, Container)

public:
    enum ScrollMode { SCROLL_MODE_DISABLED, SCROLL_MODE_AUTO, SCROLL_MODE_SHOW_ALWAYS, SCROLL_MODE_SHOW_NEVER };

private:
    friend class engine::Layout;
    enum Drag { RESTING, PRESSED, DRAGGED, RUNNING_OUT };

    HScrollBar *h_bar;
    VScrollBar *v_bar;
    ScrollMode h_mode = SCROLL_MODE_AUTO, v_mode = SCROLL_MODE_AUTO;
    bool scroll_settling = false; // limits are new; the place is clamped when the layout has settled
    ObjectID control_to_show;     // by the settled layout

    Drag drag = RESTING;
    Vector2 drag_way;   // of the finger since its press, then since scrolling began
    Vector2 drag_start; // scroll place at the press
    Vector2 frame_way;  // since the last frame, for the speed
    Vector2 speed;      // px/s

    Control *_content() const;
    void _place_content(); // by the bars' values
    void _bar_moved(double value);
    void _settled(); // called by the layout after its last round
    void _show_control(Control *control);
    bool _is_changing(const Node *node) const;
    void _follow_frames(bool on);
    void _frame();
    void _stop_drag();
    Vector2 _scroll() const;
    void _scroll_to(const Vector2 &place);

protected:
    static void _bind_methods();
    void _notification(int what);
    Vector2 _get_minimum_size() const override;
    void _handle_input(const Ref<InputEvent> &event) override;

public:
    ScrollContainer();

    void set_horizontal_scroll_mode(ScrollMode mode);
    ScrollMode get_horizontal_scroll_mode() const { return h_mode; }
    void set_vertical_scroll_mode(ScrollMode mode);
    ScrollMode get_vertical_scroll_mode() const { return v_mode; }
    void set_h_scroll(int place);
    int get_h_scroll() const;
    void set_v_scroll(int place);
    int get_v_scroll() const;
    HScrollBar *get_h_scroll_bar() const { return h_bar; }
    VScrollBar *get_v_scroll_bar() const { return v_bar; }
    void ensure_control_visible(Control *control);
};

} // namespace godot
