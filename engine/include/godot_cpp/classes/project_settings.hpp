#pragma once

#include <godot_cpp/core/class_db.hpp>

namespace godot {

class ProjectSettings : public Object {
    GDCLASS(ProjectSettings, Object)

protected:
    static void _bind_methods();

public:
    static ProjectSettings *get_singleton();

    bool has_setting(const String &name) const;
    Variant get_setting(const String &name, const Variant &default_value = Variant()) const;
    Variant get_setting_with_override(const StringName &name) const { return get_setting(name); }
    void set_setting(const String &name, const Variant &value);
    String globalize_path(const String &path) const; // "user://" and "res://" as absolute paths
    String localize_path(const String &path) const;
};

} // namespace godot
