#pragma once

#include <godot_cpp/classes/tween.hpp>

namespace godot {

class IntervalTweener : public Tweener {
    GDCLASS(IntervalTweener, Tweener)
    friend class Tween;

    double duration = 0;

protected:
    static void _bind_methods() {}
    bool _advance(double &delta) override;
};

} // namespace godot
