/*
 * Runs the game frame by frame over a tree of nodes below one root window. _start() brings the
 * root into the tree, _run_frame() then does one frame per call and returns false once quit() was
 * called, and _finish() takes everything down. Within a frame the node pass, the timers and the
 * tweens follow each other and share the two time steps kept in TreeState. Deferred calls run
 * between these stages, so that each stage sees what the one before has caused.
 */
#include <godot_cpp/classes/scene_tree.hpp>

#include "engine/core/main_thread.h"
#include "engine/core/monitors.h"
#include "engine/core/names.h"
#include "engine/scene/frame_hooks.h"
#include "engine/scene/tree_state.h"

#include <godot_cpp/classes/window.hpp>

#include <chrono>

namespace engine {

// Each hook used here is tested before its call, so a hook may stay unset.
FrameHooks frame_hooks;
bool headless = false;

namespace {

constexpr double LONGEST_FRAME = 8.0 / 60; // seconds; a longer frame was a hang and only counts as this much

// Layout may defer calls, and deferred calls may need layout; both settle after a few rounds.
void run_deferred() {
    // The limit keeps a call that defers itself again and again from hanging the frame. What is
    // still queued after 16 rounds waits for the next flush.
    for (int round = 0; round < 16; round++) {
        flush_deferred();
        if (frame_hooks.settle_layout) frame_hooks.settle_layout();
        if (!has_deferred()) return;
    }
}

} // namespace

// Deferred calls run before the marked nodes are freed, so they still find those nodes alive. The
// second run handles what the exit of the nodes has deferred in turn.
void settle() {
    run_deferred();
    TreeState::free_marked();
    run_deferred();
}

} // namespace engine

namespace godot {

using engine::frame_hooks;

void SceneTree::_bind_methods() {
    internal::bind_property("paused", &SceneTree::set_pause, "set_pause", &SceneTree::is_paused, "is_paused");
    BIND_BOOL_PROPERTY(SceneTree, auto_accept_quit);
    BIND_BOOL_PROPERTY(SceneTree, quit_on_go_back);
    BIND_PROPERTY(SceneTree, current_scene);
    ClassDB::bind_method(D_METHOD("get_root"), &SceneTree::get_root);
    ADD_PROPERTY(PropertyInfo(Variant::OBJECT, "root", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE), "", "get_root");
    ClassDB::bind_method(D_METHOD("quit", "exit_code"), &SceneTree::quit, DEFVAL(0));
    ClassDB::bind_method(
        D_METHOD("create_timer", "time_sec", "process_always", "process_in_physics", "ignore_time_scale"),
        &SceneTree::create_timer, DEFVAL(true), DEFVAL(false), DEFVAL(false));
    ClassDB::bind_method(D_METHOD("create_tween"), &SceneTree::create_tween);
    ClassDB::bind_method(D_METHOD("get_nodes_in_group", "group"), &SceneTree::get_nodes_in_group);
    ADD_SIGNAL(MethodInfo("process_frame"));
    ADD_SIGNAL(MethodInfo("node_added", PropertyInfo(Variant::OBJECT, "node", PROPERTY_HINT_NODE_TYPE, "Node")));
    ADD_SIGNAL(MethodInfo("on_request_permissions_result", PropertyInfo(Variant::STRING, "permission"),
                          PropertyInfo(Variant::BOOL, "granted")));
}

// Only the first tree becomes the main loop; a later one leaves the existing entry alone, and the
// destructor clears the entry only if it is its own.
SceneTree::SceneTree() : state(std::make_unique<engine::TreeState>()) {
    root = memnew(Window);
    root->is_root = true;
    root->set_name("root");
    if (!engine::monitors().main_loop) engine::monitors().main_loop = this;
}

// Calling _finish() again is harmless, since it returns at once when the root is gone. The main
// loop entry is cleared last, so exit handlers can still find the tree.
SceneTree::~SceneTree() {
    _finish();
    if (engine::monitors().main_loop == this) engine::monitors().main_loop = nullptr;
}

// The scene is kept by ID, not by pointer, so this returns null after the scene was freed.
Node *SceneTree::get_current_scene() const { return static_cast<Node *>(ObjectDB::get_instance(current_scene)); }
void SceneTree::set_current_scene(Node *scene) { current_scene = ObjectID(scene ? scene->get_instance_id() : 0); }

// Ends nothing by itself: the frame in progress runs to its end, and then _run_frame() returns
// false.
void SceneTree::quit(int code) {
    quitting = true;
    exit_code = code;
}

// ---- the frame

void SceneTree::_start() {
    root->enter_tree(this);
    root->get_ready();
}

bool SceneTree::_run_frame(double seconds) {
    const auto begin = std::chrono::steady_clock::now();
    engine::Monitors &monitors = engine::monitors();
    // A hang of 2 s counts as 8/60, about 0.133 s. At a time scale of 0.5 the game then moves on
    // by about 0.067 s. measure() gets the uncapped time, so the frame rate still shows the hang.
    state->real_delta = MIN(seconds, engine::LONGEST_FRAME);
    state->delta = state->real_delta * monitors.time_scale;
    monitors.process_frames++;
    measure(seconds);

    engine::settle(); // runs the calls and the layout that input events have caused

    if (frame_hooks.poll_network) frame_hooks.poll_network();
    emit_signal(ENGINE_NAME("process_frame"));
    engine::run_deferred();

    state->run_pass(state->delta);
    // Nodes that the pass has marked are freed here, before timers and tweens run.
    engine::settle();

    step_timers();
    step_tweens();
    engine::run_deferred();

    if (frame_hooks.update_audio) frame_hooks.update_audio(state->delta);
    // Taken before drawing, so the process time leaves the draw hook out.
    monitors.process_time = std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count();
    if (frame_hooks.draw) frame_hooks.draw();
    return !quitting;
}

// Averages over at least one second of real time: 50 frames in 1.25 s give 40. Until the second is
// full, the old figure stays.
void SceneTree::measure(double seconds) {
    state->measured_seconds += seconds;
    state->measured_frames++;
    if (state->measured_seconds < 1) return;
    engine::monitors().frames_per_second = state->measured_frames / state->measured_seconds;
    state->measured_seconds = 0;
    state->measured_frames = 0;
}

// The root leaves the tree before it is deleted, so exit handlers run while all nodes exist. These
// handlers may mark further nodes, hence the second free_marked().
void SceneTree::_finish() {
    if (!root) return;
    engine::TreeState::free_marked();
    if (root->is_inside_tree()) root->exit_tree();
    memdelete(root);
    root = nullptr;
    engine::TreeState::free_marked();
    state->timers.clear();
    state->tweens.clear();
}

// The nodes hear of the request first and can save their data. Without auto_accept_quit the game
// goes on unless one of them calls quit().
void SceneTree::_request_close() {
    root->propagate_notification(Node::NOTIFICATION_WM_CLOSE_REQUEST);
    if (auto_accept_quit) quit();
}

void SceneTree::_request_go_back() {
    root->propagate_notification(Node::NOTIFICATION_WM_GO_BACK_REQUEST);
    if (quit_on_go_back) quit();
}

// ---- timers and tweens

Ref<SceneTreeTimer> SceneTree::create_timer(double time_sec, bool process_always, bool /* process_in_physics */,
                                            bool ignore_time_scale) {
    // The tree holds a reference until the timer fires, so the caller needn't keep one. A timer
    // made during the node pass already loses this frame's time in step_timers().
    Ref<SceneTreeTimer> timer(memnew(SceneTreeTimer));
    timer->time_left = time_sec;
    timer->process_always = process_always;
    timer->ignore_time_scale = ignore_time_scale;
    state->timers.push_back(timer);
    return timer;
}

void SceneTree::step_timers() {
    const size_t count = state->timers.size(); // timers that a "timeout" handler creates wait for the next frame
    bool any_done = false;
    for (size_t i = 0; i < count; i++) {
        SceneTreeTimer *timer = state->timers[i].ptr();
        if (paused && !timer->process_always) continue;
        timer->time_left -= timer->ignore_time_scale ? state->real_delta : state->delta;
        if (timer->time_left > engine::NO_TIME) continue;
        // The timer is moved out before its signal, because a handler may create timers and so
        // reallocate the list. The empty slot keeps the indexes steady until the loop is over.
        Ref<SceneTreeTimer> due = std::move(state->timers[i]);
        state->timers[i] = Ref<SceneTreeTimer>();
        any_done = true;
        due->emit_signal(ENGINE_NAME("timeout"));
    }
    if (any_done) std::erase_if(state->timers, [](const Ref<SceneTreeTimer> &timer) { return timer.is_null(); });
}

Ref<Tween> SceneTree::create_tween() {
    Ref<Tween> tween(memnew(Tween));
    state->tweens.push_back(tween);
    return tween;
}

void SceneTree::step_tweens() {
    const size_t count = state->tweens.size();
    bool any_over = false;
    for (size_t i = 0; i < count; i++) {
        // A copy of the reference, since a callback may add tweens and move the list. Those new
        // tweens wait for the next frame.
        Ref<Tween> tween = state->tweens[i];
        if (tween->is_valid() && !tween->rests(this)) tween->advance(state->delta);
        any_over |= !tween->is_valid();
    }
    if (any_over) std::erase_if(state->tweens, [](const Ref<Tween> &tween) { return !tween->is_valid(); });
}

TypedArray<Tween> SceneTree::get_processed_tweens() const {
    TypedArray<Tween> list;
    // An ended tween stays in the list until step_tweens() clears it out, so it is skipped here.
    for (const Ref<Tween> &tween : state->tweens)
        if (tween->is_valid()) list.push_back(tween);
    return list;
}

TypedArray<Node> SceneTree::get_nodes_in_group(const StringName &group) const {
    TypedArray<Node> list;
    // Copies the group's own list, so the caller may add or remove members while walking through
    // the result.
    for (Node *node : state->group_in_order(group)) list.push_back(node);
    return list;
}

int64_t SceneTree::get_node_count() const { return engine::monitors().node_count; }

void SceneTreeTimer::_bind_methods() { ADD_SIGNAL(MethodInfo("timeout")); }

} // namespace godot
