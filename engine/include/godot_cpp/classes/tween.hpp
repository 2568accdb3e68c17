#pragma once

#include <godot_cpp/classes/ref_counted.hpp>

#include <vector>

namespace godot {

class CallbackTweener;
class IntervalTweener;
class MethodTweener;
class Node;
class PropertyTweener;
class SceneTree;

// One animation in a step of a tween. All tweeners of a step run at the same time.
class Tweener : public RefCounted {
    GDCLASS(Tweener, RefCounted)
    friend class Tween;

protected:
    static void _bind_methods() {}
    double elapsed = 0;
    bool done = false;

    virtual void _begin() { // at the start of every loop
        elapsed = 0;
        done = false;
    }
    // Subtracts the time that the tweener needs from `delta`. Returns true until the tweener is done.
    virtual bool _advance(double &delta) = 0;
};

// The tree keeps a tween alive until it ends. In the frame in which it is created, it already advances by that frame's
// whole delta.
class Tween : public RefCounted {
    GDCLASS(Tween, RefCounted)
    friend class SceneTree;

public:
    enum TransitionType { TRANS_LINEAR = 0, TRANS_SINE = 1, TRANS_QUAD = 4, TRANS_CUBIC = 7, TRANS_BACK = 10 };
    enum EaseType { EASE_IN, EASE_OUT, EASE_IN_OUT };

private:
    std::vector<std::vector<Ref<Tweener>>> steps;
    size_t current = 0;
    int64_t loops = 1; // 0: for ever
    int64_t loops_done = 0;
    ObjectID bound;
    TransitionType transition = TRANS_LINEAR;
    EaseType ease = EASE_IN_OUT;
    bool all_parallel = false;
    bool next_parallel = false;
    bool started = false;
    double speed = 1;
    bool over = false;

    void add(const Ref<Tweener> &tweener);
    void begin_step();
    bool owner_gone() const { return bound.is_valid() && !ObjectDB::get_instance(bound); }
    bool rests(const SceneTree *tree) const;
    void advance(double delta);

protected:
    static void _bind_methods();

public:
    // Works on any object, and on a whole property or only one component ("position:y"); the other components keep
    // their current values.
    Ref<PropertyTweener> tween_property(Object *object, const NodePath &property, const Variant &final_value,
                                        double duration);
    Ref<IntervalTweener> tween_interval(double seconds);
    Ref<CallbackTweener> tween_callback(const Callable &callback);
    Ref<MethodTweener> tween_method(const Callable &method, const Variant &from, const Variant &to, double duration);

    Ref<Tween> parallel();                     // the next tweener joins the previous step
    Ref<Tween> set_parallel(bool on = true);   // all following tweeners join the same step
    Ref<Tween> chain();                        // the next tweener starts a new step
    Ref<Tween> set_loops(int64_t runs = 0);    // 0: for ever
    Ref<Tween> set_trans(TransitionType type); // for tweeners added afterwards
    Ref<Tween> set_ease(EaseType type);
    Ref<Tween> bind_node(const Node *node); // the tween pauses while the node can't process, and ends with the node

    Ref<Tween> set_speed_scale(float factor); // 0: it stands still
    void kill() { over = true; }
    bool is_valid() const { return !over && !owner_gone(); }
    bool is_running() const { return is_valid(); }
};

} // namespace godot
