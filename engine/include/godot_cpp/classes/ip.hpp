#pragma once

#include <godot_cpp/core/class_db.hpp>

namespace godot {

class IP : public Object {
    GDCLASS(IP, Object)

protected:
    static void _bind_methods();

public:
    static IP *get_singleton();

    PackedStringArray get_local_addresses() const; // of all interfaces that are up, read anew on each call
};

} // namespace godot
