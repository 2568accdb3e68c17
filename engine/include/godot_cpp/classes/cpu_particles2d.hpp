#pragma once

#include <godot_cpp/classes/canvas_item.hpp>

#include <vector>

namespace godot {

// Particles that fly over the interface. Once emitted, they no longer move with the emitter.
class CPUParticles2D : public CanvasItem {
    GDCLASS(CPUParticles2D, CanvasItem)

public:
    enum Parameter { PARAM_INITIAL_LINEAR_VELOCITY = 0, PARAM_SCALE = 8, PARAM_MAX = 12 };
    enum EmissionShape { EMISSION_SHAPE_POINT, EMISSION_SHAPE_SPHERE };

private:
    struct Particle {
        Vector2 position; // in canvas coordinates
        Vector2 velocity;
        float scale = 1;
        float age = 0;
        bool alive = false;
    };
    std::vector<Particle> particles;
    Vector2 position;
    Vector2 direction{1, 0};
    Vector2 gravity{0, 980};
    Color color{1, 1, 1, 1};
    Ref<Texture2D> texture;
    float velocity_min = 0, velocity_max = 0;
    float scale_min = 1, scale_max = 1;
    float spread = 45; // degrees to each side
    float emission_sphere_radius = 1;
    float explosiveness = 0;
    double lifetime = 1;
    double clock = 0; // seconds since the emission cycle began
    EmissionShape emission_shape = EMISSION_SHAPE_POINT;
    int amount = 8;
    bool one_shot = false;
    bool emitting = true;

    void _birth(Particle &particle, const Transform2D &place);
    void _draw_particles();

protected:
    static void _bind_methods();
    void _notification(int what);
    void _process_internal(double delta) override;

public:
    Transform2D get_transform() const override { return Transform2D({1, 0}, {0, 1}, position); }

    void set_position(const Vector2 &place);
    Vector2 get_position() const { return position; }
    void set_emitting(bool on); // a one-shot emitter stops by itself; true starts it again
    bool is_emitting() const { return emitting; }
    void restart();
    void set_amount(int count);
    int get_amount() const { return amount; }
    void set_lifetime(double seconds);
    double get_lifetime() const { return lifetime; }
    void set_one_shot(bool on) { one_shot = on; }
    bool get_one_shot() const { return one_shot; }
    void set_explosiveness_ratio(float ratio) { explosiveness = ratio; } // 1: all particles start at once
    float get_explosiveness_ratio() const { return explosiveness; }
    void set_direction(const Vector2 &way) { direction = way; }
    Vector2 get_direction() const { return direction; }
    void set_spread(float degrees) { spread = degrees; }
    float get_spread() const { return spread; }
    void set_gravity(const Vector2 &px_s2) { gravity = px_s2; }
    Vector2 get_gravity() const { return gravity; }
    void set_param_min(Parameter parameter, float value);
    float get_param_min(Parameter parameter) const;
    void set_param_max(Parameter parameter, float value);
    float get_param_max(Parameter parameter) const;
    void set_initial_velocity_min(float px_s) { velocity_min = px_s; }
    float get_initial_velocity_min() const { return velocity_min; }
    void set_initial_velocity_max(float px_s) { velocity_max = px_s; }
    float get_initial_velocity_max() const { return velocity_max; }
    void set_scale_amount_min(float factor) { scale_min = factor; }
    float get_scale_amount_min() const { return scale_min; }
    void set_scale_amount_max(float factor) { scale_max = factor; }
    float get_scale_amount_max() const { return scale_max; }
    void set_color(const Color &new_color) { color = new_color; }
    Color get_color() const { return color; }
    void set_texture(const Ref<Texture2D> &new_texture) { texture = new_texture; }
    Ref<Texture2D> get_texture() const { return texture; }
    void set_emission_shape(EmissionShape shape) { emission_shape = shape; }
    EmissionShape get_emission_shape() const { return emission_shape; }
    void set_emission_sphere_radius(float px) { emission_sphere_radius = px; }
    float get_emission_sphere_radius() const { return emission_sphere_radius; }
};

} // namespace godot
