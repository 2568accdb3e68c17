/*
 * A tween step that holds a callable and a delay in seconds, which is 0 unless `set_delay` is
 * called.
 */
#pragma once

#include <godot_cpp/classes/tween.hpp>

namespace godot {

class CallbackTweener : public Tweener {
    // `Tween` needs this access to fill in `callback`, which has no public setter.
    GDCLASS(CallbackTweener, Tweener)
    friend class Tween;

    Callable callback;
    double delay = 0;

protected:
    static void _bind_methods() {}
    bool _advance(double &delta) override;

public:
    Ref<CallbackTweener> set_delay(double seconds);
};

} // namespace godot
