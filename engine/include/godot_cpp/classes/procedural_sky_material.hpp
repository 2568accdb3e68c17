#pragma once

#include <godot_cpp/classes/material.hpp>

namespace godot {

class ProceduralSkyMaterial : public Material {
    GDCLASS(ProceduralSkyMaterial, Material)

    Color sky_top_color = Color(0.385f, 0.454f, 0.55f);
    Color sky_horizon_color = Color(0.646f, 0.656f, 0.67f);
    Color ground_horizon_color = Color(0.646f, 0.656f, 0.67f);
    Color ground_bottom_color = Color(0.2f, 0.169f, 0.133f);
    float sun_angle_max = 30;

protected:
    static void _bind_methods();

public:
    void set_sky_top_color(const Color &color) { sky_top_color = color; }
    Color get_sky_top_color() const { return sky_top_color; }
    void set_sky_horizon_color(const Color &color) { sky_horizon_color = color; }
    Color get_sky_horizon_color() const { return sky_horizon_color; }
    void set_ground_horizon_color(const Color &color) { ground_horizon_color = color; }
    Color get_ground_horizon_color() const { return ground_horizon_color; }
    void set_ground_bottom_color(const Color &color) { ground_bottom_color = color; }
    Color get_ground_bottom_color() const { return ground_bottom_color; }
    void set_sun_angle_max(float degrees) { sun_angle_max = degrees; } // angle from the sun at which its glow ends
    float get_sun_angle_max() const { return sun_angle_max; }
};

} // namespace godot
