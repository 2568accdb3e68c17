/*
 * Emits particles and writes them as instances of one mesh. No particle is moved step by step: a
 * birth stores place, velocity and time, and write_instances works out the rest from the current
 * clock by formula. _process_internal advances the clock, while bear_particles catches up on
 * births when instances are written, when emission ends or before the pace of births changes. A
 * start only marks a cycle as due, and begin_cycle carries it out at the next frame or write,
 * whichever comes first. Alongside, update_box keeps a culling box from what measure_reach finds.
 */
#include <engine/render/instances.h>

#include <godot_cpp/classes/cpu_particles3d.hpp>
#include <godot_cpp/classes/gpu_particles3d.hpp>

namespace godot {

struct CPUParticles3D::Swarm {
    struct Particle {
        Vector3 place, velocity; // position and velocity at birth
        Basis axes;
        double born;
        float scale, spin; // spin in radians per second
        Color color;
    };

    engine::InstanceBuffer instances;
    std::vector<Particle> particles; // in order of birth; all live equally long, so the first ones die first
    size_t dead = 0;                 // dead particles at the front
    double clock = 0;                // seconds the emitter has run
    double cycle = 0;                // when the current round of births began
    int next = 0;                    // index of the particle that is born next in this round
    double written = -1;             // value of `clock` when the instances were last written
    // Must not be zero, since the shifts in random() would then give zero forever; the constructor
    // therefore sets the lowest bit.
    uint32_t seed;
    bool due = false; // a cycle begins in the next frame; until then settings may still change
    bool started = false, active = false;

    // Boxes around all places that particles can reach. `reach` grows as the emitter moves. After one lifetime,
    // it becomes `old_reach`, which is kept for another: by then, all the particles that it covers are dead.
    AABB reach, old_reach;
    double reach_until = 0;
    bool reach_stale = true;

    float random() { // 0 to 1
        seed ^= seed << 13;
        seed ^= seed >> 17;
        seed ^= seed << 5;
        // The upper 24 bits fit a float exactly, so the result can't round up to 1: the largest is
        // 16777215 / 16777216.
        return float(seed >> 8) * (1.0f / 16777216);
    }
    float random(float from, float to) { return from + (to - from) * random(); }

    // Asking the youngest particle is enough, as the others die before it or with it. Births that
    // are due but not yet carried out don't count.
    bool is_alive(double lifetime) const { return !particles.empty() && particles.back().born + lifetime > clock; }
    void clear() {
        particles.clear();
        dead = 0;
        written = -1;
    }
};

CPUParticles3D::CPUParticles3D() : swarm(std::make_unique<Swarm>()) {
    static uint32_t last_seed = 1;
    swarm->seed = (last_seed += 0x9E3779B9) | 1;
    param_min[PARAM_SCALE] = param_max[PARAM_SCALE] = 1;
    swarm->instances.write_when_drawn([](void *emitter) { static_cast<CPUParticles3D *>(emitter)->write_instances(); },
                                      this);
    _get_instance().set_in_world_space(true);
}
CPUParticles3D::~CPUParticles3D() = default;

// --- time

void CPUParticles3D::_enter_world() {
    GeometryInstance3D::_enter_world();
    swarm->reach_stale = true;
    if (swarm->started) return;
    swarm->started = true;
    if (emitting) begin();
}

// Clearing `written` makes the next write run even if the clock hasn't moved. If the swarm is
// still active, processing and drawing are already on and only the new cycle is needed.
void CPUParticles3D::begin() {
    swarm->due = true;
    swarm->written = -1;
    if (swarm->active) return;
    swarm->active = swarm->reach_stale = true;
    set_process_internal(true);
    _get_instance().draw(&swarm->instances);
}

void CPUParticles3D::begin_cycle() {
    Swarm &s = *swarm;
    if (!s.due) return;
    // With the clock at 10 and a `preprocess` of 3, the cycle starts at 7, and bear_particles then
    // creates those born since 7 that still live.
    s.due = false;
    // Without living particles, the emitter looks as if it had already been running for `preprocess` seconds.
    s.cycle = s.clock - (s.is_alive(lifetime) ? 0 : preprocess);
    s.next = 0;
    if (s.reach_stale) update_box();
}

void CPUParticles3D::_process_internal(double delta) {
    Swarm &s = *swarm;
    // Comes before the clock moves, so that the first delta already belongs to the new cycle.
    begin_cycle();
    s.clock += delta;
    if (emitting && one_shot && s.clock >= s.cycle + lifetime) {
        // The last births must come before `emitting` is cleared, as bear_particles creates
        // nothing afterwards.
        bear_particles();
        emitting = false;
    }
    // After emission ends, the swarm runs on until its last particle has died. Processing and
    // drawing then stop until begin() turns them on again.
    if (!emitting && !s.is_alive(lifetime)) {
        s.clear();
        s.active = false;
        set_process_internal(false);
        _get_instance().draw(nullptr);
        return;
    }
    // Even if nothing has changed, the box is renewed once `reach_until` has passed, to drop
    // places that only dead particles had reached.
    if (s.reach_stale || (s.clock >= s.reach_until && s.old_reach != s.reach)) update_box();
}

void CPUParticles3D::set_emitting(bool on) {
    if (emitting == on) return;
    // Births since the last write are still owed and would be lost once `emitting` is off.
    if (!on) bear_particles();
    emitting = on;
    if (on && swarm->started) begin();
}

void CPUParticles3D::restart() {
    // With the list empty, begin_cycle finds no living particle and applies `preprocess` again.
    swarm->clear();
    emitting = true;
    if (swarm->started) begin();
}

// --- particles

// Removes dead particles and creates those that have become due since the last call. Particles that would have been
// born and died in between are left out.
void CPUParticles3D::bear_particles() {
    Swarm &s = *swarm;
    while (s.dead < s.particles.size() && s.particles[s.dead].born + lifetime <= s.clock) s.dead++;
    // Erasing moves all the survivors, so it waits until more than half of the list is dead: of
    // 100 particles, 51.
    if (s.dead * 2 > s.particles.size()) {
        s.particles.erase(s.particles.begin(), s.particles.begin() + int64_t(s.dead));
        s.dead = 0;
    }
    // While a cycle is due, `cycle` and `next` still belong to the one before.
    if (!emitting || !s.started || s.due) return;
    // Skips whole rounds after a long time without a call. With a lifetime of 2, a cycle from 0
    // and the clock at 9, floor(4.5) - 1 gives 3, so the cycle moves to 6. The round before the
    // current one is kept because its later particles may still live.
    if (double missed = std::floor((s.clock - s.cycle) / lifetime) - 1; missed > 0 && !one_shot) {
        s.cycle += missed * lifetime;
        s.next = 0;
    }
    Transform3D place;
    bool placed = false;
    // With 8 particles, a lifetime of 2 and an explosiveness of 0.5, a birth comes every 0.125
    // seconds in the first second and none in the other. At 1, the step is 0 and the round is born
    // at once. `next` outlives the call, so the next call goes on from there.
    for (double step = (1 - explosiveness) * lifetime / amount;; s.next++) {
        if (s.next >= amount) {
            // `next` stays at `amount`, so later calls add nothing until begin_cycle sets it back.
            if (one_shot) return;
            s.next = 0;
            s.cycle += lifetime;
        }
        double born = s.cycle + s.next * step;
        if (born > s.clock) return;
        if (born + lifetime <= s.clock) continue;
        // Fetched only if a particle is really born, and once for all births of this call. In
        // local coordinates, `place` stays the identity.
        if (!placed && !local_coords) place = get_global_transform();
        placed = true;
        bear_particle(place, born);
    }
}

void CPUParticles3D::bear_particle(const Transform3D &place, double born) {
    Swarm &s = *swarm;
    // Evenly distributed over all directions within the spread
    double half_angle = Math::deg_to_rad(CLAMP(spread, 0.0f, 180.0f));
    // Equal steps of the cosine cover equal areas of a sphere. A spread of 60 degrees has the
    // cosine 0.5, so `along` lies between 0.5 and 1; 180 degrees gives -1 to 1.
    float along = 1 - s.random() * float(1 - std::cos(half_angle));
    float aside = std::sqrt(MAX(1 - along * along, 0.0f)), turn = s.random() * float(Math::TAU);
    Vector3 axis = direction == Vector3() ? Vector3(0, 0, 1) : direction.normalized();
    // The helper vector is y unless the axis runs nearly along it, where the cross product would
    // come close to zero.
    Vector3 side = axis.cross(std::fabs(axis.y) < 0.9f ? Vector3(0, 1, 0) : Vector3(1, 0, 0)).normalized();
    Vector3 way = axis * along + (side * std::cos(turn) + axis.cross(side) * std::sin(turn)) * aside;
    auto pick = [&](Parameter parameter) { return s.random(param_min[parameter], param_max[parameter]); };

    Vector3 from;
    if (emission_shape == EMISSION_SHAPE_SPHERE) {
        // Height and angle drawn evenly give evenly distributed directions. The distance is drawn
        // evenly too, so particles lie denser toward the centre.
        float y = s.random(-1, 1), angle = s.random() * float(Math::TAU), ring = std::sqrt(1 - y * y);
        from = Vector3(ring * std::cos(angle), y, ring * std::sin(angle)) * (emission_sphere_radius * s.random());
    } else if (emission_shape == EMISSION_SHAPE_BOX) {
        float x = s.random(-1, 1), y = s.random(-1, 1), z = s.random(-1, 1);
        from = Vector3(x, y, z) * emission_box_extents;
    }
    Swarm::Particle particle;
    particle.place = place.xform(from);
    particle.velocity = place.basis.xform(way * pick(PARAM_INITIAL_LINEAR_VELOCITY));
    // The emitter's scale acts on place and velocity but is taken out of the axes, so in world
    // coordinates it doesn't enlarge the particle itself.
    particle.axes = place.basis.orthonormalized();
    particle.born = born;
    particle.scale = pick(PARAM_SCALE);
    particle.spin = float(Math::deg_to_rad(pick(PARAM_ANGULAR_VELOCITY)));
    particle.color = color_initial_ramp.is_valid() ? color_initial_ramp->sample(s.random()) : Color(1, 1, 1, 1);
    s.particles.push_back(particle);
}

void CPUParticles3D::write_instances() {
    Swarm &s = *swarm;
    // Positions depend on the clock, so a second write at the same time is left out.
    if (s.written == s.clock) return;
    s.written = s.clock;
    begin_cycle();
    bear_particles();
    // Half the gravity, because the distance fallen is gravity * age * age / 2. With 4.9 m/s
    // upward and 9.8 m/s2 downward, an age of 1 gives (4.9 - 4.9) * 1 = 0: the particle is back at
    // its starting height.
    Vector3 pull = gravity * 0.5f;
    // Gravity is given in world axes. The current transform counts for the whole flight, so
    // turning the emitter bends the paths of living particles too.
    if (local_coords) pull = get_global_transform().basis.inverse().xform(pull);
    const Curve *curve = scale_curve.ptr();
    engine::InstanceData *out = s.instances.rewrite(int(s.particles.size() - s.dead));
    for (size_t i = s.dead; i < s.particles.size(); i++, out++) {
        const Swarm::Particle &particle = s.particles[i];
        float age = float(s.clock - particle.born);
        float scale = particle.scale * (curve ? curve->sample(age / float(lifetime)) : 1);
        // Multiplied from the right, the rotation is about the particle's own y axis.
        Basis axes = rotate_y ? particle.axes * Basis(Vector3(0, 1, 0), particle.spin * age) : particle.axes;
        out->set_transform({axes * scale, particle.place + (particle.velocity + pull * age) * age});
        std::copy_n(&particle.color.r, 4, out->color);
        std::fill_n(out->custom, 4, 0.0f);
    }
}

// --- culling box

// The box around all places that a particle born here can reach.
AABB CPUParticles3D::measure_reach(const Transform3D &place) const {
    float time = float(lifetime);
    float slow = param_min[PARAM_INITIAL_LINEAR_VELOCITY], fast = param_max[PARAM_INITIAL_LINEAR_VELOCITY];
    float half_angle = float(Math::deg_to_rad(CLAMP(spread, 0.0f, 180.0f)));
    Vector3 axis = place.basis.xform(direction == Vector3() ? Vector3(0, 0, 1) : direction.normalized());
    float stretch = axis.length();
    Vector3 pull = local_coords ? get_global_transform().basis.inverse().xform(gravity) : gravity;

    float size = MAX(std::fabs(param_min[PARAM_SCALE]), std::fabs(param_max[PARAM_SCALE]));
    if (scale_curve.is_valid()) {
        float highest = 0;
        for (int i = 0; i <= 16; i++) highest = MAX(highest, std::fabs(scale_curve->sample(float(i) / 16)));
        size *= highest;
    }
    AABB shape = mesh.is_valid() ? mesh->get_aabb() : AABB();
    // Radius of a ball around the mesh's origin that holds the mesh in any rotation. A box from
    // (-1, 0, 0) to (3, 4, 0) gives the corner (3, 4, 0) and so 5, times the scale.
    float body = shape.position.abs().max(shape.get_end().abs()).length() * size;

    Vector3 start = emission_shape == EMISSION_SHAPE_BOX ? emission_box_extents.abs() : Vector3();
    if (emission_shape == EMISSION_SHAPE_SPHERE) start = Vector3(1, 1, 1) * emission_sphere_radius;
    Vector3 low, high;
    for (int i = 0; i < 3; i++) {
        // The largest and the smallest component along this axis that a direction within the spread can have
        float angle = stretch > 0 ? float(Math::acos(axis[i] / stretch)) : 0;
        // For the direction +z and a spread of 45 degrees, z is 0 degrees away and gets 0.71 to 1;
        // x is 90 degrees away and gets -0.71 to 0.71.
        float most = std::cos(MAX(angle - half_angle, 0.0f)) * stretch;
        float least = std::cos(MIN(angle + half_angle, float(Math::PI))) * stretch;
        float ways[] = {slow * most, slow * least, fast * most, fast * least};
        auto [down, up] = std::minmax_element(ways, ways + 4);
        float fall = pull[i] * time * time / 2;
        float begin = place.basis.rows[i].abs().dot(start) + body;
        // Flight and fall are bounded separately, and 0 is included because the particle starts
        // there. With a speed of 4 straight up, a gravity of -10 and a lifetime of 1, y runs from
        // -5 to 4, though the path itself peaks at 0.8.
        low[i] = place.origin[i] - begin + MIN(*down * time, 0.0f) + MIN(fall, 0.0f);
        high[i] = place.origin[i] + begin + MAX(*up * time, 0.0f) + MAX(fall, 0.0f);
    }
    return AABB(low, high - low);
}

void CPUParticles3D::update_box() {
    Swarm &s = *swarm;
    s.reach_stale = false;
    Transform3D place = local_coords ? Transform3D() : get_global_transform();
    if (AABB custom = get_custom_aabb(); custom.size != Vector3()) {
        _get_instance().set_custom_box(place.xform(custom));
        return;
    }
    AABB here = measure_reach(place);
    // With a lifetime of 2 and `reach_until` at 10, an update at 10.5 turns `reach` into the old
    // box and starts a new one that lasts until 12.5.
    if (s.clock >= s.reach_until) {
        // After a pause as long as a particle's lifetime, none of the earlier particles are left.
        s.old_reach = s.clock < s.reach_until + lifetime ? s.reach : here;
        s.reach = here;
        s.reach_until = s.clock + lifetime;
    } else {
        s.reach.merge_with(here);
    }
    _get_instance().set_custom_box(s.reach.merge(s.old_reach));
}

void CPUParticles3D::_on_moved() {
    GeometryInstance3D::_on_moved();
    // Only marked here, so that several moves in one frame cost one measurement. Local coordinates
    // need it too, as gravity there depends on the emitter's rotation.
    swarm->reach_stale = true;
}

void CPUParticles3D::_custom_aabb_changed() { swarm->reach_stale = true; }

// --- settings

void CPUParticles3D::set_amount(int count) {
    // Births up to now still follow the old amount; otherwise the new step would be applied to
    // time that has already passed.
    bear_particles();
    amount = MAX(count, 1);
}

void CPUParticles3D::set_lifetime(double seconds) {
    bear_particles();
    // The lower limit keeps divisions by the lifetime defined and lets the rounds in
    // bear_particles advance. Death is worked out from the time of birth, so the new value also
    // counts for living particles.
    lifetime = MAX(seconds, 0.001);
    swarm->reach_stale = true;
}

void CPUParticles3D::set_one_shot(bool on) {
    bear_particles();
    one_shot = on;
}

void CPUParticles3D::set_explosiveness_ratio(float ratio) {
    bear_particles();
    explosiveness = CLAMP(ratio, 0.0f, 1.0f);
}

void CPUParticles3D::set_use_local_coordinates(bool on) {
    if (local_coords == on) return;
    swarm->clear(); // their positions are in the other coordinate system
    swarm->reach_until = 0;
    swarm->reach_stale = true;
    local_coords = on;
    _get_instance().set_in_world_space(!on);
}

void CPUParticles3D::set_mesh(const Ref<Mesh> &new_mesh) {
    if (mesh == new_mesh) return;
    Ref<Mesh> old = mesh; // kept alive until the instances no longer use it
    mesh = new_mesh;
    swarm->instances.set_geometry(mesh.is_valid() ? mesh->_get_geometry() : nullptr);
    swarm->reach_stale = true;
}

// Gravity enters when positions are worked out, so a change also bends the paths of living
// particles. The settings below are read at birth and affect only particles created later.
void CPUParticles3D::set_gravity(const Vector3 &m_s2) { change_reach(gravity, m_s2); }
void CPUParticles3D::set_direction(const Vector3 &way) { change_reach(direction, way); }
void CPUParticles3D::set_spread(float degrees) { change_reach(spread, degrees); }
void CPUParticles3D::set_emission_shape(EmissionShape shape) { change_reach(emission_shape, shape); }
void CPUParticles3D::set_emission_sphere_radius(float metres) { change_reach(emission_sphere_radius, metres); }
void CPUParticles3D::set_emission_box_extents(const Vector3 &half_sizes) {
    change_reach(emission_box_extents, half_sizes);
}

template <typename T> void CPUParticles3D::change_reach(T &setting, const T &value) {
    setting = value;
    swarm->reach_stale = true;
}

void CPUParticles3D::set_param_min(Parameter parameter, float value) {
    ERR_FAIL_INDEX(int(parameter), int(PARAM_MAX));
    change_reach(param_min[parameter], value);
    // Keeps the range in order: with 1 to 3, a new minimum of 5 gives 5 to 5.
    if (param_max[parameter] < value) param_max[parameter] = value;
}

float CPUParticles3D::get_param_min(Parameter parameter) const {
    ERR_FAIL_INDEX_V(int(parameter), int(PARAM_MAX), 0);
    return param_min[parameter];
}

void CPUParticles3D::set_param_max(Parameter parameter, float value) {
    ERR_FAIL_INDEX(int(parameter), int(PARAM_MAX));
    change_reach(param_max[parameter], value);
    if (param_min[parameter] > value) param_min[parameter] = value;
}

float CPUParticles3D::get_param_max(Parameter parameter) const {
    ERR_FAIL_INDEX_V(int(parameter), int(PARAM_MAX), 0);
    return param_max[parameter];
}

void CPUParticles3D::set_param_curve(Parameter parameter, const Ref<Curve> &curve) {
    ERR_FAIL_COND_MSG(parameter != PARAM_SCALE, "Only the scale of particles follows a curve.");
    scale_curve = curve;
    swarm->reach_stale = true;
}

Ref<Curve> CPUParticles3D::get_param_curve(Parameter parameter) const {
    return parameter == PARAM_SCALE ? scale_curve : Ref<Curve>();
}

void CPUParticles3D::set_particle_flag(ParticleFlags flag, bool on) {
    ERR_FAIL_COND_MSG(flag != PARTICLE_FLAG_ROTATE_Y, "Particles only know the flag that turns them about y.");
    // The culling box needs no update, since measure_reach allows for any rotation.
    rotate_y = on;
}

bool CPUParticles3D::get_particle_flag(ParticleFlags flag) const { return flag == PARTICLE_FLAG_ROTATE_Y && rotate_y; }

void CPUParticles3D::_bind_methods() {
    BIND_PROPERTY(CPUParticles3D, amount);
    BIND_PROPERTY(CPUParticles3D, lifetime);
    BIND_PROPERTY(CPUParticles3D, one_shot);
    BIND_PROPERTY_AS(CPUParticles3D, "preprocess", set_pre_process_time, get_pre_process_time);
    BIND_PROPERTY_AS(CPUParticles3D, "explosiveness", set_explosiveness_ratio, get_explosiveness_ratio);
    BIND_PROPERTY_AS(CPUParticles3D, "local_coords", set_use_local_coordinates, get_use_local_coordinates);
    BIND_PROPERTY(CPUParticles3D, mesh);
    BIND_PROPERTY(CPUParticles3D, emission_shape);
    BIND_PROPERTY(CPUParticles3D, emission_sphere_radius);
    BIND_PROPERTY(CPUParticles3D, emission_box_extents);
    BIND_PROPERTY(CPUParticles3D, direction);
    BIND_PROPERTY(CPUParticles3D, spread);
    BIND_PROPERTY(CPUParticles3D, gravity);
    BIND_PROPERTY(CPUParticles3D, color_initial_ramp);
    BIND_BOOL_PROPERTY(CPUParticles3D, emitting);
    ClassDB::bind_method(D_METHOD("restart"), &CPUParticles3D::restart);

    ClassDB::bind_method(D_METHOD("set_param_min", "param", "value"), &CPUParticles3D::set_param_min);
    ClassDB::bind_method(D_METHOD("get_param_min", "param"), &CPUParticles3D::get_param_min);
    ClassDB::bind_method(D_METHOD("set_param_max", "param", "value"), &CPUParticles3D::set_param_max);
    ClassDB::bind_method(D_METHOD("get_param_max", "param"), &CPUParticles3D::get_param_max);
    ClassDB::bind_method(D_METHOD("set_param_curve", "param", "curve"), &CPUParticles3D::set_param_curve);
    ClassDB::bind_method(D_METHOD("get_param_curve", "param"), &CPUParticles3D::get_param_curve);
    ClassDB::bind_method(D_METHOD("set_particle_flag", "flag", "on"), &CPUParticles3D::set_particle_flag);
    ClassDB::bind_method(D_METHOD("get_particle_flag", "flag"), &CPUParticles3D::get_particle_flag);
    // These properties share the accessors bound above and differ in the parameter passed as
    // index: initial_velocity_min calls set_param_min with PARAM_INITIAL_LINEAR_VELOCITY.
    const std::pair<const char *, Parameter> ranges[] = {{"initial_velocity", PARAM_INITIAL_LINEAR_VELOCITY},
                                                         {"angular_velocity", PARAM_ANGULAR_VELOCITY},
                                                         {"scale_amount", PARAM_SCALE}};
    for (const auto &[name, parameter] : ranges) {
        ClassDB::add_property(StringName(), PropertyInfo(Variant::FLOAT, String(name) + "_min"), "set_param_min",
                              "get_param_min", parameter);
        ClassDB::add_property(StringName(), PropertyInfo(Variant::FLOAT, String(name) + "_max"), "set_param_max",
                              "get_param_max", parameter);
    }
    ClassDB::add_property(StringName(), PropertyInfo(Variant::OBJECT, "scale_amount_curve"), "set_param_curve",
                          "get_param_curve", PARAM_SCALE);
    ClassDB::add_property(StringName(), PropertyInfo(Variant::BOOL, "particle_flag_rotate_y"), "set_particle_flag",
                          "get_particle_flag", PARTICLE_FLAG_ROTATE_Y);
}

void GPUParticles3D::_bind_methods() { BIND_BOOL_PROPERTY(GPUParticles3D, emitting); }

} // namespace godot
