#pragma once

#include <godot_cpp/classes/resource.hpp>

namespace godot {

class Translation : public Resource {
    GDCLASS(Translation, Resource)

    String locale = "en";

protected:
    static void _bind_methods();

public:
    void set_locale(const String &new_locale) { locale = new_locale; }
    String get_locale() const { return locale; }
    // Returns an empty name if the text has no translation.
    virtual StringName _get_message(const StringName & /* source */, const StringName & /* context */) const {
        return StringName();
    }
};

} // namespace godot
