#pragma once

#include "src/game/held.h"

#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/variant/array.hpp>

namespace godot {
class Control;
class Label;
class Node3D;
class Panel;
class TextureRect;
} // namespace godot

using namespace godot;

class World;

// Covers the old screen while the farm is prepared, a little in every frame, then frees itself.
// Signal "build_world": the models are ready, make the farm now.
// Source: shell/loading.cpp.
class Loading : public CanvasLayer {
    GDCLASS(Loading, CanvasLayer)

public:
    static const Loading *open; // null: no loading screen is shown
    static const Array &TIPS();

    Array jobs; // callables
    int next = 0;
    int total = 1;
    float shown = 0; // filled part of the bar, 0 to 1
    int state = 0;
    int frames = 0;
    float base = 0; // filled part of the bar when the farm begins to be built
    Panel *bar_fill = nullptr;
    Label *label = nullptr;
    TextureRect *star = nullptr;
    Control *root = nullptr;
    Held<World> built;   // the new farm, which is passed to rehearse()
    Held<Node3D> specks; // tiny models from rehearse(): once shown, their shaders get compiled
    int specks_shown = 0;

    void _ready() override;
    void _process(double delta) override;
    void _exit_tree() override;

    void _card();
    void _plan();
    bool _step();
    bool _rehearse();
    float _target() const;
    void _draw_bar();

protected:
    static void _bind_methods();
};
