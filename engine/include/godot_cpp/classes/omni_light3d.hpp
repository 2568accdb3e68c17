#pragma once

#include <godot_cpp/classes/light3d.hpp>

namespace godot {

class OmniLight3D : public Light3D {
    GDCLASS(OmniLight3D, Light3D)

protected:
    static void _bind_methods();

public:
    AABB get_aabb() const override;
};

} // namespace godot
