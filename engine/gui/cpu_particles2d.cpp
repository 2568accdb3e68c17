/*
 * Simulates and draws the particles of a 2D emitter on the CPU. _process_internal runs a clock
 * through a cycle as long as the lifetime, lets _birth start each slot of `particles` when its
 * moment comes, and ages and moves the living ones; _draw_particles then paints them at the redraw
 * it queued. Positions and velocities are kept in global space, so a moving emitter leaves its
 * particles behind. Processing switches itself off once emission has ended and no particle lives,
 * and set_emitting(true) switches it on again.
 */
#include <godot_cpp/classes/cpu_particles2d.hpp>

#include <engine/gui/canvas_picture.h>

namespace godot {

namespace {

// A separate generator, so that particles never use up the game's random numbers.
float random_between(float from, float to) {
    // The state must never become 0, since these shifts would then yield 0 for good. All emitters
    // draw from this one sequence, which starts the same in every run.
    static uint32_t state = 0x9E3779B9;
    state ^= state << 13;
    state ^= state >> 17;
    state ^= state << 5;
    return from + (to - from) * float(state >> 8) / float(1 << 24);
}

} // namespace

void CPUParticles2D::_bind_methods() {
    BIND_PROPERTY(CPUParticles2D, position);
    BIND_PROPERTY(CPUParticles2D, amount);
    BIND_PROPERTY(CPUParticles2D, lifetime);
    BIND_PROPERTY(CPUParticles2D, one_shot);
    BIND_PROPERTY_AS(CPUParticles2D, "explosiveness", set_explosiveness_ratio, get_explosiveness_ratio);
    BIND_PROPERTY(CPUParticles2D, direction);
    BIND_PROPERTY(CPUParticles2D, spread);
    BIND_PROPERTY(CPUParticles2D, gravity);
    BIND_PROPERTY(CPUParticles2D, color);
    BIND_PROPERTY(CPUParticles2D, texture);
    BIND_PROPERTY(CPUParticles2D, emission_shape);
    BIND_PROPERTY(CPUParticles2D, emission_sphere_radius);
    ClassDB::bind_method(D_METHOD("set_param_min", "parameter", "value"), &CPUParticles2D::set_param_min);
    ClassDB::bind_method(D_METHOD("get_param_min", "parameter"), &CPUParticles2D::get_param_min);
    ClassDB::bind_method(D_METHOD("set_param_max", "parameter", "value"), &CPUParticles2D::set_param_max);
    ClassDB::bind_method(D_METHOD("get_param_max", "parameter"), &CPUParticles2D::get_param_max);
    ClassDB::bind_method(D_METHOD("restart"), &CPUParticles2D::restart);
    BIND_PROPERTY(CPUParticles2D, initial_velocity_min);
    BIND_PROPERTY(CPUParticles2D, initial_velocity_max);
    BIND_PROPERTY(CPUParticles2D, scale_amount_min);
    BIND_PROPERTY(CPUParticles2D, scale_amount_max);
    // Bound last, because a copy gets its properties in this order: it emits only once all others are set.
    BIND_BOOL_PROPERTY(CPUParticles2D, emitting);
}

void CPUParticles2D::_notification(int what) {
    if (what == NOTIFICATION_ENTER_TREE) set_process_internal(emitting);
    if (what == NOTIFICATION_DRAW) _draw_particles();
}

void CPUParticles2D::set_position(const Vector2 &place) {
    if (position == place) return;
    position = place;
    _place_changed();
    queue_redraw(); // the particles stay where they are, but are drawn relative to the emitter
}

void CPUParticles2D::set_emitting(bool on) {
    // After a one-shot cycle the clock rests at `lifetime`, past every birth moment, so a new
    // burst has to begin at 0.
    if (on && one_shot && !emitting) clock = 0;
    emitting = on;
    // Switching off leaves processing on, so that living particles finish their flight.
    if (on) set_process_internal(true);
}

void CPUParticles2D::restart() {
    particles.clear();
    clock = 0;
    set_emitting(true);
}

void CPUParticles2D::set_amount(int count) {
    ERR_FAIL_COND_MSG(count < 1 || count > 100000, "An emitter has 1 to 100000 particles.");
    amount = count;
    // The size no longer matches `amount`, so the next _process_internal creates new slots; living
    // particles vanish.
    particles.clear();
}

void CPUParticles2D::set_lifetime(double seconds) {
    // The negated test refuses NaN too. Living particles are measured against the new lifetime
    // from the next step on.
    ERR_FAIL_COND_MSG(!(seconds > 0), "Particles need a lifetime above 0.");
    lifetime = seconds;
}

// Only these two parameters are stored; others are ignored here and read back as 0.
void CPUParticles2D::set_param_min(Parameter parameter, float value) {
    if (parameter == PARAM_INITIAL_LINEAR_VELOCITY) velocity_min = value;
    if (parameter == PARAM_SCALE) scale_min = value;
}
float CPUParticles2D::get_param_min(Parameter parameter) const {
    return parameter == PARAM_INITIAL_LINEAR_VELOCITY ? velocity_min : parameter == PARAM_SCALE ? scale_min : 0;
}
void CPUParticles2D::set_param_max(Parameter parameter, float value) {
    if (parameter == PARAM_INITIAL_LINEAR_VELOCITY) velocity_max = value;
    if (parameter == PARAM_SCALE) scale_max = value;
}
float CPUParticles2D::get_param_max(Parameter parameter) const {
    return parameter == PARAM_INITIAL_LINEAR_VELOCITY ? velocity_max : parameter == PARAM_SCALE ? scale_max : 0;
}

void CPUParticles2D::_birth(Particle &particle, const Transform2D &place) {
    float turn = random_between(-spread, spread) * float(Math::PI / 180);
    Vector2 way = direction.normalized().rotated(turn);
    Vector2 start;
    if (emission_shape == EMISSION_SHAPE_SPHERE) {
        float angle = random_between(0, float(Math::TAU));
        float distance = emission_sphere_radius * std::sqrt(random_between(0, 1)); // evenly over the disc
        start = Vector2(std::cos(angle), std::sin(angle)) * distance;
    }
    particle.position = place.xform(start);
    // basis_xform turns and scales with the emitter but leaves out its offset, which must not add
    // to the speed.
    particle.velocity = place.basis_xform(way * random_between(velocity_min, velocity_max));
    particle.scale = random_between(scale_min, scale_max);
    particle.age = 0;
    particle.alive = true;
}

void CPUParticles2D::_process_internal(double delta) {
    if (particles.size() != size_t(amount)) particles.assign(size_t(amount), Particle());
    double before = clock;
    clock += delta;
    bool wrapped = clock >= lifetime;
    if (wrapped) clock = one_shot ? lifetime : std::fmod(clock, lifetime);
    Transform2D place = get_global_transform();
    bool any = false;
    // With a lifetime of 2, an amount of 4 and an explosiveness of 0.5, the moments are 0, 0.25,
    // 0.5 and 0.75.
    for (int i = 0; i < amount; i++) {
        Particle &particle = particles[size_t(i)];
        // Each particle is born at its own moment in the cycle; the higher the explosiveness, the earlier.
        double moment = lifetime * i / amount * (1 - double(explosiveness));
        // The span from `before` up to, but not including, `clock` gives a moment on the border to
        // one frame only. A wrap splits it: with a lifetime of 2, `before` 1.9 and a delta of 0.2,
        // the clock ends at 0.1, and moments from 1.9 up or below 0.1 are due. A one-shot clock
        // stops at `lifetime`, so its span stays whole.
        bool due = wrapped && !one_shot ? moment >= before || moment < clock : moment >= before && moment < clock;
        auto step = float(delta);
        if (due && emitting) {
            _birth(particle, place);
            double since = clock - moment;
            // A newborn moves only for the time since its moment. After a wrap, clock 0.1 and
            // moment 1.95 give -1.85, and the lifetime of 2 makes that 0.15.
            step = float(since < 0 ? since + lifetime : since);
        }
        if (!particle.alive) continue;
        particle.age += step;
        particle.velocity += gravity * step;
        particle.position += particle.velocity * step;
        particle.alive = double(particle.age) < lifetime;
        any |= particle.alive;
    }
    if (wrapped && one_shot) emitting = false;
    if (!emitting && !any) set_process_internal(false);
    // Needed after the last step too, to clear particles that have just died.
    queue_redraw();
}

void CPUParticles2D::_draw_particles() {
    engine::CanvasPicture *pen = _get_pen();
    Transform2D back = get_global_transform().affine_inverse();
    Vector2 size = texture.is_valid() ? texture->get_size() : Vector2(1, 1);
    for (const Particle &particle : particles) {
        if (!particle.alive) continue;
        Vector2 grown = size * particle.scale;
        pen->add_rect(Rect2(back.xform(particle.position) - grown / 2, grown), color, texture);
    }
}

} // namespace godot
