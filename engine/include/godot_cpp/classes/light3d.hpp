#pragma once

#include <godot_cpp/classes/visual_instance3d.hpp>

namespace godot {

// What all lights have in common. A light with a direction shines along its node's -z axis.
class Light3D : public VisualInstance3D {
    GDCLASS(Light3D, VisualInstance3D)

public:
    enum Param {
        PARAM_ENERGY = 0,
        PARAM_RANGE = 4,
        PARAM_ATTENUATION = 6,
        PARAM_SHADOW_MAX_DISTANCE = 9,
        PARAM_SHADOW_OPACITY = 17,
        PARAM_MAX = 21,
    };

private:
    Color color = Color(1, 1, 1);
    float params[PARAM_MAX] = {};
    bool shadow = false;
    uint32_t cull_mask = 0xFFFFFFFF;

protected:
    static void _bind_methods();
    void _enter_world() override;
    void _exit_world() override;

public:
    Light3D();
    ~Light3D() override;

    void set_color(const Color &new_color) { color = new_color; }
    Color get_color() const { return color; }
    void set_param(Param param, float value);
    float get_param(Param param) const;
    void set_shadow(bool on) { shadow = on; }
    bool has_shadow() const { return shadow; }
    void set_cull_mask(uint32_t mask) { cull_mask = mask; } // the visual layers that the light reaches
    uint32_t get_cull_mask() const { return cull_mask; }
};

} // namespace godot
