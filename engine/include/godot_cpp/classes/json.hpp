#pragma once

#include <godot_cpp/classes/resource.hpp>

namespace godot {

// Parsed numbers are floats, and parsed keys are Strings. parse() prints no errors: invalid text from outside isn't the
// game's fault.
class JSON : public Resource {
    GDCLASS(JSON, Resource)

    Variant data;

protected:
    static void _bind_methods();

public:
    static String stringify(const Variant &value, const String &indent = String(), bool sort_keys = true,
                            bool full_precision = false);
    static Variant parse_string(const String &text); // invalid text returns nil and logs an error

    Error parse(const String &text, bool keep_text = false);
    Variant get_data() const { return data; }
    void set_data(const Variant &value) { data = value; }
};

} // namespace godot
