#pragma once

#include <godot_cpp/classes/range.hpp>

namespace godot {

class Slider : public Range {
    GDCLASS(Slider, Range)

    bool vertical = false;
    bool held = false, hovered = false;
    double value_at_press = 0;

    Vector2 _grabber_size() const;
    void _move_to(const Vector2 &place);
    void _draw_slider();

protected:
    static void _bind_methods();
    void _notification(int what);
    Vector2 _get_minimum_size() const override;
    void _handle_input(const Ref<InputEvent> &event) override;
    explicit Slider(bool vertical);

public:
    Slider() : Slider(false) {}
};

} // namespace godot
