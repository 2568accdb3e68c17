#include "src/game/puffs.h"

#include "src/game/models.h"

#include <godot_cpp/classes/sphere_mesh.hpp>

CPUParticles3D *Puffs::add_to(Node3D *parent, const Vector3 &at) const {
    Ref<SphereMesh> ball(memnew(SphereMesh));
    ball->set_radius(radius);
    ball->set_height(2 * radius);
    ball->set_radial_segments(6);
    ball->set_rings(3);

    CPUParticles3D *emitter = memnew(CPUParticles3D);
    emitter->set_emitting(false);
    emitter->set_amount(amount);
    emitter->set_lifetime(lifetime_s);
    emitter->set_direction(Vector3(0, 1, 0));
    emitter->set_spread(spread_deg);
    emitter->set_param_min(CPUParticles3D::PARAM_INITIAL_LINEAR_VELOCITY, speed.x);
    emitter->set_param_max(CPUParticles3D::PARAM_INITIAL_LINEAR_VELOCITY, speed.y);
    emitter->set_gravity(gravity);
    emitter->set_param_min(CPUParticles3D::PARAM_SCALE, scale.x);
    emitter->set_param_max(CPUParticles3D::PARAM_SCALE, scale.y);
    emitter->set_mesh(ball);
    emitter->set_material_override(Models::mat(color, 1, true));
    emitter->set_cast_shadows_setting(GeometryInstance3D::SHADOW_CASTING_SETTING_OFF);
    emitter->set_position(at);
    parent->add_child(emitter);
    return emitter;
}
