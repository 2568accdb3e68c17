#pragma once

#include <godot_cpp/classes/resource.hpp>

namespace godot {

class ResourceLoader : public Object {
    GDCLASS(ResourceLoader, Object)

protected:
    static void _bind_methods();

public:
    enum CacheMode { CACHE_MODE_IGNORE, CACHE_MODE_REUSE, CACHE_MODE_REPLACE };

    static ResourceLoader *get_singleton();

    // Returns the same object for the same path during the whole run. A missing or damaged file gives null and an error
    // line.
    Ref<Resource> load(const String &path, const String &type_hint = "", CacheMode cache_mode = CACHE_MODE_REUSE);
    bool exists(const String &path, const String &type_hint = "");
    bool has_cached(const String &path);
};

} // namespace godot
