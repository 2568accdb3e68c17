#pragma once

#include <godot_cpp/classes/node.hpp>

namespace godot {
class DirectionalLight3D;
class Viewport;
} // namespace godot

using namespace godot;

// Applies the saved quality level, 0 (best) to 3, and on phones lowers the quality by one level whenever the frame rate
// stays too low. It never raises the level. A window without a graphics card gets the lowest level from the start;
// the saved one is kept for a better machine. Source: quality/auto_quality.cpp.
class AutoQuality : public Node {
    GDCLASS(AutoQuality, Node)

public:
    static bool force; // measure the frame rate on every device, not only on phones
    static bool fixed; // keep the saved level, on every device

    DirectionalLight3D *sun = nullptr;
    float warm = 12; // real seconds until the frame rate is measured

    static int level();
    static void fit(Viewport *view, DirectionalLight3D *sun); // applies the level to any viewport; `sun` may be null
    void apply();
    void _ready() override;
    void _process(double delta) override;

protected:
    static void _bind_methods() {}
    void _notification(int what);

private:
    uint64_t window_start = 0; // µs; when the current measurement began
    int frames = 0;            // in the current measurement

    void _start_window();
    void _step_down(double fps);
};
