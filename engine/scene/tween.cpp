/*
 * Changes values over time in steps. A Tween holds a list of steps, each a list of tweeners that
 * run side by side; the tween_ methods append to it through add(), which must happen before the
 * first advance(). advance() begins the current step and offers the frame's time to each of its
 * tweeners, whose _advance() leaves unused time in its argument for the next step. The helpers at
 * the top shape the progress, blend two values by type and reach into one component of a vector or
 * color.
 */
#include <godot_cpp/classes/tween.hpp>

#include "engine/core/inside.h"
#include "engine/core/names.h"

#include <godot_cpp/classes/callback_tweener.hpp>
#include <godot_cpp/classes/interval_tweener.hpp>
#include <godot_cpp/classes/method_tweener.hpp>
#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/property_tweener.hpp>
#include <godot_cpp/classes/scene_tree.hpp>

namespace godot {

namespace {

// ---- curves

double curve(Tween::TransitionType type, double t, double overshoot) {
    // These are the "ease in" shapes; eased() derives the others from them. Each gives 0 at 0 and
    // 1 at 1. TRANS_BACK first swings below 0: with an overshoot of 1.70158 it is about -0.088 at
    // t = 0.5. A type without a case runs evenly.
    switch (type) {
    case Tween::TRANS_SINE: return 1 - std::cos(t * Math::PI / 2);
    case Tween::TRANS_QUAD: return t * t;
    case Tween::TRANS_CUBIC: return t * t * t;
    case Tween::TRANS_BACK: return t * t * ((overshoot + 1) * t - overshoot);
    default: return t;
    }
}

double eased(Tween::TransitionType type, Tween::EaseType ease, double t) {
    if (type == Tween::TRANS_LINEAR) return t;
    if (ease == Tween::EASE_IN) return curve(type, t, 1.70158);
    // Easing out is the same curve turned around: TRANS_QUAD at 0.5 gives 1 - 0.25 = 0.75.
    if (ease == Tween::EASE_OUT) return 1 - curve(type, 1 - t, 1.70158);
    // Any other ease runs the curve forward in the first half and turned around in the second,
    // each at half height. TRANS_QUAD at 0.75 gives 1 - 0.25 / 2 = 0.875.
    return t < 0.5 ? curve(type, 2 * t, 2.59491) / 2 : 1 - curve(type, 2 - 2 * t, 2.59491) / 2;
}

// ---- values

real_t mix(real_t a, real_t b, double w) { return real_t(a + (double(b) - a) * w); }
Vector2 mix(const Vector2 &a, const Vector2 &b, double w) { return {mix(a.x, b.x, w), mix(a.y, b.y, w)}; }

// The type of `a` alone picks the case, so callers bring `b` to that type with converted() first.
Variant mix(const Variant &a, const Variant &b, double w) {
    switch (a.get_type()) {
    // Rounds instead of cutting off, so halfway from 0 to 3 is 2.
    case Variant::INT: return int64_t(Math::round(Math::lerp(double(a), double(b), w)));
    case Variant::FLOAT: return Math::lerp(double(a), double(b), w);
    case Variant::VECTOR2: return mix(Vector2(a), Vector2(b), w);
    case Variant::VECTOR2I: {
        const Vector2 between = mix(Vector2(Vector2i(a)), Vector2(Vector2i(b)), w);
        return Vector2i(between.round());
    }
    case Variant::RECT2: {
        const Rect2 from(a), to(b);
        return Rect2(mix(from.position, to.position, w), mix(from.size, to.size, w));
    }
    case Variant::VECTOR3: {
        const Vector3 from = a, to = b;
        return Vector3(mix(from.x, to.x, w), mix(from.y, to.y, w), mix(from.z, to.z, w));
    }
    case Variant::COLOR: {
        const Color from(a), to(b);
        return Color(mix(from.r, to.r, w), mix(from.g, to.g, w), mix(from.b, to.b, w), mix(from.a, to.a, w));
    }
    case Variant::QUATERNION: return Quaternion(a).slerp(Quaternion(b), real_t(w));
    case Variant::BASIS: return Basis(a).slerp(Basis(b), real_t(w));
    case Variant::TRANSFORM3D: return Transform3D(a).interpolate_with(Transform3D(b), real_t(w));
    // Types that can't be blended, such as strings or bools, keep `a` until the weight reaches 1.
    default: return w < 1 ? a : b;
    }
}

Variant sum(const Variant &a, const Variant &b) {
    switch (a.get_type()) {
    case Variant::INT: return int64_t(a) + int64_t(b);
    case Variant::FLOAT: return double(a) + double(b);
    case Variant::VECTOR2: return Vector2(a) + Vector2(b);
    case Variant::VECTOR2I: return Vector2i(a) + Vector2i(b);
    case Variant::RECT2: return Rect2(Rect2(a).position + Rect2(b).position, Rect2(a).size + Rect2(b).size);
    case Variant::VECTOR3: return a.operator Vector3() + b.operator Vector3();
    case Variant::COLOR: {
        const Color from(a), by(b);
        return Color(from.r + by.r, from.g + by.g, from.b + by.b, from.a + by.a);
    }
    // For types without a sum here, a relative tween goes to the final value itself.
    default: return b;
    }
}

// Converts a value to the property's type: an int is accepted for a float, a Vector2i for a Vector2.
Variant converted(const Variant &value, Variant::Type type) {
    if (value.get_type() == type) return value;
    switch (type) {
    case Variant::INT: return int64_t(value);
    case Variant::FLOAT: return double(value);
    case Variant::VECTOR2: return Vector2(value);
    case Variant::VECTOR2I: return Vector2i(value);
    case Variant::VECTOR3: return value.operator Vector3();
    case Variant::COLOR: return Color(value);
    default: return value;
    }
}

// Gives the index 0 to 3, or -1 for any other name. Whether a value really has that component is
// decided later, by component_in() or with_component().
int component_of(const StringName &name) {
    const String &text = engine::Inside::text(name);
    if (text.length() != 1) return -1;
    switch (text[0]) {
    case 'x':
    case 'r': return 0;
    case 'y':
    case 'g': return 1;
    case 'z':
    case 'b': return 2;
    case 'w':
    case 'a': return 3;
    default: return -1;
    }
}

// Returns null if the value has no such component.
real_t *component_in(Vector2 &value, int i) { return i < 2 ? &value[i] : nullptr; }
real_t *component_in(Vector3 &value, int i) { return i < 3 ? &value[i] : nullptr; }
// Has no range test: `i` must be 0 to 3, which component_of() ensures once -1 is ruled out.
real_t *component_in(Color &value, int i) {
    real_t *channels[] = {&value.r, &value.g, &value.b, &value.a};
    return channels[i];
}

// Calls `use` with a reference to the component and returns the whole value with the change.
template <typename F> Variant with_component(const Variant &whole, int i, F use) {
    auto apply = [&](auto value) -> Variant {
        real_t *part = component_in(value, i);
        // A nil result tells the caller that the component doesn't exist; `use` isn't called then.
        if (!part) return Variant();
        use(*part);
        return value;
    };
    switch (whole.get_type()) {
    case Variant::VECTOR2: return apply(Vector2(whole));
    case Variant::VECTOR3: return apply(whole.operator Vector3());
    case Variant::COLOR: return apply(Color(whole));
    // The components are integers, so `use` works on a floating-point copy that is rounded back:
    // 2.6 is stored as 3.
    case Variant::VECTOR2I: {
        Vector2i value(whole);
        if (i > 1) return Variant();
        real_t part = real_t(value[i]);
        use(part);
        value[i] = int32_t(std::lround(part));
        return value;
    }
    default: return Variant();
    }
}

// Reads through with_component() and drops the copy it returns. The result stays nil if there is
// no such component.
Variant component_value(const Variant &whole, int i) {
    Variant result;
    with_component(whole, i, [&](real_t &part) { result = double(part); });
    return result;
}

} // namespace

// ---- Tween

void Tween::_bind_methods() {
    ClassDB::bind_method(D_METHOD("kill"), &Tween::kill);
    ClassDB::bind_method(D_METHOD("is_valid"), &Tween::is_valid);
    ClassDB::bind_method(D_METHOD("is_running"), &Tween::is_running);
    ADD_SIGNAL(MethodInfo("finished"));
}

void Tween::add(const Ref<Tweener> &tweener) {
    // This also keeps `steps` from growing under advance(), which walks through it while callbacks
    // run.
    ERR_FAIL_COND_MSG(started || over, "A tween that has started takes no more steps.");
    // The first tweener opens a step in any case. next_parallel holds for one tweener and then
    // falls back to all_parallel: adding A, then parallel(), B and C gives the steps {A, B} and
    // {C}.
    if (!next_parallel || steps.empty()) steps.emplace_back();
    next_parallel = all_parallel;
    steps.back().push_back(tweener);
}

Ref<PropertyTweener> Tween::tween_property(Object *object, const NodePath &property, const Variant &final_value,
                                           double duration) {
    // Made before the checks, so that a failed call still returns an object on which the caller
    // can chain setters. Such a tweener is never added and so never runs.
    Ref<PropertyTweener> tweener(memnew(PropertyTweener));
    tweener->final = final_value;
    tweener->duration = duration;
    tweener->transition = transition;
    tweener->ease = ease;
    ERR_FAIL_NULL_V(object, tweener);
    tweener->target = ObjectID(object->get_instance_id());

    // The path may name a component: "rotation:z". With an empty node part it is ":rotation:z".
    const PackedStringArray parts = engine::Inside::text(property).trim_prefix(":").split(":");
    tweener->property = parts[0];
    // Read only to check that the property exists. The start value is read when the tweener gets
    // its first turn after its delay.
    const Variant whole = object->get(tweener->property);
    bool found = whole.get_type() != Variant::NIL;
    if (found && parts.size() > 1) {
        tweener->component = component_of(parts[1]);
        found = tweener->component >= 0 && component_value(whole, tweener->component).get_type() != Variant::NIL;
        tweener->is_rotation = tweener->property == ENGINE_NAME("rotation");
    }
    ERR_FAIL_COND_V_MSG(!found, tweener,
                        String("\"") + object->get_class() + "\" has no property \"" + engine::Inside::text(property) +
                            "\" to tween.");
    add(tweener);
    return tweener;
}

Ref<IntervalTweener> Tween::tween_interval(double seconds) {
    Ref<IntervalTweener> tweener(memnew(IntervalTweener));
    tweener->duration = seconds;
    add(tweener);
    return tweener;
}

Ref<CallbackTweener> Tween::tween_callback(const Callable &callback) {
    Ref<CallbackTweener> tweener(memnew(CallbackTweener));
    tweener->callback = callback;
    add(tweener);
    return tweener;
}

Ref<MethodTweener> Tween::tween_method(const Callable &method, const Variant &from, const Variant &to,
                                       double duration) {
    Ref<MethodTweener> tweener(memnew(MethodTweener));
    tweener->method = method;
    tweener->from = from;
    // From 0 to 2.5 would lose its fraction if the target were turned into an int, so in this case
    // both ends become floats.
    tweener->to = converted(to, from.get_type() == Variant::INT && to.get_type() == Variant::FLOAT ? Variant::FLOAT
                                                                                                   : from.get_type());
    if (tweener->to.get_type() == Variant::FLOAT) tweener->from = double(from);
    tweener->duration = duration;
    tweener->transition = transition;
    tweener->ease = ease;
    add(tweener);
    return tweener;
}

Ref<Tween> Tween::parallel() {
    next_parallel = true;
    return this;
}
// Sets next_parallel too, so the change already holds for the next tweener.
Ref<Tween> Tween::set_parallel(bool on) {
    all_parallel = next_parallel = on;
    return this;
}
// Makes the next tweener open a new step even under set_parallel(true).
Ref<Tween> Tween::chain() {
    next_parallel = false;
    return this;
}
// 0 or less means endless; see advance().
Ref<Tween> Tween::set_loops(int64_t runs) {
    loops = runs;
    return this;
}
Ref<Tween> Tween::set_trans(TransitionType type) {
    transition = type;
    return this;
}
Ref<Tween> Tween::set_ease(EaseType type) {
    ease = type;
    return this;
}
Ref<Tween> Tween::set_speed_scale(float factor) {
    speed = factor;
    return this;
}
// With null the tween is unbound and rests whenever the tree is paused.
Ref<Tween> Tween::bind_node(const Node *node) {
    bound = ObjectID(node ? node->get_instance_id() : 0);
    return this;
}

// A bound tween follows its node's process mode instead of the tree's pause. The node must still
// exist, so step_tweens() asks is_valid() first.
bool Tween::rests(const SceneTree *tree) const {
    if (!bound.is_valid()) return tree->is_paused();
    // A node outside the tree can't process either, so its tweens rest until it is back.
    return !static_cast<Node *>(ObjectDB::get_instance(bound))->can_process();
}

// Runs when the step's turn comes, not when it is added, so that tweeners can start from what
// earlier steps have left behind.
void Tween::begin_step() {
    for (const Ref<Tweener> &tweener : steps[current]) tweener->_begin();
}

void Tween::advance(double delta) {
    if (steps.empty()) {
        over = true;
        ERR_PRINT("A tween without steps ends at once.");
        return;
    }
    if (!started) {
        started = true;
        begin_step();
    }
    // The -1 can't equal any time that is left, so the first end of a run never counts as a
    // standstill.
    double rest = delta * speed, rest_at_loop = -1;
    while (rest > 0 && !over) {
        bool going = false;
        double left = rest; // time left after the longest tweener of the step
        for (const Ref<Tweener> &tweener : steps[current]) {
            // A tweener that finished in an earlier frame has no say in how much time is left.
            if (tweener->done) continue;
            double own = rest;
            tweener->done = !tweener->_advance(own);
            going |= !tweener->done;
            // The slowest tweener decides: tweeners of 0.3 s and 0.5 s that are given 0.6 s leave
            // 0.3 and 0.1, so 0.1 s goes to the next step.
            left = MIN(left, own);
            // The tweener may have killed the tween or freed its node.
            if (over || owner_gone()) {
                over = true;
                return;
            }
        }
        if (going) return;
        rest = left;
        if (++current == steps.size()) {
            current = 0;
            if (loops > 0 && ++loops_done >= loops) {
                // Set before the signal, so that handlers find the tween already ended.
                over = true;
                emit_signal(ENGINE_NAME("finished"));
                return;
            }
            // If a whole run has used up no time, an endless tween would keep this loop going
            // forever. Equal rests at two run ends in a row show that.
            if (loops <= 0 && rest == rest_at_loop) {
                over = true;
                ERR_PRINT("An endless tween takes no time: stopped.");
                return;
            }
            rest_at_loop = rest;
        }
        begin_step();
    }
}

// ---- tweeners

bool IntervalTweener::_advance(double &delta) {
    // As in each _advance(), `delta` comes in as the time offered and goes out as the time not
    // needed. With a duration of 0.5 s, going from 0.49 to 0.506 passes 0.006 s on. True means
    // that the tweener needs more frames.
    elapsed += delta;
    delta = MAX(elapsed - duration, 0.0);
    return elapsed < duration;
}

Ref<CallbackTweener> CallbackTweener::set_delay(double seconds) {
    delay = seconds;
    return this;
}

bool CallbackTweener::_advance(double &delta) {
    elapsed += delta;
    if (elapsed < delay) {
        delta = 0;
        return true;
    }
    // Without a delay the callback takes no time, and the next step gets all of it in the same
    // frame.
    delta = elapsed - delay;
    callback.call(); // does nothing if its object is gone
    return false;
}

Ref<MethodTweener> MethodTweener::set_trans(Tween::TransitionType type) {
    transition = type;
    return this;
}
Ref<MethodTweener> MethodTweener::set_ease(Tween::EaseType type) {
    ease = type;
    return this;
}
Ref<MethodTweener> MethodTweener::set_delay(double seconds) {
    delay = seconds;
    return this;
}

bool MethodTweener::_advance(double &delta) {
    // Ends at once and leaves `delta` untouched, so the steps after it lose no time.
    if (!method.is_valid()) return false;
    elapsed += delta;
    const double time = elapsed - delay;
    if (time < duration) {
        delta = 0;
        // Here the duration is above 0, because `time` is at least 0 and below it, so the division
        // holds. During the delay nothing is called.
        if (time >= 0) method.call(mix(from, to, eased(transition, ease, time / duration)));
        return true;
    }
    delta = time - duration;
    // The last call passes the exact end value, free of rounding by mix(). A duration of 0 comes
    // straight here.
    method.call(to);
    return false;
}

Ref<PropertyTweener> PropertyTweener::set_trans(Tween::TransitionType type) {
    transition = type;
    return this;
}
Ref<PropertyTweener> PropertyTweener::set_ease(Tween::EaseType type) {
    ease = type;
    return this;
}
Ref<PropertyTweener> PropertyTweener::set_delay(double seconds) {
    delay = seconds;
    return this;
}
Ref<PropertyTweener> PropertyTweener::from(const Variant &value) {
    // Kept as given; read_start() converts it to the property's type.
    first = value;
    has_start = true;
    return this;
}
Ref<PropertyTweener> PropertyTweener::as_relative() {
    relative = true;
    return this;
}

// Only asks for the start value to be read, since the property may still change during the delay.
// Each loop reads it anew, so a relative tween of 10 goes from 0 to 10, then from 10 to 20, unless
// from() fixes the start.
void PropertyTweener::_begin() {
    Tweener::_begin();
    reading = true;
}

void PropertyTweener::read_start(const Object *object) {
    reading = false;
    // Read even if from() gave a start, because the current value tells which type both ends must
    // have.
    start = object->get(property);
    if (component >= 0) start = component_value(start, component);
    if (has_start) start = converted(first, start.get_type());
    const Variant to = converted(final, start.get_type());
    if (!relative) {
        goal = to;
        return;
    }
    if (component >= 0 && is_rotation) {
        // Drops whole turns: nobody sees them, and an angle that grows for days would lose precision.
        const double angle = double(start), turns = angle / Math::TAU;
        // An angle of 13 is about 2.07 turns, so two are dropped and about 0.434 remains. The 1e-4
        // counts an angle just short of a full turn as whole, and copysign() does the same for
        // negative angles. Only relative tweens get here; with a fixed goal the shift would change
        // the path.
        start = angle - std::trunc(turns + std::copysign(1e-4, turns)) * Math::TAU;
    }
    goal = sum(start, to);
}

void PropertyTweener::write(Object *object, const Variant &value) const {
    if (component < 0) return object->set(property, value);
    const real_t part_value = real_t(value);
    // Puts the component into the value as it is now, so tweeners on "position:x" and "position:y"
    // can run together without overwriting each other.
    object->set(property, with_component(object->get(property), component, [&](real_t &part) { part = part_value; }));
}

bool PropertyTweener::_advance(double &delta) {
    // Looked up by ID in each frame, as the target may be freed while the tween runs.
    Object *object = ObjectDB::get_instance(target);
    if (!object) return false; // the target was freed, so the tweener is done
    elapsed += delta;
    const double time = elapsed - delay;
    if (time < 0) {
        delta = 0;
        return true;
    }
    // Waits until the delay is over, then happens once per run of the step.
    if (reading) read_start(object);
    if (time < duration) {
        delta = 0;
        write(object, mix(start, goal, eased(transition, ease, time / duration)));
        return true;
    }
    delta = time - duration;
    // Writes the goal itself, so the property ends exactly there whatever the curve and the frame
    // times were.
    write(object, goal);
    return false;
}

} // namespace godot
