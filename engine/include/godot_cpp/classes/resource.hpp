#pragma once

#include <godot_cpp/classes/ref_counted.hpp>

namespace godot {

class Resource : public RefCounted {
    GDCLASS(Resource, RefCounted)

    String name;
    String path;

protected:
    static void _bind_methods();

public:
    void set_name(const String &new_name) { name = new_name; }
    String get_name() const { return name; }
    void set_path(const String &new_path) { path = new_path; } // called by the resource loader
    String get_path() const { return path; }                   // "" for resources that were created in code

    // Copies the object with its stored properties; sub-resources are shared unless `deep`.
    virtual Ref<Resource> duplicate(bool deep = false) const;
    void emit_changed();
};

} // namespace godot
