#pragma once

#include <godot_cpp/core/class_db.hpp>

namespace godot {

class ProjectSettings : public Object {
    GDCLASS(ProjectSettings, Object)

protected:
    static void _bind_methods();

public:
    static ProjectSettings *get_singleton();

    Variant get_setting(const String &name, const Variant &default_value = Variant()) const;
    void set_setting(const String &name, const Variant &value);
    String globalize_path(const String &path) const; // "user://" and "res://" as absolute paths
};

} // namespace godot
