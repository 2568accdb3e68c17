/*
 * Measures where the time of a frame goes, and prints averages about every five real seconds. Two
 * Bench nodes work as a pair: one runs before the other nodes and opens the frame, and the other
 * runs after them and closes it. All numbers are kept in the opening node, since the closing one
 * just calls back into it. Callbacks on deferred calls, timers, tweens and drawing then time what
 * follows the processing step.
 */
#include "src/game/bench.h"

#include "src/game/callable_helpers.h"
#include "src/game/dev/tally.h"

#include <godot_cpp/classes/callback_tweener.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/performance.hpp>
#include <godot_cpp/classes/rendering_server.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/scene_tree_timer.hpp>
#include <godot_cpp/classes/time.hpp>
#include <godot_cpp/classes/tween.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

static constexpr int64_t SLOW_US = 8000;
static constexpr double REPORT_EVERY_S = 5;
static constexpr int OUTERMOST = 1'000'000; // process priority, to run before or after all other nodes

static int64_t now_us() { return int64_t(Time::get_singleton()->get_ticks_usec()); }

void Bench::_ready() {
    set_process_mode(PROCESS_MODE_ALWAYS);
    // Lower priorities run earlier, so the node without a partner opens the frame and the one with
    // a partner closes it.
    set_process_priority(first ? OUTERMOST : -OUTERMOST);
    // The closing node stops here. Otherwise the signals would be connected twice and each Bench
    // would create another.
    if (first) return;

    auto begin_drawing = [this] {
        draw_began = now_us();
        // Nothing has been processed before the first closed frame, so an earlier draw has no
        // start to measure from.
        if (processed) sums.before_draw += draw_began - processed;
    };
    auto end_drawing = [this] {
        drawn = now_us();
        sums.draw += drawn - draw_began;
    };
    auto count_node = [this](const Variant **node, int) {
        added++;
        // Copies of a Dictionary share their contents, so the tally reaches both members through
        // this list.
        for (const Dictionary &kinds : {added_kinds, period_kinds}) tally(kinds, vcast<Node>(*node[0])->get_class());
        return Variant();
    };
    RenderingServer *server = RenderingServer::get_singleton();
    // The viewport reports render times only after measuring is turned on.
    server->viewport_set_measure_render_time(get_viewport()->get_viewport_rid(), true);
    server->connect("frame_pre_draw", fn(this, begin_drawing));
    server->connect("frame_post_draw", fn(this, end_drawing));
    get_tree()->connect("node_added", fn_args(this, count_node));

    Bench *last = memnew(Bench);
    // Must be set before the node enters the tree, because _ready picks the role by it.
    last->first = this;
    // The parent is still setting up its children during _ready and would refuse a direct
    // add_child.
    get_parent()->call_deferred("add_child", last);
}

void Bench::_process(double delta) { first ? first->_close_frame(delta) : _open_frame(); }

void Bench::_open_frame() {
    // Restarts the count for the slow-frame line, while period_kinds keeps growing until the
    // report.
    added = 0;
    added_kinds.clear();
    // Keeps the previous start, so that a whole frame is measured from start to start. It is zero
    // on the first frame, which is skipped.
    const int64_t before = std::exchange(began, now_us());
    if (before) sums.frame += began - before;
    if (before && drawn) sums.between += began - drawn;
}

// Returns a callable that adds to `sum` the time between the end of processing and its own call.
Callable Bench::_stamp(int64_t Sums::*sum, int64_t Sums::*then_deferred) {
    return fn(this, [=, this] {
        sums.*sum += now_us() - processed;
        // Queued from inside a deferred call, the second stamp lands behind the calls already
        // waiting, and so shows how long those took.
        if (then_deferred) _stamp(then_deferred).call_deferred();
    });
}

// Runs on the opening node although the closing node triggers it, so `began` and `processed`
// belong to the same object.
void Bench::_close_frame(double delta) {
    processed = now_us();
    _stamp(&Sums::deferred, &Sums::deferred2).call_deferred();
    // A timer of zero seconds fires at the next timer pass, which marks when that pass is reached.
    get_tree()->create_timer(0)->connect("timeout", _stamp(&Sums::timers));
    create_tween()->tween_callback(_stamp(&Sums::tweens, &Sums::late));

    const int64_t took = processed - began;
    sums.frames++;
    sums.process += took;
    sums.worst = MAX(sums.worst, took);
    if (took > SLOW_US) {
        sums.slow++;
        UtilityFunctions::print(vformat("SLOWFRAME %.1f ms added=%d %s", double(took) / 1000, added, added_kinds));
    }
    // The engine scales delta, so dividing by the scale gives real seconds: at scale 4, a delta of
    // 0.064 counts as 0.016. The lower bound avoids dividing by zero.
    report_t += delta / MAX(Engine::get_singleton()->get_time_scale(), 0.01);
    if (report_t >= REPORT_EVERY_S) _report();
}

static Array listed(const Dictionary &counts, size_t most) {
    Array entries;
    for (const auto &[kind, n] : highest(counts, most)) entries.push_back(vformat("%s=%d", kind, n));
    return entries;
}

void Bench::_report() {
    // Average per frame: 1,200,000 microseconds over 300 frames gives 4 ms. _close_frame counts
    // the frame before reporting, so the divisor is at least 1.
    const auto ms = [this](int64_t sum_us) { return double(sum_us) / 1000 / double(sums.frames); };
    const auto monitor = [](Performance::Monitor which) { return Performance::get_singleton()->get_monitor(which); };
    const RenderingServer *server = RenderingServer::get_singleton();
    const RID view = get_viewport()->get_viewport_rid();
    Dictionary processing;
    for (const Node *node : all_below(get_tree()->get_root()))
        if (node->is_processing()) tally(processing, node->get_class());

    UtilityFunctions::print(
        vformat("BENCH process_ms=%.2f worst=%.1f frame_ms=%.2f n=%d slow=%d tweens=%d proc_ms=%.2f phys_ms=%.2f",
                ms(sums.process), double(sums.worst) / 1000, ms(sums.frame), sums.frames, sums.slow,
                get_tree()->get_processed_tweens().size(), monitor(Performance::TIME_PROCESS) * 1000,
                monitor(Performance::TIME_PHYSICS_PROCESS) * 1000));
    // These values are a snapshot from the engine, not averages over the period.
    UtilityFunctions::print(
        vformat("BENCH draws=%d objects=%d prims=%dk render_cpu=%.2f render_gpu=%.2f setup_cpu=%.2f",
                int64_t(monitor(Performance::RENDER_TOTAL_DRAW_CALLS_IN_FRAME)),
                int64_t(monitor(Performance::RENDER_TOTAL_OBJECTS_IN_FRAME)),
                int64_t(monitor(Performance::RENDER_TOTAL_PRIMITIVES_IN_FRAME) / 1000),
                server->viewport_get_measured_render_time_cpu(view),
                server->viewport_get_measured_render_time_gpu(view), server->get_frame_setup_time_cpu()));
    // The stamps all start at the end of processing, so they overlap and must not be added up:
    // timers=0.60 after to_deferred=0.40 means 0.20 between the two.
    UtilityFunctions::print(vformat("BENCH after_proc=%.2f (to_deferred=%.2f to_deferred2=%.2f timers=%.2f tweens=%.2f "
                                    "late=%.2f) draw=%.2f between=%.2f",
                                    ms(sums.before_draw), ms(sums.deferred), ms(sums.deferred2), ms(sums.timers),
                                    ms(sums.tweens), ms(sums.late), ms(sums.draw), ms(sums.between)));
    UtilityFunctions::print("BENCH added/5s ", listed(period_kinds, 12));
    UtilityFunctions::print("BENCH processing ", listed(processing, 14));
    period_kinds.clear();
    // The start and end times stay, so the next intervals are unbroken. The deferred, timer, tween
    // and draw times of the current frame come in after this reset and count towards the next
    // period.
    sums = {};
    report_t = 0;
}
