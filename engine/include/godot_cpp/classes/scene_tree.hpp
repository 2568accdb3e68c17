#pragma once

#include <godot_cpp/classes/main_loop.hpp>
#include <godot_cpp/classes/ref_counted.hpp>
#include <godot_cpp/variant/typed_array.hpp>

#include <memory>

namespace engine {
struct TreeState;
}

namespace godot {

class Node;
class SceneTreeTimer;
class Tween;
class Window;

class SceneTree : public MainLoop {
    GDCLASS(SceneTree, MainLoop)
    friend class Node;
    friend struct engine::TreeState;

    std::unique_ptr<engine::TreeState> state;
    Window *root = nullptr;
    ObjectID current_scene;
    bool paused = false;
    bool quitting = false;
    bool auto_accept_quit = true;
    bool quit_on_go_back = true;
    int exit_code = 0;

    void step_timers();
    void step_tweens();
    void measure(double seconds);

protected:
    static void _bind_methods();

public:
    SceneTree(); // makes the root, which enters the tree in _start()
    ~SceneTree() override;

    Window *get_root() const { return root; }
    Node *get_current_scene() const;
    void set_current_scene(Node *scene);
    void set_pause(bool on) { paused = on; } // takes effect at once, also for nodes still to be processed in this frame
    bool is_paused() const { return paused; }
    void set_auto_accept_quit(bool on) { auto_accept_quit = on; }
    bool is_auto_accept_quit() const { return auto_accept_quit; }
    void set_quit_on_go_back(bool on) { quit_on_go_back = on; }
    bool is_quit_on_go_back() const { return quit_on_go_back; }
    void quit(int exit_code = 0); // only sets a flag; the program ends after the current frame

    Ref<SceneTreeTimer> create_timer(double time_sec, bool process_always = true, bool process_in_physics = false,
                                     bool ignore_time_scale = false);
    Ref<Tween> create_tween(); // not bound to a node; pauses with the tree
    TypedArray<Tween> get_processed_tweens() const;
    TypedArray<Node> get_nodes_in_group(const StringName &group) const; // in tree order
    int64_t get_node_count() const;

    // --- for the program and for tests
    void _start(); // the root enters the tree; nodes added to it before become ready in child order
    // Runs one frame. Call it after the system's events were delivered; `seconds` is the real time since the last
    // frame. Returns false when the program should end.
    bool _run_frame(double seconds);
    void _finish();          // the root leaves the tree, then all nodes are destroyed
    void _request_close();   // the window's close button
    void _request_go_back(); // a phone's back button
    int _get_exit_code() const { return exit_code; }
    engine::TreeState &_state() { return *state; }
};

} // namespace godot
