#pragma once

#include <godot_cpp/core/class_db.hpp>

namespace godot {

class IP : public Object {
    GDCLASS(IP, Object)

protected:
    static void _bind_methods();

public:
    static IP *get_singleton();

    // The addresses of all network interfaces that are up, read anew on each call. The address of the default route
    // comes first.
    PackedStringArray get_local_addresses() const;
};

} // namespace godot
