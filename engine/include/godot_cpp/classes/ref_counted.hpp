#pragma once

#include <godot_cpp/core/class_db.hpp>

namespace godot {

// Freed with its last reference; a Variant, Array or metadata entry counts as one.
class RefCounted : public Object {
    GDCLASS(RefCounted, Object)

    uint32_t references = 0;

protected:
    static void _bind_methods() {}

public:
    bool reference() {
        references++;
        return true;
    }
    bool unreference() { return --references == 0; } // true: the caller frees the object
    int64_t get_reference_count() const { return references; }
};

} // namespace godot

#include <godot_cpp/classes/ref.hpp>
