/*
 * Holds the settings of lights and keeps each light in its world's list for as long as it belongs
 * to that world. The numeric settings share one array, `params`, behind set_param() and
 * get_param(); the classes publish the ones they use as properties.
 */
#include <engine/render/world_3d.h>

#include <godot_cpp/classes/directional_light3d.hpp>
#include <godot_cpp/classes/omni_light3d.hpp>

#include <algorithm>

namespace godot {

Light3D::Light3D() {
    params[PARAM_ENERGY] = 1;
    params[PARAM_RANGE] = 5;
    params[PARAM_ATTENUATION] = 1;
    params[PARAM_SHADOW_MAX_DISTANCE] = 100;
    params[PARAM_SHADOW_OPACITY] = 1;
}
Light3D::~Light3D() = default;

void Light3D::_enter_world() {
    // The base class goes first: the next line uses the instance's world without a null check.
    VisualInstance3D::_enter_world();
    _get_instance().get_world()->lights.push_back(this);
}

void Light3D::_exit_world() {
    // Leaves the list before the base class runs, while the instance can still tell its world. The
    // other lights keep their order.
    if (engine::World3D *world = _get_instance().get_world())
        world->lights.erase(std::remove(world->lights.begin(), world->lights.end(), this), world->lights.end());
    VisualInstance3D::_exit_world();
}

void Light3D::set_param(Param param, float value) {
    ERR_FAIL_INDEX(param, PARAM_MAX);
    params[param] = value;
}

float Light3D::get_param(Param param) const {
    ERR_FAIL_INDEX_V(param, PARAM_MAX, 0);
    return params[param];
}

// `param` is the property's index, which is passed to set_param() and get_param() as their first
// argument, so one pair of methods serves all these properties.
static void add_param(const StringName &class_name, const char *name, Light3D::Param param) {
    ClassDB::add_property(class_name, PropertyInfo(Variant::FLOAT, name), "set_param", "get_param", param);
}

void Light3D::_bind_methods() {
    BIND_PROPERTY_AS(Light3D, "light_color", set_color, get_color);
    BIND_PROPERTY_AS(Light3D, "shadow_enabled", set_shadow, has_shadow);
    BIND_PROPERTY_AS(Light3D, "light_cull_mask", set_cull_mask, get_cull_mask);
    ClassDB::bind_method(D_METHOD("set_param", "param", "value"), &Light3D::set_param);
    ClassDB::bind_method(D_METHOD("get_param", "param"), &Light3D::get_param);
    add_param(get_class_static(), "light_energy", PARAM_ENERGY);
    add_param(get_class_static(), "shadow_opacity", PARAM_SHADOW_OPACITY);
}

void DirectionalLight3D::_bind_methods() {
    BIND_PROPERTY_AS(DirectionalLight3D, "directional_shadow_mode", set_shadow_mode, get_shadow_mode);
    add_param(get_class_static(), "directional_shadow_max_distance", PARAM_SHADOW_MAX_DISTANCE);
}

AABB OmniLight3D::get_aabb() const {
    float range = get_param(PARAM_RANGE);
    // A cube around the light: range 5 gives the corner (-5, -5, -5) and sides of 10.
    return AABB(Vector3(-range, -range, -range), Vector3(range, range, range) * 2);
}

void OmniLight3D::_bind_methods() {
    add_param(get_class_static(), "omni_range", PARAM_RANGE);
    add_param(get_class_static(), "omni_attenuation", PARAM_ATTENUATION);
}

} // namespace godot
