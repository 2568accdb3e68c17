#pragma once

#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/classes/sky.hpp>

namespace godot {

class Environment : public Resource {
    GDCLASS(Environment, Resource)

public:
    enum BGMode { BG_CLEAR_COLOR, BG_COLOR, BG_SKY };
    enum AmbientSource { AMBIENT_SOURCE_BG, AMBIENT_SOURCE_DISABLED, AMBIENT_SOURCE_COLOR, AMBIENT_SOURCE_SKY };
    enum ToneMapper { TONE_MAPPER_LINEAR };

private:
    BGMode background = BG_CLEAR_COLOR;
    AmbientSource ambient_source = AMBIENT_SOURCE_BG;
    ToneMapper tonemapper = TONE_MAPPER_LINEAR;
    Color bg_color = Color(0, 0, 0);
    Color ambient_light_color = Color(0, 0, 0);
    float ambient_light_energy = 1;
    Ref<Sky> sky;
    bool fog_enabled = false;
    Color fog_light_color = Color(0.518f, 0.553f, 0.608f);
    float fog_density = 0.01f;

protected:
    static void _bind_methods();

public:
    void set_background(BGMode mode) { background = mode; }
    BGMode get_background() const { return background; }
    void set_bg_color(const Color &color) { bg_color = color; }
    Color get_bg_color() const { return bg_color; }
    void set_sky(const Ref<Sky> &new_sky) { sky = new_sky; }
    Ref<Sky> get_sky() const { return sky; }

    void set_ambient_source(AmbientSource source) { ambient_source = source; }
    AmbientSource get_ambient_source() const { return ambient_source; }
    void set_ambient_light_color(const Color &color) { ambient_light_color = color; }
    Color get_ambient_light_color() const { return ambient_light_color; }
    void set_ambient_light_energy(float energy) { ambient_light_energy = energy; }
    float get_ambient_light_energy() const { return ambient_light_energy; }

    void set_tonemapper(ToneMapper mapper) { tonemapper = mapper; }
    ToneMapper get_tonemapper() const { return tonemapper; }

    void set_fog_enabled(bool on) { fog_enabled = on; }
    bool is_fog_enabled() const { return fog_enabled; }
    void set_fog_light_color(const Color &color) { fog_light_color = color; }
    Color get_fog_light_color() const { return fog_light_color; }
    void set_fog_density(float density) { fog_density = density; } // fraction of the light lost per metre
    float get_fog_density() const { return fog_density; }
};

} // namespace godot
