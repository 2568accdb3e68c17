#pragma once

#include <godot_cpp/classes/node.hpp>

namespace godot {
class DirectionalLight3D;
}

using namespace godot;

// Applies the saved quality level, 0 (best) to 3, and on phones takes the next one whenever the frame rate stays too
// low. It never goes back by itself. Source: quality/auto_quality.cpp.
class AutoQuality : public Node {
    GDCLASS(AutoQuality, Node)

public:
    static bool force; // measure on every device
    static bool fixed; // never measure

    DirectionalLight3D *sun = nullptr;
    float warm = 12; // real seconds before frames count

    void apply();
    void _ready() override;
    void _process(double delta) override;

protected:
    static void _bind_methods() {}
    void _notification(int what);

private:
    uint64_t window_start = 0; // µs
    int frames = 0;            // in this window

    void _start_window();
    void _step_down(double fps);
};
