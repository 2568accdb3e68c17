#pragma once

#include <godot_cpp/classes/range.hpp>

namespace godot {

class ScrollBar : public Range {
    GDCLASS(ScrollBar, Range)

    friend class ScrollContainer;
    bool vertical;
    bool held = false, hovered = false;
    real_t held_at = 0; // where the grabber was pressed: the distance from its start

    Rect2 _grabber() const;

protected:
    static void _bind_methods() {}
    void _notification(int what);
    Vector2 _get_minimum_size() const override;
    void _handle_input(const Ref<InputEvent> &event) override;
    void _cancel_press() override;
    explicit ScrollBar(bool vertical);

public:
    ScrollBar() : ScrollBar(false) {}
};

} // namespace godot
