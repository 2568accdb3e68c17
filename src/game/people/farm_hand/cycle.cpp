// A farm hand's round: to an animal or a few spots, work, carry to the tray, stroll.

#include "src/game/farm_hand.h"

#include "src/game/chance.h"
#include "src/game/people/farm_hand/jobs.h"
#include "src/game/places.h"
#include "src/game/posing.h"
#include "src/game/producer.h"

using namespace posing;

static constexpr float WALK_SPEED = 1.5f; // m/s
static constexpr float HOLD_S = 9;        // how long an animal stands still, for the approach and the work
static constexpr float BESIDE_COW = .55f, BESIDE_SHEEP = .7f; // metres from the animal's middle to the farm hand
// Half the width of the aisle, which is free of hives and trees.
static constexpr float AISLE = .7f;
static constexpr float GATE_Z = 1.7f, BY_TRAY_X = 1.75f;
static constexpr float HAND_OVER_S = 0.7f, LET_GO_S = 0.3f; // the goods are let go when LET_GO_S of HAND_OVER_S is left

void FarmHand::_ready() {
    speed = WALK_SPEED;
    _equip();
    if (job == "fish") _gear();
    far_skip = !gear; // out of view all but the angler stand still, and the yard delivers their goods itself
}

void FarmHand::_process(double delta) {
    const float dt = lod(float(delta));
    if (dt <= 0) return;
    timer -= dt;
    if (gear) return _fish_process(dt);

    if (state == WORKING) return _work(dt);
    if (state == HANDING_OVER) {
        if (!_hand_over(dt)) return;
        _stroll(chance::between(2, 4));
        path.push_front(Vector3(get_position().x, 0, GATE_Z)); // to get around the tray
    }
    if (state == IDLE && timer <= 0) _begin();
    step_path(dt);
    if (!arrived()) return;
    if (state == WALKING) _start_work();
    if (state == CARRYING) _arrive_at_tray();
}

void FarmHand::_stroll(float seconds) {
    state = IDLE;
    timer = seconds;
    walk_to({Vector3(chance::within(trade->spots ? AISLE : 1.2f), 0, chance::between(.6f, 1.3f))});
}

void FarmHand::_go(const Vector3 &point) {
    state = WALKING;
    walk_to({point});
}

void FarmHand::_begin() {
    if (yard->carried && yard->catch_pending == 0) return _stroll(1.5f);
    spots_done = 0;
    if (job == "milk" || job == "wool")
        _go_to_animal();
    else
        _go(_work_spot());
}

static Vector3 in_pen(const Vector3 &p) { return {std::clamp(p.x, -2.0f, 2.0f), 0, std::clamp(p.z, -.6f, 1.4f)}; }

void FarmHand::_go_to_animal() {
    target = yard->hold_animal(get_position(), HOLD_S);
    if (!target) {
        timer = 2;
        return;
    }
    // The farm hand works on the animal's right, unless the fence or the house is there.
    const Vector3 at = target->get_position();
    const Vector3 aside = target->get_basis().get_column(0).normalized() * (stool ? BESIDE_COW : BESIDE_SHEEP);
    const Vector3 right = in_pen(at + aside), left = in_pen(at - aside);
    _go(ground_distance(left, at) > ground_distance(right, at) + .01f ? left : right);
}

void FarmHand::_start_work() {
    state = WORKING;
    timer = trade->work_s;
    _stand();
    if (trade->spots)
        _face_to(get_position() + (trade->from_aisle ? Vector3(get_position().x, 0, 0) : Vector3(0, 0, -1)));
    if (!target) return;
    _face_to(target->get_position());
    if (!stool) return;
    stool->set_position(get_position());
    ease_yaw(stool, model->get_rotation().y); // puts the stool's bucket under the cow
    stool->show();
}

void FarmHand::_work(float dt) {
    _work_pose(dt);
    if (target) _face_to(target->get_position());
    if (timer > 0) return;
    if (target && job == "wool") yard->shear(target);
    _stand();
    if (++spots_done < trade->spots_a_round) return _go(_work_spot());
    if (stool) stool->hide();
    const float x = get_position().x >= 0 || yard->trough ? BY_TRAY_X : -BY_TRAY_X; // keeps clear of the trough
    _carry_out({Vector3(x, 0, GATE_Z), Vector3(x, 0, Producer::TRAY_AT.z)});
    if (trade->spots) path.push_front(Vector3(std::clamp(get_position().x, -AISLE, AISLE), 0, 1.4f));
}

void FarmHand::_carry_out(const Array &way) {
    carried->show();
    state = CARRYING;
    walk_to(way);
}

void FarmHand::_arrive_at_tray() {
    state = HANDING_OVER;
    timer = HAND_OVER_S;
    _stand();
    _face_to(Producer::TRAY_AT);
}

bool FarmHand::_hand_over(float dt) {
    _crouch(-.45f, 0, {}, ease_share(10, dt));
    if (timer <= LET_GO_S && carried->is_visible()) {
        carried->hide();
        yard->deliver_catch(carried->get_global_position()); // does nothing for milk and eggs, which are never pending
    }
    if (timer > 0) return false;
    _stand();
    return true;
}

void FarmHand::_face_to(const Vector3 &point) { ease_yaw(model, yaw_toward(point - get_position())); }

void FarmHand::_stand() {
    velocity = Vector3();
    for (Node3D *joint : {parts[ARM_L], parts[ARM_R], model}) ease_pitch(joint, 0);
    ease_roll(parts[BODY], 0);
    _crouch(0, 0, {}, 1);
}
