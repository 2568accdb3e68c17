#pragma once

#include <godot_cpp/classes/control.hpp>

namespace godot {

// A value between two limits. Setting the value or a limit rounds the value to whole steps from the minimum; setting
// the step does not.
class Range : public Control {
    GDCLASS(Range, Control)

    double min_value = 0, max_value = 100, page = 0, value = 0;

    double _allowed(double wanted) const;

protected:
    double step = 0.01; // 0: values aren't snapped

    static void _bind_methods();
    // For the scroll bars of lists whose layout is still changing: these two leave the value outside the limits if
    // necessary. Only the next set_value() clamps it.
    void _set_limits(double maximum, double new_page);
    void _set_unclamped(double new_value);
    void _copy_state(const Node *original) override;

public:
    void set_value(double new_value); // emits "value_changed" if the value changes
    double get_value() const { return value; }
    void set_min(double minimum);
    double get_min() const { return min_value; }
    void set_max(double maximum);
    double get_max() const { return max_value; }
    void set_step(double new_step) { step = new_step; }
    double get_step() const { return step; }
    void set_page(double new_page);
    double get_page() const { return page; }
    double get_as_ratio() const; // 0 to 1
};

} // namespace godot
