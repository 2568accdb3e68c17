#pragma once

#include <godot_cpp/core/class_db.hpp>

namespace godot {

class IP : public Object {
    GDCLASS(IP, Object)

protected:
    static void _bind_methods();

public:
    static IP *get_singleton();

    // The addresses of all interfaces that are up, read anew on each call. The one that leads to other networks comes
    // first.
    PackedStringArray get_local_addresses() const;
};

} // namespace godot
