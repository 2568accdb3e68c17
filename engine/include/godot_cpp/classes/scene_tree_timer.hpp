#pragma once

#include <godot_cpp/classes/ref_counted.hpp>

namespace godot {

// The tree keeps the timer alive until it has emitted "timeout".
class SceneTreeTimer : public RefCounted {
    GDCLASS(SceneTreeTimer, RefCounted)
    friend class SceneTree;

    double time_left = 0;
    bool process_always = true;
    bool ignore_time_scale = false;

protected:
    static void _bind_methods();
};

} // namespace godot
