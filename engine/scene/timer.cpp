/*
 * Counts down in the node's internal process step and emits "timeout" at the end, once or again
 * and again.
 */
#include <godot_cpp/classes/timer.hpp>

#include "engine/core/names.h"
#include "engine/scene/tree_state.h"

namespace godot {

void Timer::_bind_methods() {
    BIND_PROPERTY(Timer, wait_time);
    BIND_BOOL_PROPERTY(Timer, one_shot);
    BIND_PROPERTY_AS(Timer, "autostart", set_autostart, has_autostart);
    ClassDB::bind_method(D_METHOD("start", "time_sec"), &Timer::start, DEFVAL(-1));
    ClassDB::bind_method(D_METHOD("stop"), &Timer::stop);
    ClassDB::bind_method(D_METHOD("is_stopped"), &Timer::is_stopped);
    ADD_SIGNAL(MethodInfo("timeout"));
}

void Timer::_notification(int what) {
    if (what == NOTIFICATION_READY && autostart) start();
}

// Written as a negation so that NaN is refused too.
void Timer::set_wait_time(double seconds) {
    ERR_FAIL_COND_MSG(!(seconds > 0), "A timer's wait time must be above 0.");
    wait_time = seconds;
}

void Timer::start(double seconds) {
    ERR_FAIL_COND_MSG(!is_inside_tree(), "A timer outside the tree can't start.");
    // A positive argument replaces wait_time for good; the default of -1 keeps it. Starting a
    // running timer begins the interval anew.
    if (seconds > 0) wait_time = seconds;
    time_left = wait_time;
    running = true;
    set_process_internal(true);
}

void Timer::stop() {
    running = false;
    time_left = 0;
    set_process_internal(false);
}

void Timer::_process_internal(double delta) {
    // With a wait of 0.5 s and an overshoot of 0.02 s the next interval starts at 0.48 s.
    time_left -= delta;
    if (time_left > engine::NO_TIME) return;
    // Fires at most once a frame. Any time beyond the end counts toward the next interval.
    if (one_shot)
        stop();
    else
        time_left = MAX(time_left + wait_time, 0.0);
    // Comes last, so that a handler's start() or stop() isn't undone by the code above.
    emit_signal(ENGINE_NAME("timeout"));
}

} // namespace godot
