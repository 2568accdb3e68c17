#pragma once

#include <godot_cpp/classes/resource.hpp>

namespace godot {

// No format can be written: everything that the game keeps, it writes as JSON or bytes.
class ResourceSaver : public Object {
    GDCLASS(ResourceSaver, Object)

protected:
    static void _bind_methods();

public:
    static ResourceSaver *get_singleton();
    Error save(const Ref<Resource> &resource, const String &path = "", uint32_t flags = 0); // ERR_UNAVAILABLE
};

} // namespace godot
