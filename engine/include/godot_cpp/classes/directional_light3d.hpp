#pragma once

#include <godot_cpp/classes/light3d.hpp>

namespace godot {

class DirectionalLight3D : public Light3D {
    GDCLASS(DirectionalLight3D, Light3D)

public:
    enum ShadowMode { SHADOW_ORTHOGONAL }; // a single shadow map

private:
    ShadowMode shadow_mode = SHADOW_ORTHOGONAL;

protected:
    static void _bind_methods();

public:
    void set_shadow_mode(ShadowMode mode) { shadow_mode = mode; }
    ShadowMode get_shadow_mode() const { return shadow_mode; }
};

} // namespace godot
