#include <engine/render/viewport_render.h>

#include <godot_cpp/classes/procedural_sky_material.hpp>
#include <godot_cpp/classes/viewport.hpp>
#include <godot_cpp/classes/world_environment.hpp>

#include <algorithm>

namespace godot {

void Environment::_bind_methods() {
    BIND_PROPERTY_AS(Environment, "background_mode", set_background, get_background);
    BIND_PROPERTY_AS(Environment, "background_color", set_bg_color, get_bg_color);
    BIND_PROPERTY(Environment, sky);
    BIND_PROPERTY_AS(Environment, "ambient_light_source", set_ambient_source, get_ambient_source);
    BIND_PROPERTY(Environment, ambient_light_color);
    BIND_PROPERTY(Environment, ambient_light_energy);
    BIND_PROPERTY_AS(Environment, "tonemap_mode", set_tonemapper, get_tonemapper);
    BIND_BOOL_PROPERTY(Environment, fog_enabled);
    BIND_PROPERTY(Environment, fog_light_color);
    BIND_PROPERTY(Environment, fog_density);
}

void Sky::_bind_methods() { BIND_PROPERTY_AS(Sky, "sky_material", set_material, get_material); }

void ProceduralSkyMaterial::_bind_methods() {
    BIND_PROPERTY(ProceduralSkyMaterial, sky_top_color);
    BIND_PROPERTY(ProceduralSkyMaterial, sky_horizon_color);
    BIND_PROPERTY(ProceduralSkyMaterial, ground_horizon_color);
    BIND_PROPERTY(ProceduralSkyMaterial, ground_bottom_color);
    BIND_PROPERTY(ProceduralSkyMaterial, sun_angle_max);
}

// All WorldEnvironment nodes in the tree. Which one belongs to a world is looked up each time, not remembered: there
// are only a few, and a node's viewport may switch to another world.
static std::vector<WorldEnvironment *> &environments() {
    static auto &environments = *new std::vector<WorldEnvironment *>;
    return environments;
}

void WorldEnvironment::_notification(int what) {
    if (what == NOTIFICATION_ENTER_TREE)
        environments().push_back(this);
    else if (what == NOTIFICATION_EXIT_TREE)
        environments().erase(std::find(environments().begin(), environments().end(), this));
}

void WorldEnvironment::_bind_methods() { BIND_PROPERTY(WorldEnvironment, environment); }

} // namespace godot

namespace engine {

godot::Environment *get_environment(godot::Viewport *world_viewport) {
    for (godot::WorldEnvironment *node : godot::environments())
        if (node->get_viewport()->_get_world_viewport() == world_viewport && node->get_environment().is_valid())
            return node->get_environment().ptr();
    return nullptr;
}

} // namespace engine
