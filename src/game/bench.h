#pragma once

#include <godot_cpp/classes/node.hpp>

using namespace godot;

// Prints where each frame's time goes ("--bench"): "BENCH" lines every five seconds, and a "SLOWFRAME" line right after
// a slow frame. One bench processes before all other nodes, and makes a second one that processes after them.
// Source: dev/bench.cpp.
class Bench : public Node {
    GDCLASS(Bench, Node)

public:
    void _ready() override;
    void _process(double delta) override;

protected:
    static void _bind_methods() {}

private:
    struct Sums { // since the last report; times in microseconds
        int64_t frames = 0, slow = 0, worst = 0;
        int64_t frame = 0, process = 0;
        // The time from the end of processing until a deferred call, a call deferred by that one, a timer, a tween, a
        // call deferred by the tween, and the start of drawing.
        int64_t deferred = 0, deferred2 = 0, timers = 0, tweens = 0, late = 0, before_draw = 0;
        int64_t draw = 0, between = 0;
    };

    Bench *first = nullptr; // the bench that keeps the figures; null in that bench itself
    Sums sums;
    int64_t began = 0, processed = 0, draw_began = 0, drawn = 0; // when each last happened; 0: not yet
    // Class -> number of nodes added to the tree in this frame, and since the last report.
    Dictionary added_kinds, period_kinds;
    int added = 0;
    double report_t = 0; // real seconds

    void _open_frame();
    void _close_frame(double delta);
    Callable _stamp(int64_t Sums::*sum, int64_t Sums::*then_deferred = nullptr);
    void _report();
};
