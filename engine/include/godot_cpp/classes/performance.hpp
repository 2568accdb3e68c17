#pragma once

#include <godot_cpp/core/class_db.hpp>

namespace godot {

class Performance : public Object {
    GDCLASS(Performance, Object)

protected:
    static void _bind_methods();

public:
    enum Monitor {
        TIME_FPS,
        TIME_PROCESS,         // seconds
        TIME_PHYSICS_PROCESS, // seconds
        MEMORY_STATIC,
        OBJECT_COUNT,
        OBJECT_NODE_COUNT,
        RENDER_TOTAL_OBJECTS_IN_FRAME,
        RENDER_TOTAL_PRIMITIVES_IN_FRAME,
        RENDER_TOTAL_DRAW_CALLS_IN_FRAME,
        MONITOR_MAX,
    };

    static Performance *get_singleton();
    double get_monitor(Monitor monitor) const;
};

} // namespace godot
