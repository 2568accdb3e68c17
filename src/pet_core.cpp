#include "src/farm_animals.h"

#include <godot_cpp/classes/time.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <utility>

namespace {

// The differences between how a dog and a horse move.
struct Gait {
    float slows_within_m; // distance to the goal at which the pet starts to slow down
    float turn_per_s;
    float walks_at, runs_from; // m/s
    float step_m;
    float swing, bounce_m, nod; // how far the legs, the body and the neck move
    float offsets[4][2];        // phase of each leg in the stride, as a fraction of a cycle: walking, running
};
constexpr Gait DOG = {
    2.5f, 10, 1.2f, 4.5f, 0.75f, 0.55f, 0.03f, 0.04f, {{0, 0}, {0.5f, 0.12f}, {0.5f, 0.55f}, {0, 0.67f}}};
constexpr Gait HORSE = {3, 5, 1.6f, 5, 1.5f, 0.42f, 0.05f, 0.08f, {{0.25f, 0}, {0.75f, 0.5f}, {0, 0.5f}, {0.5f, 0}}};

constexpr float THINK_EVERY_S = 0.1f;
constexpr float ARRIVED_M = 0.08f, WORKS_WITHIN_M = 1;
constexpr float LOST_M = 30; // a pet this far behind its lead jumps to the lead's side
constexpr float FOOTSTEP_M = 0.4f, LEAD_JUMPED_M = 3.2f;
constexpr int TRAIL = std::extent_v<decltype(PetCore::trail)>;
constexpr float HOPS_FROM = 3;     // m/s above which a pet without movable legs hops faster and higher
constexpr float INTO_A_RUN = 0.5f; // how much each m/s above `runs_from` adds to the running motion (0 to 1)
constexpr float SPEED_EASE_PER_S = 8, JOINT_EASE_PER_S = 14, GLANCE_EASE_PER_S = 3;
constexpr double GLANCE_LEAST_S = 1.5, GLANCE_MOST_S = 3.5, GLANCE_CHANCE = 0.7, GLANCE_REACH = 0.6;
constexpr float PANTS_AFTER_S = 0.5f; // a dog starts to pant after standing for this long

enum Axis { X, Y, Z };

const Gait &gait_of(const PetCore *pet) { return pet->horse ? HORSE : DOG; }

void ease(Node3D *joint, Axis axis, float target, float share) {
    Vector3 rotation = joint->get_rotation();
    rotation[axis] += (target - rotation[axis]) * share;
    joint->set_rotation(rotation);
}

void turn_to(Node3D *joint, Axis axis, float angle) { ease(joint, axis, angle, 1); }

} // namespace

void PetCore::_bind_methods() {
    ClassDB::bind_method(D_METHOD("core_join", "horse", "follows", "body"), &PetCore::core_join);
    ClassDB::bind_method(D_METHOD("core_rig", "rig", "legs", "neck", "head", "jaw", "tail"), &PetCore::core_rig);
    ClassDB::bind_method(D_METHOD("core_set", "lead", "goal", "top", "working", "home"), &PetCore::core_set);
    ClassDB::bind_method(D_METHOD("core_heel", "lead", "heel", "side", "top"), &PetCore::core_heel);
    BIND_FIELD_AS(PetCore, Variant::FLOAT, speed, "_speed");
}

void PetCore::core_join(bool new_horse, bool new_follows, Node3D *new_body) {
    horse = new_horse;
    follows = new_follows;
    body = new_body;
    think_t = THINK_EVERY_S; // so that the pet chooses its goal in the first frame
    set_process(true);
}

void PetCore::core_rig(Node3D *new_rig, const Array &new_legs, Node3D *new_neck, Node3D *new_head, Node3D *new_jaw,
                       Node3D *new_tail) {
    rig = new_rig;
    rig_body = Object::cast_to<Node3D>(rig->get_node_or_null("Body"));
    for (int i = 0; i < 4; i++) {
        Array joints = new_legs[i];
        for (int k = 0; k < 2; k++) legs[i][k] = Object::cast_to<Node3D>(joints[k]);
    }
    neck = new_neck;
    head = new_head;
    jaw = new_jaw;
    tail = new_tail;
}

void PetCore::core_set(Object *new_lead, const Vector3 &new_goal, float new_top, bool new_working, bool new_home) {
    lead = new_lead ? new_lead->get_instance_id() : 0;
    goal = new_goal;
    top = new_top;
    working = new_working;
    home = new_home;
    heel_on = false;
}

void PetCore::core_heel(Object *new_lead, const Vector2 &new_heel, float new_side, float new_top) {
    core_set(new_lead, Vector3(), new_top, false, false);
    heel = new_heel;
    side = new_side;
    heel_on = true;
}

// Remembers the lead's last positions. Once the list is full, the horse heads for the oldest one, so that it walks in
// the lead's footsteps.
void PetCore::follow_trail(const Vector3 &lead_pos) {
    float gap = trail_n ? lead_pos.distance_to(trail[trail_n - 1]) : INFINITY;
    if (gap > LEAD_JUMPED_M) trail_n = 0;
    if (trail_n == 0 || gap >= FOOTSTEP_M) {
        if (trail_n == TRAIL) {
            std::copy(trail + 1, trail + TRAIL, trail);
            trail_n--;
        }
        trail[trail_n++] = lead_pos;
    }
    if (trail_n == TRAIL) goal = trail[0];
}

float PetCore::run_to_goal(float dt, float distance, float pace) {
    if (distance <= ARRIVED_M) return 0;
    const Vector3 way = goal - get_position();
    const float step = std::min(pace * dt, distance);
    set_position(get_position() + Vector3(way.x / distance, 0, way.z / distance) * step);
    Vector3 rotation = get_rotation();
    rotation.y += shortest_turn(rotation.y, yaw_toward(way)) * ease_share(gait_of(this).turn_per_s, dt);
    set_rotation(rotation);
    return step;
}

void PetCore::_process(double delta) {
    static const StringName think("think"), work("_work"), horse_tick("horse_tick");
    const float dt = float(delta);
    think_t += dt;
    if (think_t >= THINK_EVERY_S) call(think, std::exchange(think_t, 0.0f));
    WalkerCore *walker = Object::cast_to<WalkerCore>(ObjectDB::get_instance(lead));
    if (!walker) return;
    const Vector3 lead_pos = walker->get_position();

    if (heel_on) {
        Basis facing = walker->model ? walker->model->get_global_basis() : Basis();
        goal = lead_pos + facing.get_column(0) * (side * heel.x) + facing.get_column(2) * heel.y;
        if (horse) follow_trail(lead_pos);
    }

    const float distance = ground_length(goal - get_position()), slows_within_m = gait_of(this).slows_within_m;
    const float pace = !working && follows && distance < slows_within_m ? top * (distance / slows_within_m) : top;
    const float step = run_to_goal(dt, distance, pace);
    speed += (step / std::max(dt, 0.001f) - speed) * ease_share(SPEED_EASE_PER_S, dt);

    if (Mowstead::seen(get_global_position(), NEAR_VIEW_M)) {
        if (rig)
            animate(dt);
        else
            bob(dt, step > 0, pace > HOPS_FROM);
    }
    if (follows && !home && get_position().distance_to(lead_pos) > LOST_M) set_position(lead_pos + Vector3(1, 0, 1));
    if (working && distance <= WORKS_WITHIN_M) call(work, goal, dt);
    if (horse) call(horse_tick);
}

// ---- animation. `walks` and `runs` go from 0 to 1; the small numbers are angles and heights of the motions.

void PetCore::bob(float dt, bool moves, bool fast) {
    if (!body) return;
    Vector3 position = body->get_position();
    if (moves) {
        stride_phase += (fast ? 14 : 9) * dt;
        position.y = std::fabs(std::sin(stride_phase)) * (fast ? 0.12f : 0.05f);
    } else {
        position.y += (0 - position.y) * 0.3f;
    }
    if (position != body->get_position()) body->set_position(position);
}

void PetCore::animate(float dt) {
    const Gait &gait = gait_of(this);
    const float walks = Math::clamp(speed / gait.walks_at, 0.0f, 1.0f);
    const float runs = Math::clamp((speed - gait.runs_from) * INTO_A_RUN, 0.0f, 1.0f);
    if (walks > 0.02f) stride_phase += float(Math::PI) * speed * dt / gait.step_m;
    stride(dt, walks, runs);
    look_about(dt, walks);
    move_tail_and_jaw(dt, walks, runs);
}

void PetCore::stride(float dt, float walks, float runs) {
    const Gait &gait = gait_of(this);
    const float share = ease_share(JOINT_EASE_PER_S, dt), swing = gait.swing + 0.25f * runs;
    for (int i = 0; i < 4; i++) {
        const float *offset = gait.offsets[i];
        const float theta = stride_phase + float(Math::TAU) * (offset[0] + (offset[1] - offset[0]) * runs);
        ease(legs[i][0], X, std::sin(theta) * swing * walks, share);
        ease(legs[i][1], X, -std::max(0.0f, std::cos(theta)) * walks * (i < 2 ? 1.1f : 0.8f), share);
    }

    const float bounce = runs < 0.5f ? std::fabs(std::sin(2 * stride_phase)) : std::sin(stride_phase);
    Vector3 position = rig->get_position();
    position.y += (bounce * gait.bounce_m * walks - position.y) * share;
    rig->set_position(position);
    ease(rig_body, X, 0.06f * std::sin(stride_phase) * runs, share);
    ease(rig_body, Z, 0.025f * std::sin(stride_phase) * walks * (1 - runs), share);
    ease(neck, X, -0.15f * runs + std::sin(2 * stride_phase) * gait.nod * walks, share);
}

// Turns the head now and then, but only while standing.
void PetCore::look_about(float dt, float walks) {
    if (walks < 0.1f) {
        still_t += dt;
        glance_t -= dt;
        if (glance_t <= 0) {
            glance_t = float(UtilityFunctions::randf_range(GLANCE_LEAST_S, GLANCE_MOST_S));
            const bool looks = UtilityFunctions::randf() < GLANCE_CHANCE;
            glance = looks ? float(UtilityFunctions::randf_range(-GLANCE_REACH, GLANCE_REACH)) : 0;
        }
    } else {
        still_t = 0;
        glance = 0;
    }
    const float share = ease_share(GLANCE_EASE_PER_S, dt);
    ease(neck, Y, 0.6f * glance, share);
    ease(head, Y, 0.4f * glance, share);
}

void PetCore::move_tail_and_jaw(float dt, float walks, float runs) {
    const float share = ease_share(JOINT_EASE_PER_S, dt);
    const double now = double(Time::get_singleton()->get_ticks_msec()) / 1000;
    if (horse) {
        turn_to(tail, Z, 0.05f * std::sin(stride_phase) + (1 - walks) * 0.18f * float(std::sin(1.3 * now)));
        ease(tail, X, 0.6f * runs, share);
        return;
    }
    turn_to(tail, Y, 0.5f * (1 - runs) * float(std::sin(14 * now))); // wags
    ease(tail, X, -0.5f * runs, share);
    const bool pants = runs > 0.5f || still_t > PANTS_AFTER_S;
    if (jaw) ease(jaw, X, pants ? 0.25f + 0.08f * float(std::sin(9 * now)) : 0.05f, share);
}
