#pragma once

#include <godot_cpp/classes/tween.hpp>

namespace godot {

class PropertyTweener : public Tweener {
    GDCLASS(PropertyTweener, Tweener)
    friend class Tween;

    ObjectID target;
    StringName property;
    int component = -1;       // -1: the whole property
    bool is_rotation = false; // the property is an angle, so full turns may be dropped
    Variant first;            // the value passed to from()
    Variant final;            // the final value as passed to tween_property()
    Variant start, goal;      // start and final value of the current loop
    double duration = 0;
    double delay = 0;
    Tween::TransitionType transition = Tween::TRANS_LINEAR;
    Tween::EaseType ease = Tween::EASE_IN_OUT;
    bool has_start = false; // from() was called
    bool relative = false;
    bool reading = true; // the start value is still to be read

    void read_start(const Object *object);
    void write(Object *object, const Variant &value) const;

protected:
    static void _bind_methods() {}
    void _begin() override;
    bool _advance(double &delta) override;

public:
    Ref<PropertyTweener> set_trans(Tween::TransitionType type);
    Ref<PropertyTweener> set_ease(Tween::EaseType type);
    Ref<PropertyTweener> set_delay(double seconds);  // the start value is read after the delay
    Ref<PropertyTweener> from(const Variant &value); // sets the start value of every loop
    Ref<PropertyTweener> as_relative();              // the final value is added to the start value of each loop
};

} // namespace godot
