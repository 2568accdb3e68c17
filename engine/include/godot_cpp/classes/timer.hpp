#pragma once

#include <godot_cpp/classes/node.hpp>

namespace godot {

// Emits "timeout" every `wait_time` seconds, or only once. Counts down only while the node is processed.
class Timer : public Node {
    GDCLASS(Timer, Node)

    double wait_time = 1;
    double time_left = 0;
    bool running = false;
    bool one_shot = false;
    bool autostart = false;

protected:
    static void _bind_methods();
    void _notification(int what);
    void _process_internal(double delta) override;

public:
    void set_wait_time(double seconds);
    double get_wait_time() const { return wait_time; }
    void set_one_shot(bool on) { one_shot = on; }
    bool is_one_shot() const { return one_shot; }
    void set_autostart(bool on) { autostart = on; } // starts when the node is ready
    bool has_autostart() const { return autostart; }
    void start(double seconds = -1); // above 0: also sets the wait time
    void stop();
    bool is_stopped() const { return !running; }
};

} // namespace godot
