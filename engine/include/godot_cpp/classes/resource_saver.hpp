#pragma once

#include <godot_cpp/classes/resource.hpp>

namespace godot {

// Saves nothing: the game writes all its files itself, as JSON or bytes.
class ResourceSaver : public Object {
    GDCLASS(ResourceSaver, Object)

protected:
    static void _bind_methods();

public:
    static ResourceSaver *get_singleton();
    Error save(const Ref<Resource> &resource, const String &path = "", uint32_t flags = 0); // always ERR_UNAVAILABLE
};

} // namespace godot
