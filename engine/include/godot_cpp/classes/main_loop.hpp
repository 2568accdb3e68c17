#pragma once

#include <godot_cpp/core/class_db.hpp>

namespace godot {

class MainLoop : public Object {
    GDCLASS(MainLoop, Object)

protected:
    static void _bind_methods() {}
};

} // namespace godot
