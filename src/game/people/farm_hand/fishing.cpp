// The angler. The fish on the hook are for show: the pond counts its catch, and the angler brings it to the tray.

#include "src/game/farm_hand.h"

#include "src/game/chance.h"
#include "src/game/models/kit/parts.h"
#include "src/game/posing.h"
#include "src/game/producer.h"

using namespace parts;
using namespace posing;

static constexpr chance::Range BITE_AFTER_S{2.2f, 4.8f};
static constexpr float ANGLER_SPEED = 2.1f, CLIMB_SPEED = 1.6f; // m/s
static constexpr float DOCK_HEIGHT = .3f, DOCK_HALF_WIDTH = .42f, DOCK_START_Z = 1.95f, DOCK_END_Z = .2f,
                       SHORE_Z = 2.15f;
static constexpr float CAST_S = 0.8f, FLIGHT_S = 0.45f, BITE_S = 0.9f, REEL_S = 1;
// Fish that the pond has ready. Above MANY_FISH the next one bites at once; up to FEW_FISH the angler makes a second
// catch before going to the tray.
static constexpr int MANY_FISH = 9, FEW_FISH = 3;
static constexpr float ARM_RATE = 12; // easing rate per second, for ease_share()

static Vector3 on_dock(float z) { return Vector3(Producer::DOCK_X(), 0, z); }
static Vector3 arc(const Vector3 &from, const Vector3 &to, float height, float done) {
    return from.lerp(to, done) + Vector3(0, height * std::sin(PI * done), 0);
}

static Node3D *rod_model() {
    return model({
        {CYL, {.03, .03, .22}, "3e2723", {0, 0, -.05}, 6, {QUARTER, 0, 0}}, // handle
        {CYL, {.022, .012, 1.6}, "a1887f", {0, 0, -.95}, 5, {QUARTER, 0, 0}},
        {CYL, {.04, .04, .06}, "90a4ae", {.05, -.02, -.12}, 8, {0, 0, QUARTER}}, // reel
    });
}

static Node3D *bobber_model() {
    return model({
        {BALL, .05, "e53935", {0, .02, 0}, 8},
        {BALL, .05, "fafafa", {0, .055, 0}, 8, {1, .5, 1}},
    });
}

void FarmHand::_gear() {
    gear = parts::frame(parts[ARM_R], {0, -.41f, 0}, {-.29f, 0, 0});
    gear->add_child(Models::flatten(rod_model(), "fishing_rod"));
    rod_tip = parts::frame(gear, {0, 0, -1.75f});
    bobber = Models::flatten(bobber_model(), "bobber", false);
    hooked = Producer::pond_fish(0);
    hooked->set_scale({.75f, .75f, .75f});
    for (Node3D *piece : {bobber, hooked}) {
        piece->hide();
        yard->add_child(piece);
    }
    line = make_cord(yard, .006f, Color(), 3);
    line->set_material_override(Models::mat(Paint("eceff1"), 0.5f, true));
    speed = ANGLER_SPEED;
    set_position(on_dock(2.3f));
}

void FarmHand::_fish_process(float dt) {
    const Vector3 at = get_position();
    const bool on_planks = std::abs(at.x - Producer::DOCK_X()) < DOCK_HALF_WIDTH && at.z < DOCK_START_Z;
    set_position(at.move_toward({at.x, on_planks ? DOCK_HEIGHT : 0, at.z}, CLIMB_SPEED * dt));

    switch (state) {
    case CASTING: _cast(dt); break;
    case WAITING: _wait_for_bite(dt); break;
    case REELING: _reel_in(dt); break;
    case HANDING_OVER:
        if (!_hand_over(dt)) return;
        gear->show();
        state = IDLE;
        timer = 0.6f;
        return;
    default: return _walk_the_dock(dt);
    }
    mark_pose();
    _draw_line();
}

void FarmHand::_walk_the_dock(float dt) {
    if (state == IDLE && timer <= 0) {
        state = WALKING;
        walk_to({on_dock(SHORE_Z), on_dock(DOCK_END_Z)});
    }
    step_path(dt);
    if (!arrived()) return;
    if (state == WALKING) _start_cast();
    if (state == CARRYING) _arrive_at_tray();
}

void FarmHand::_start_cast() {
    _stand();
    state = CASTING;
    timer = CAST_S;
    const Vector3 off = around(chance::between(.6f, 1.35f), chance::between(1.15f * PI, 1.6f * PI));
    cast_at = Models::POND_C() + Vector3(1.05f * off.x, .2f, .78f * off.z);
    _face_to(cast_at);
}

void FarmHand::_cast(float dt) {
    const bool thrown = timer <= FLIGHT_S;
    ease_pitch(parts[ARM_R], thrown ? .95f : -.7f, ease_share(ARM_RATE, dt));
    ease_pitch(parts[ARM_L], .5f, ease_share(ARM_RATE, dt));
    if (!thrown) return;
    bobber->set_position(arc(_tip(), cast_at, .6f, std::min(1.0f, 1 - timer / FLIGHT_S)));
    bobber->show();
    if (timer > 0) return;
    yard->splash(cast_at, .35f);
    state = WAITING;
    timer = BITE_AFTER_S.draw();
}

void FarmHand::_wait_for_bite(float dt) {
    ease_pitch(parts[ARM_R], .85f, ease_share(ARM_RATE, dt));
    const bool bites = timer < BITE_S;
    if (yard->catch_pending > MANY_FISH) timer = std::min(timer, BITE_S);
    if (bites && !std::exchange(bit, true)) yard->splash(cast_at, .3f);
    const double dip = bites ? -.07 * std::abs(std::sin(14 * clock_s())) : .012 * std::sin(3 * clock_s());
    bobber->set_position(cast_at + Vector3(0, float(dip), 0));
    if (timer > 0) return;
    bit = false;
    yard->splash(cast_at, .7f);
    state = REELING;
    timer = REEL_S;
}

void FarmHand::_reel_in(float dt) {
    ease_pitch(parts[ARM_R], 1.15f, ease_share(ARM_RATE, dt)); // raises the arm, so that the fish leaves the water
    bobber->set_position(arc(cast_at, _tip() - Vector3(0, .35f, 0), .4f, std::min(1.0f, 1 - timer / REEL_S)));
    hooked->set_position(bobber->get_position() - Vector3(0, .12f, 0));
    hooked->set_rotation({QUARTER, 0, .5f * float(std::sin(clock_s() / 0.06))}); // nose up, thrashing
    hooked->set_visible(timer > 0);
    if (timer > 0) return;
    bobber->hide();
    catches++;
    _after_catch();
}

void FarmHand::_after_catch() {
    const int pending = yard->catch_pending;
    if (pending == 0 || (pending <= FEW_FISH && catches < 2)) return _start_cast();
    catches = 0;
    _stand();
    gear->hide();
    _carry_out({on_dock(SHORE_Z), Vector3(1.75f, 0, 2.6f)});
}

Vector3 FarmHand::_tip() const { return yard->to_local(rod_tip->get_global_position()); }

void FarmHand::_draw_line() {
    if (!bobber->is_visible()) return line->hide();
    stretch(line, rod_tip->get_global_position(), bobber->get_global_position() + Vector3(0, .06f, 0));
}
