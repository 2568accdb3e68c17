#pragma once

#include <godot_cpp/core/class_db.hpp>

namespace godot {

class Geometry2D : public Object {
    GDCLASS(Geometry2D, Object)

protected:
    static void _bind_methods();

public:
    static Geometry2D *get_singleton();

    // Returns three indexes for each triangle. The triangles have a positive area, whatever the outline's winding.
    // Repeated points and zero-width spikes do no harm; crossing edges or fewer than 3 points give an empty list.
    PackedInt32Array triangulate_polygon(const PackedVector2Array &outline) const;
};

} // namespace godot
