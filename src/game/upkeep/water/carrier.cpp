#include "src/game/callable_helpers.h"
#include "src/game/item.h"
#include "src/game/models/kit/parts.h"
#include "src/game/posing.h"
#include "src/game/schedule.h"
#include "src/game/sfx.h"
#include "src/game/water.h"

constexpr float WALK_SPEED = 3.7f; // m/s
constexpr int CANS = 4;            // cans that a new carrier can carry
constexpr float IDLE_S = 2, AFTER_POURING_S = 0.1f, CHECK_EVERY_S = 1;
constexpr float FILL_A_CAN_S = 0.22f, POUR_A_CAN_S = 0.18f, CAN_FLIES_S = 0.2f;
constexpr double WORTH_A_CAN = 0.5; // a can is poured only if the tank has room for this share of it
constexpr float LEAN = -0.5f;       // how far a carrier leans over while filling cans, in radians
constexpr float DECK_Y = 0.27f;     // height of the jetty's deck
constexpr float LANE_Z = -33.2f, LAKESIDE_Z = -33.7f;
constexpr float NEAR_HIS_SPOT_M = 3;

static const char *const CAN = "water";

const Dictionary &FarmWater::WORKER_LOOK() {
    static const Dictionary look = parts::person_look({{"skin", "d8a47f"},
                                                       {"shirt", "4fc3f7"},
                                                       {"pants", "37474f"},
                                                       {"overalls", "0277bd"},
                                                       {"hair", "3e2723"},
                                                       {"style", "cap"},
                                                       {"cap", "01579b"}});
    return look;
}

void WaterWorker::_ready() {
    build(FarmWater::WORKER_LOOK());
    make_staff(WALK_SPEED, CANS);
}

void WaterWorker::_exit_tree() { _release(); }

void WaterWorker::_process(double delta) {
    const float dt = lod(float(delta));
    if (dt == 0 || rest_tick(dt)) return;
    switch (state) {
    case IDLE:
        if ((wait_t -= dt) <= 0) _plan();
        break;
    case TO_LAKE:
        if (arrived()) _enter(FILLING);
        break;
    case FILLING: _fill(dt); break;
    case TO_TANK: _approach(dt); break;
    case POURING: _pour(dt); break;
    }
    step_path(dt);
}

bool WaterWorker::resting() const { return FarmSchedule::inst && !is_visible(); }
int WaterWorker::cans() const { return stack->count_kind(CAN); }

// During the break, another carrier can serve the tank. This one keeps the cans.
void WaterWorker::left_work() { _enter(IDLE); }

void WaterWorker::_enter(State next) {
    if (state == FILLING) _lean(0, 0, 1);
    if (next == IDLE) _release();
    state = next;
    wait_t = 0;
}

void WaterWorker::_lean(float pitch, float floor_y, float share) {
    posing::ease_height(model, floor_y, share);
    posing::ease_pitch(parts[BODY], pitch, share);
    mark_pose();
}

// ---- the round

void WaterWorker::_plan() {
    const Dictionary tank = manager->pick(get_position(), 1);
    if (tank.is_empty()) return _wait_by_lake();
    const int in_hand = cans();
    _aim(tank, std::min(in_hand > 0 ? in_hand : stack->capacity, int(FarmWater::room(tank))));
    if (in_hand > 0) return _go_tank();
    _walk(manager->shore(Vector3(tank["at"]).x));
    _enter(TO_LAKE);
}

void WaterWorker::_wait_by_lake() {
    const Vector3 spot = manager->idle_spot(int(manager->workers.find(this)));
    if (arrived() && get_position().distance_to(spot) > NEAR_HIS_SPOT_M) _walk(spot);
    wait_t = IDLE_S;
}

void WaterWorker::_fill(float dt) {
    _lean(LEAN, DECK_Y, posing::ease_share(10, dt));
    if ((wait_t -= dt) > 0) return;
    if (stack->is_full()) return _go_tank();
    wait_t = FILL_A_CAN_S;
    stack->add(Item::spawn(CAN, get_global_position() + Vector3(0, 0.3f, -0.6f)));
    Sfx::inst->play_at("worker_pick", get_global_position(), get_instance_id());
}

void WaterWorker::_go_tank() {
    if (!_target_stands()) return _enter(IDLE);
    _walk(target["at"]);
    _enter(TO_TANK);
}

void WaterWorker::_approach(float dt) {
    if ((check_t -= dt) <= 0) {
        check_t = CHECK_EVERY_S;
        if (!_target_stands()) return _enter(IDLE);
    }
    if (arrived()) _enter(POURING);
}

void WaterWorker::_pour(float dt) {
    if ((wait_t -= dt) > 0) return;
    if (cans() > 0 && _target_stands() && double(target["cap"]) - double(target["level"]) >= WORTH_A_CAN) {
        _pour_can();
        wait_t = POUR_A_CAN_S;
    } else {
        _enter(IDLE);
        wait_t = AFTER_POURING_S;
    }
}

void WaterWorker::_pour_can() {
    ItemCore *can = stack->take(CAN);
    can->fly_to(FarmWater::barrel_at(target) + Vector3(0, 0.9f, 0), CAN_FLIES_S);
    after(can, CAN_FLIES_S, [can] { can->queue_free(); });
    target["level"] = std::min(double(target["cap"]), double(target["level"]) + 1);
    _promise(std::max(0, promised - 1));
    FarmWater::_show(target);
    work_done();
    Sfx::inst->play_at("worker_drop", get_global_position(), get_instance_id());
}

// Carriers leave and reach the lake at right angles to its shore.
void WaterWorker::_walk(const Vector3 &to) {
    Array points;
    if (get_position().z < LAKESIDE_Z) points.append(Vector3(get_position().x, 0, LANE_Z));
    if (to.z < LAKESIDE_Z) points.append(Vector3(to.x, 0, LANE_Z));
    points.append(to);
    walk_to(points);
}

// ---- the promise: a tank's "reserved" is always the sum of its carriers' `promised`

void WaterWorker::_promise(int n) {
    target["reserved"] = std::max(0.0, double(target["reserved"]) + (n - promised));
    promised = n;
}

void WaterWorker::_aim(const Dictionary &tank, int n) {
    _release();
    target = tank;
    _promise(std::max(1, n));
}

void WaterWorker::_release() {
    if (!target.is_empty()) _promise(0);
    target = Dictionary();
}

bool WaterWorker::_target_stands() const { return vcast<Node>(target.get("node", Variant())); }
