#include "src/farm_animals.h"

#include <godot_cpp/classes/time.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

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
    think_t = 0.1f; // the first frame thinks at once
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

// Keeps the lead's last eight places; with all eight known, a horse walks in its footsteps.
void PetCore::follow_trail(const Vector3 &lead_pos) {
    float gap = trail_n ? lead_pos.distance_to(trail[trail_n - 1]) : INFINITY;
    if (gap > 3.2f) trail_n = 0; // none yet, or the lead jumped
    if (trail_n == 0 || gap >= 0.4f) {
        if (trail_n == 8) {
            std::copy(trail + 1, trail + 8, trail);
            trail_n = 7;
        }
        trail[trail_n++] = lead_pos;
    }
    if (trail_n == 8) goal = trail[0];
}

void PetCore::_process(double delta) {
    static const StringName think("think"), work("_work"), horse_tick("horse_tick");
    float e = float(delta);
    think_t += e;
    if (think_t >= 0.1f) {
        float gathered = think_t;
        think_t = 0;
        call(think, gathered);
    }
    WalkerCore *walker = Object::cast_to<WalkerCore>(ObjectDB::get_instance(lead));
    if (!walker) return;
    Vector3 lead_pos = walker->get_position(), p = get_position();

    if (heel_on) {
        Basis facing = walker->model ? walker->model->get_global_basis() : Basis();
        goal = lead_pos + facing.get_column(0) * (side * heel.x) + facing.get_column(2) * heel.y;
        if (horse) follow_trail(lead_pos);
    }

    float dx = goal.x - p.x, dz = goal.z - p.z;
    float d = std::sqrt(dx * dx + dz * dz);
    float reach = horse ? 3.0f : 2.5f;
    float s = top;
    if (!working && d < reach && follows) s *= d / reach;
    float step = 0;
    if (d > 0.08f) {
        step = std::min(s * e, d);
        p += Vector3(dx / d, 0, dz / d) * step;
        set_position(p);
        Vector3 rotation = get_rotation();
        rotation.y += shortest_turn(rotation.y, std::atan2(-dx, -dz)) * (1 - std::exp((horse ? -5.0f : -10.0f) * e));
        set_rotation(rotation);
    }
    speed += (step / std::max(e, 0.001f) - speed) * (1 - std::exp(-8 * e));

    if (Mowstead::seen(get_global_position(), 8)) {
        if (rig)
            animate(e);
        else
            bob(e, step > 0, s > 3);
    }
    if (follows && !home && p.distance_to(lead_pos) > 30) set_position(lead_pos + Vector3(1, 0, 1));
    if (working && d <= 1) call(work, goal, e);
    if (horse) call(horse_tick);
}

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

namespace {

// Where each leg stands in the stride, as a part of a cycle: walking, running.
constexpr float DOG_OFFSETS[4][2] = {{0, 0}, {0.5f, 0.12f}, {0.5f, 0.55f}, {0, 0.67f}};
constexpr float HORSE_OFFSETS[4][2] = {{0.25f, 0}, {0.75f, 0.5f}, {0, 0.5f}, {0.5f, 0}};

void ease(Node3D *joint, int axis, float target, float k) {
    Vector3 rotation = joint->get_rotation();
    rotation[axis] += (target - rotation[axis]) * k;
    joint->set_rotation(rotation);
}

void turn_to(Node3D *joint, int axis, float angle) { ease(joint, axis, angle, 1); }

enum { X, Y, Z };

} // namespace

void PetCore::animate(float dt) {
    constexpr float pi = float(Math::PI);
    float k = 1 - std::exp(-14 * dt), k3 = 1 - std::exp(-3 * dt);
    float a = Math::clamp(speed / (horse ? 1.6f : 1.2f), 0.0f, 1.0f);          // walks
    float r = Math::clamp((speed - (horse ? 5.0f : 4.5f)) * 0.5f, 0.0f, 1.0f); // runs
    if (a > 0.02f) stride_phase += pi * speed * dt / (horse ? 1.5f : 0.75f);

    float swing = (horse ? 0.42f : 0.55f) + 0.25f * r;
    for (int i = 0; i < 4; i++) {
        const float *offset = horse ? HORSE_OFFSETS[i] : DOG_OFFSETS[i];
        float theta = stride_phase + 2 * pi * (offset[0] + (offset[1] - offset[0]) * r);
        ease(legs[i][0], X, std::sin(theta) * swing * a, k);
        ease(legs[i][1], X, -std::max(0.0f, std::cos(theta)) * a * (i < 2 ? 1.1f : 0.8f), k);
    }

    float bounce = r < 0.5f ? std::fabs(std::sin(2 * stride_phase)) : std::sin(stride_phase);
    Vector3 position = rig->get_position();
    position.y += (bounce * (horse ? 0.05f : 0.03f) * a - position.y) * k;
    rig->set_position(position);
    ease(rig_body, X, 0.06f * std::sin(stride_phase) * r, k);
    ease(rig_body, Z, 0.025f * std::sin(stride_phase) * a * (1 - r), k);

    if (a < 0.1f) { // looks about while it stands
        still_t += dt;
        glance_t -= dt;
        if (glance_t <= 0) {
            glance_t = float(UtilityFunctions::randf_range(1.5, 3.5));
            bool looks = UtilityFunctions::randf() < 0.7;
            glance = looks ? float(UtilityFunctions::randf_range(-0.6, 0.6)) : 0;
        }
    } else {
        still_t = 0;
        glance = 0;
    }
    float nod = std::sin(2 * stride_phase) * (horse ? 0.08f : 0.04f) * a;
    ease(neck, X, -0.15f * r + nod, k);
    ease(neck, Y, 0.6f * glance, k3);
    ease(head, Y, 0.4f * glance, k3);

    double now = double(Time::get_singleton()->get_ticks_msec()) / 1000;
    if (horse) {
        turn_to(tail, Z, 0.05f * std::sin(stride_phase) + (1 - a) * 0.18f * float(std::sin(1.3 * now)));
        ease(tail, X, 0.6f * r, k);
        return;
    }
    turn_to(tail, Y, 0.5f * (1 - r) * float(std::sin(14 * now))); // wags
    ease(tail, X, -0.5f * r, k);
    bool pants = r > 0.5f || still_t > 0.5f;
    if (jaw) ease(jaw, X, pants ? 0.25f + 0.08f * float(std::sin(9 * now)) : 0.05f, k);
}
