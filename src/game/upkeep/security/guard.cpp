#include "src/game/security.h"

#include "src/game/chance.h"
#include "src/game/models/kit/parts.h"
#include "src/game/sky.h"
#include "src/game/wolves.h"
#include "src/game/world.h"

using namespace parts;

static constexpr float WALKS_M_S = 4, AFTER_WOLF_M_S = 7.5f, AFTER_THIEF_M_S = 8;
static constexpr float STAFF_REACH_M = 1.6f, THERE_M = .3f;
static constexpr float BEAT_M = 7; // how far a guard patrols to either side of the sentry box

static Node3D *make_staff_pole() {
    Node3D *pole = model({
        {CYL, {.035, .04, 1.5}, "5d3a1a", {0, .25, 0}, 6}, // wood
        {CYL, {.05, .05, .06}, "c9a227", {0, .9, 0}, 6},   // brass band
    });
    pole->set_position(Vector3(0, -.42f, 0)); // where the hand is on the arm
    return pole;
}

void Guard::_ready() {
    build(FarmSecurity::LOOK());
    parts[ARM_R]->add_child(make_staff_pole());
    set_process(true);
}

bool Guard::awake() const { return night == sec->world->sky->is_night(); }

Vector3 Guard::home() const { return Vector3(sec->posts[size_t(post)].x(), 0, FarmSecurity::DOOR_Z); }

void Guard::_process(double delta) {
    const float dt = lod(float(delta));
    if (dt <= 0 || post >= int(sec->posts.size()) || _hunt_wolf(dt)) return;
    speed = WALKS_M_S;
    if (!awake()) return _go_to_bed(dt);
    _wake();
    if (sec->thief_on(post)) {
        if (_run_after(sec->thief->get_position(), AFTER_THIEF_M_S, dt)) sec->chase_off("guard");
    } else if (night) {
        _warm_hands(dt);
    } else {
        _patrol(dt);
    }
}

void Guard::_wake() {
    if (!asleep) return;
    asleep = false;
    set_position(home());
    show();
}

// Takes a step toward the goal. Returns true when the guard is there.
bool Guard::_walk(const Vector3 &goal, float dt) {
    const Vector3 bound_for = arrived() ? get_position() : Vector3(path.back());
    if (ground_distance(bound_for, goal) > THERE_M) walk_to(Array::make(goal));
    step_path(dt);
    return ground_distance(get_position(), goal) <= THERE_M;
}

// Returns true when the guard has caught up.
bool Guard::_run_after(const Vector3 &prey, float pace, float dt) {
    speed = pace;
    _walk(prey, dt);
    return get_position().distance_to(prey) < STAFF_REACH_M;
}

// Guards hunt wolves at any hour, also outside their shift.
bool Guard::_hunt_wolf(float dt) {
    FarmWolves *wolves = sec->world->wolves;
    FarmWolves::Wolf *wolf = wolves->active() ? wolves->hunting(this) : nullptr;
    if (!wolf) return false;
    _wake();
    if (_run_after(wolf->node->get_position(), AFTER_WOLF_M_S, dt)) wolves->hit(*wolf, "guard");
    return true;
}

void Guard::_patrol(float dt) {
    if ((patrol_t -= dt) <= 0 && arrived()) {
        patrol_t = chance::between(2, 5);
        const float x = home().x + chance::within(BEAT_M);
        walk_to(Array::make(Vector3(x, 0, FarmSecurity::BOX_Z + chance::between(.8f, 2))));
    }
    step_path(dt);
}

void Guard::_warm_hands(float dt) {
    if (_walk(Vector3(home().x + .6f, 0, FarmSecurity::FIRE_Z), dt) && arrived()) face(Vector3(1, 0, 0), dt);
}

void Guard::_go_to_bed(float dt) {
    if (asleep || !_walk(home(), dt)) return;
    asleep = true;
    hide();
}
