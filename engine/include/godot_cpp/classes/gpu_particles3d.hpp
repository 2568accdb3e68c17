#pragma once

#include <godot_cpp/classes/geometry_instance3d.hpp>

namespace godot {

// Draws nothing. Exists only for code that checks whether a node is of this class.
class GPUParticles3D : public GeometryInstance3D {
    GDCLASS(GPUParticles3D, GeometryInstance3D)

    bool emitting = true;

protected:
    static void _bind_methods();

public:
    void set_emitting(bool on) { emitting = on; }
    bool is_emitting() const { return emitting; }
};

} // namespace godot
