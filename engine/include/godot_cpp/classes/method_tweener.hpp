#pragma once

#include <godot_cpp/classes/tween.hpp>

namespace godot {

// Calls its method with the current value every frame, the last time with exactly the final value.
class MethodTweener : public Tweener {
    GDCLASS(MethodTweener, Tweener)
    friend class Tween;

    Callable method;
    Variant from, to;
    double duration = 0;
    double delay = 0;
    Tween::TransitionType transition = Tween::TRANS_LINEAR;
    Tween::EaseType ease = Tween::EASE_IN_OUT;

protected:
    static void _bind_methods() {}
    bool _advance(double &delta) override;

public:
    Ref<MethodTweener> set_trans(Tween::TransitionType type);
    Ref<MethodTweener> set_ease(Tween::EaseType type);
    Ref<MethodTweener> set_delay(double seconds);
};

} // namespace godot
