#pragma once

#include <godot_cpp/classes/curve.hpp>
#include <godot_cpp/classes/geometry_instance3d.hpp>
#include <godot_cpp/classes/gradient.hpp>
#include <godot_cpp/classes/mesh.hpp>

namespace godot {

// Particles on ballistic paths. Each position is computed from the particle's age, so the emitter only counts time;
// particles are created and placed when they are about to be drawn.
class CPUParticles3D : public GeometryInstance3D {
    GDCLASS(CPUParticles3D, GeometryInstance3D)

public:
    enum Parameter {
        PARAM_INITIAL_LINEAR_VELOCITY = 0, // m/s
        PARAM_ANGULAR_VELOCITY = 1,        // degrees per second
        PARAM_SCALE = 8,
        PARAM_MAX = 12,
    };
    enum ParticleFlags { PARTICLE_FLAG_ALIGN_Y_TO_VELOCITY, PARTICLE_FLAG_ROTATE_Y, PARTICLE_FLAG_MAX };
    enum EmissionShape { EMISSION_SHAPE_POINT = 0, EMISSION_SHAPE_SPHERE = 1, EMISSION_SHAPE_BOX = 3 };

private:
    struct Swarm;
    std::unique_ptr<Swarm> swarm;
    Ref<Mesh> mesh;
    Ref<Curve> scale_curve;
    Ref<Gradient> color_initial_ramp;
    Vector3 direction{1, 0, 0}, gravity{0, -9.8f, 0};
    Vector3 emission_box_extents{1, 1, 1};
    float param_min[PARAM_MAX] = {}, param_max[PARAM_MAX] = {};
    float spread = 45; // degrees
    float emission_sphere_radius = 1;
    float explosiveness = 0;
    double lifetime = 1, preprocess = 0;
    int amount = 8;
    EmissionShape emission_shape = EMISSION_SHAPE_POINT;
    bool emitting = true, one_shot = false, local_coords = false, rotate_y = false;

    void begin();
    void begin_cycle();
    void bear_particles();
    void bear_particle(const Transform3D &place, double born);
    void write_instances();
    AABB measure_reach(const Transform3D &place) const;
    void update_box();
    template <typename T> void change_reach(T &setting, const T &value);

protected:
    static void _bind_methods();
    void _enter_world() override;
    void _on_moved() override;
    void _custom_aabb_changed() override;
    void _process_internal(double delta) override;

public:
    CPUParticles3D();
    ~CPUParticles3D() override;

    AABB get_aabb() const override { return AABB(); } // empty, so that pictures of models aren't framed around smoke

    // When the emitter is switched off, its living particles stay until the end of their lives. A one-shot emitter
    // switches itself off after its cycle; switching it on again starts a new burst.
    void set_emitting(bool on);
    bool is_emitting() const { return emitting; }
    void restart(); // drops living particles

    void set_amount(int count);
    int get_amount() const { return amount; }
    void set_lifetime(double seconds);
    double get_lifetime() const { return lifetime; }
    void set_one_shot(bool on);
    bool get_one_shot() const { return one_shot; }
    // Starts as if the emitter had already run that long.
    void set_pre_process_time(double seconds) { preprocess = seconds; }
    double get_pre_process_time() const { return preprocess; }
    void set_explosiveness_ratio(float ratio); // 1: all particles start at once
    float get_explosiveness_ratio() const { return explosiveness; }
    void set_use_local_coordinates(bool on); // off: living particles don't move with the emitter
    bool get_use_local_coordinates() const { return local_coords; }
    void set_mesh(const Ref<Mesh> &new_mesh);
    Ref<Mesh> get_mesh() const { return mesh; }

    void set_direction(const Vector3 &way); // turns with the emitter
    Vector3 get_direction() const { return direction; }
    void set_spread(float degrees); // largest angle between a particle's initial velocity and `direction`
    float get_spread() const { return spread; }
    void set_gravity(const Vector3 &m_s2); // in world axes
    Vector3 get_gravity() const { return gravity; }
    void set_param_min(Parameter parameter, float value);
    float get_param_min(Parameter parameter) const;
    void set_param_max(Parameter parameter, float value);
    float get_param_max(Parameter parameter) const;
    // Sets the scale over a particle's life. `parameter` can only be PARAM_SCALE.
    void set_param_curve(Parameter parameter, const Ref<Curve> &curve);
    Ref<Curve> get_param_curve(Parameter parameter) const;
    void set_particle_flag(ParticleFlags flag, bool on); // only PARTICLE_FLAG_ROTATE_Y is supported
    bool get_particle_flag(ParticleFlags flag) const;

    void set_emission_shape(EmissionShape shape);
    EmissionShape get_emission_shape() const { return emission_shape; }
    void set_emission_sphere_radius(float metres);
    float get_emission_sphere_radius() const { return emission_sphere_radius; }
    void set_emission_box_extents(const Vector3 &half_sizes);
    Vector3 get_emission_box_extents() const { return emission_box_extents; }
    void set_color_initial_ramp(const Ref<Gradient> &ramp) { color_initial_ramp = ramp; } // one colour per particle
    Ref<Gradient> get_color_initial_ramp() const { return color_initial_ramp; }
};

} // namespace godot
