#pragma once

#include <godot_cpp/core/class_db.hpp>

namespace godot {

class IP : public Object {
    GDCLASS(IP, Object)

protected:
    static void _bind_methods();

public:
    static IP *get_singleton();

    // Of all interfaces that are up, read anew on each call; first that of the way out of this machine.
    PackedStringArray get_local_addresses() const;
};

} // namespace godot
