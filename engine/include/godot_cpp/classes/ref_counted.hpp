#pragma once

#include <godot_cpp/core/class_db.hpp>

namespace godot {

// Freed when the last reference to it is gone. A Variant, an Array entry or a metadata entry that holds the object
// counts as a reference, too.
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
    bool unreference() { return --references == 0; } // true: no reference is left, so the caller frees the object
    int64_t get_reference_count() const { return references; }
};

} // namespace godot

#include <godot_cpp/classes/ref.hpp>
