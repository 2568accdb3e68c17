#pragma once

#include <godot_cpp/classes/container.hpp>

namespace godot {

class HScrollBar;
class ScrollBar;
class VScrollBar;

// Shows a part of its only child; scrolled by finger, mouse wheel and scroll bars.
class ScrollContainer : public Container {
    GDCLASS(ScrollContainer, Container)

public:
    enum ScrollMode { SCROLL_MODE_DISABLED, SCROLL_MODE_AUTO, SCROLL_MODE_SHOW_ALWAYS, SCROLL_MODE_SHOW_NEVER };

private:
    friend class engine::Layout;
    enum Drag { RESTING, PRESSED, SCROLLING, RUNNING_OUT };

    HScrollBar *h_bar;
    VScrollBar *v_bar;
    ScrollMode h_mode = SCROLL_MODE_AUTO, v_mode = SCROLL_MODE_AUTO;
    uint64_t control_to_show = 0; // instance id; the container scrolls to it once the layout has settled
    uint64_t show_until = 0;      // after this frame, the container no longer scrolls to `control_to_show`

    Drag drag = RESTING;
    Vector2 drag_start;   // scroll offset at the press
    Vector2 dragged;      // how far the finger has moved since then
    Vector2 last_place;   // scroll offset in the last frame
    Vector2 speed;        // px/s
    double still_for = 0; // seconds without movement

    Control *_content() const;
    bool _can_scroll(int axis) const;
    Vector2 _place() const;
    void _scroll_to(const Vector2 &place);
    void _set_scroll(ScrollBar *bar, double place);
    void _turn_wheel(int button, float notches);
    void _drag_by(const Vector2 &way);
    void _place_content();
    void _bar_moved(double value);
    void _sort();
    void _layout_settled();
    void _show_control(const Control *control);
    void _rest();

protected:
    static void _bind_methods();
    void _notification(int what);
    Vector2 _get_minimum_size() const override;
    void _handle_input(const Ref<InputEvent> &event) override;
    void _cancel_press() override { _rest(); }
    void _process_internal(double delta) override;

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
    void ensure_control_visible(Control *control); // scrolls only as far as needed
};

} // namespace godot
