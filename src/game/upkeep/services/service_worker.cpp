#include "src/game/chance.h"
#include "src/game/models/kit/parts.h"
#include "src/game/posing.h"
#include "src/game/puffs.h"
#include "src/game/service_models.h"
#include "src/game/services.h"

#include <godot_cpp/classes/label3d.hpp>

constexpr float RUN_SPEED = 7.5f; // m/s
constexpr float ROAD_Z = 1.8f;
constexpr float STROLL_EVERY_MIN_S = 3, STROLL_EVERY_MAX_S = 6, FIRST_STROLL_S = 2;
constexpr int WAITS = 0; // makes _show_count() show "?" while the worker waits for medicine

// Pitches in radians, the crouch in metres. Limbs that a trade doesn't name are straight.
struct ServiceWorker::Pose {
    float right_arm = 0, left_arm = 0;
    float left_leg = 0, lean = 0, crouch = 0;
    float right_arm_rate = 12; // easing rate per second, for ease_share()
    bool burst = false;        // chips or drops fly at this moment
};

namespace {

using Pose = ServiceWorker::Pose;

Pose hammering(double t) {
    const float lift = float(std::abs(std::sin(6 * t)));
    return {.right_arm = 1.2f + 1.3f * lift, .left_arm = 1, .right_arm_rate = 42, .burst = lift < 0.1f};
}
Pose wiring(double t) {
    return {.right_arm = float(2.6 + 0.15 * std::sin(3 * t)), .left_arm = float(2.4 + 0.15 * std::cos(2.6 * t))};
}
Pose examining(double t) {
    return {.right_arm = float(1.1 + 0.25 * std::sin(2 * t)), .left_arm = 0.9f, .crouch = 0.18f};
}
Pose wrenching(double t) {
    const float pull = float(std::sin(4 * t));
    return {.right_arm = 1 + 0.45f * pull, .left_arm = 1.1f, .left_leg = 1.4f, .crouch = 0.28f, .burst = pull > 0.97f};
}
Pose tinkering(double t) {
    return {.right_arm = float(1.4 + 0.15 * std::sin(2.5 * t)),
            .left_arm = float(1.2 + 0.15 * std::cos(3.1 * t)),
            .lean = -0.3f};
}

// In the order of FarmServices::TRADES().
constexpr struct Craft {
    Pose (*pose)(double t);
    Paint bits; // chips, drops or sparks that fly during the work
    bool glowing;
} CRAFTS[] = {
    {hammering, "d7b98a", false}, {wiring, "fff176", true},    {examining, "a5d6a7", false},
    {wrenching, "81d4fa", false}, {tinkering, "fff176", true},
};

CPUParticles3D *add_sparks(Node3D *tradesman, const Craft &craft) {
    const Puffs bits = {.amount = 16,
                        .lifetime_s = .5,
                        .spread_deg = 60,
                        .speed = {1.2, 2.4},
                        .gravity = {0, -6, 0},
                        .scale = {.5, 1},
                        .radius = .04,
                        .color = craft.bits};
    CPUParticles3D *sparks = bits.add_to(tradesman, Vector3(0, 1.2f, -0.5f));
    sparks->set_explosiveness_ratio(0.3f);
    sparks->set_material_override(Models::mat(craft.bits, 0.5f, craft.glowing));
    return sparks;
}

} // namespace

void ServiceWorker::_ready() {
    craft = int(FarmServices::TRADES().find(trade));
    build(ServiceModels::look(trade));
    speed = RUN_SPEED;
    parts::frame(parts[BODY], {0, 0.98f, 0.27f})
        ->add_child(Models::flatten(ServiceModels::back_load(trade), "back_load_" + trade));
    parts::frame(parts[ARM_R], {0, -0.42f, 0})->add_child(Models::flatten(ServiceModels::tool(trade), "tool_" + trade));
    sparks = add_sparks(this, CRAFTS[craft]);

    level_badge = Models::label("", 30, Color("fff59d"), Vector3(0, 2.45f, 0), this, true, 8);
    refresh_badge();
    count_label = Models::label("", 34, Color(1, 1, 1), Vector3(0, 2.85f, 0), this, true, 10);
    count_label->hide();
}

void ServiceWorker::refresh_badge() { level_badge->set_text(vformat("LV%d", services->level_of(shop_id))); }

void ServiceWorker::_process(double delta) {
    const float dt = lod(float(delta));
    if (dt == 0) return;
    if (busy() && !target) _go_home();
    if (state == WORKING) return _work(dt);
    if (state == IDLE) _stroll(dt);
    step_path(dt);
    if (!arrived()) return;
    if (state == GOING) _start_work();
    if (state == RETURNING) {
        state = IDLE;
        idle_t = FIRST_STROLL_S;
    }
}

void ServiceWorker::_stroll(float dt) {
    if ((idle_t -= dt) > 0) return;
    idle_t = chance::between(STROLL_EVERY_MIN_S, STROLL_EVERY_MAX_S);
    walk_to({home + Vector3(chance::within(1.2f), 0, chance::between(-0.4f, 0.6f))});
}

void ServiceWorker::_walk_by_road(const Vector3 &goal) {
    walk_to({Vector3(get_position().x, 0, ROAD_Z), Vector3(goal.x, 0, ROAD_Z), goal});
}

// ---- a job

void ServiceWorker::go_fix(Node3D *building, float seconds) {
    target = building;
    work_t = seconds;
    state = GOING;
    _walk_by_road(FarmServices::work_spot(building));
}

void ServiceWorker::treat(float seconds) { work_t = std::min(work_t, seconds); }

void ServiceWorker::cancel() {
    if (busy()) _go_home();
}

void ServiceWorker::_start_work() {
    state = WORKING;
    velocity = Vector3();
    sparks->set_emitting(true);
    count_label->show();
}

void ServiceWorker::_work(float dt) {
    Node3D *building = target;
    face(Vector3(0, 0, -1), dt); // toward the row of buildings
    if (services->waiting_med(building)) {
        _hold({}, dt);
        _show_count(WAITS);
        services->vet_arrived(building);
        return;
    }
    work_t -= dt;
    if (work_t <= 0) {
        _go_home();
        services->repaired(building);
        return;
    }
    _hold(CRAFTS[craft].pose(posing::clock_s()), dt);
    _show_count(int(std::ceil(work_t)));
}

void ServiceWorker::_show_count(int seconds) {
    if (seconds == shown_count) return;
    shown_count = seconds;
    count_label->set_text(seconds == WAITS ? String("?") : String::num_int64(seconds));
}

void ServiceWorker::_hold(const Pose &pose, float dt) {
    const float share = posing::ease_share(12, dt);
    posing::ease_pitch(parts[ARM_R], pose.right_arm, posing::ease_share(pose.right_arm_rate, dt));
    posing::ease_pitch(parts[ARM_L], pose.left_arm, share);
    posing::ease_pitch(parts[LEG_L], pose.left_leg, share);
    posing::ease_pitch(parts[LEG_R], 0, share);
    posing::ease_pitch(parts[BODY], pose.lean, share);
    posing::ease_roll(parts[BODY], 0, share);
    posing::ease_height(parts[BODY], -pose.crouch, share);
    mark_pose();
    if (pose.burst) sparks->restart();
}

void ServiceWorker::_go_home() {
    state = RETURNING;
    target = nullptr;
    sparks->set_emitting(false);
    count_label->hide();
    posing::ease_pitch(parts[BODY], 0);
    posing::ease_height(parts[BODY], 0);
    _walk_by_road(home);
}
