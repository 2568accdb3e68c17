// The butcher's round. It is never cut short: each state waits until its walk and its time are over.

#include "src/game/butcher.h"

#include "src/game/models/kit/parts.h"
#include "src/game/posing.h"
#include "src/game/production/butcher/places.h"

using namespace slaughter_yard;

constexpr float WALK_SPEED = 1.7f; // m/s
constexpr float HONES_S = 1.5f;    // the butcher hones the knife at least this long before the next calf

// For each place, in seconds after the butcher's arrival: when they act, stop bending over, and leave.
constexpr float HOOK_TAKEN_S = 0.6f, AT_RACK_S = 0.9f;
constexpr float HOOK_SET_S = 0.6f, BENT_OVER_CALF_S = 1, AT_CALF_S = 1.2f;
constexpr float GATHERED_S = 0.5f, BENT_OVER_BLOCK_S = 0.6f, AT_BLOCK_S = 0.7f;

void Butcher::_bind_methods() { ClassDB::bind_method(D_METHOD("_setup"), &Butcher::_setup); }

void Butcher::_ready() {
    // clang-format off
    build(parts::person_look({{"skin", "d9a07a"}, {"shirt", "eeeeee"}, {"pants", "37474f"}, {"shoes", "212121"},
                              {"hair", "2b1d14"}, {"style", "cap"}, {"cap", "fafafa"}, {"beard", true},
                              {"apron", "f4f4f4"}, {"blood", true}}));
    // clang-format on
    model->set_scale({.8f, .8f, .8f});
    speed = WALK_SPEED;
    _add_tools();
    set_position(REST_AT);
    call_deferred("_setup");
}

void Butcher::_setup() {
    _add_props();
    _add_calf();
    ready = true;
}

void Butcher::_work(float dt) {
    // In the order of State.
    static constexpr void (Butcher::*STEPS[])(float) = {
        &Butcher::_rest,     &Butcher::_fetch, &Butcher::_lead, &Butcher::_kill,   &Butcher::_take_hook,
        &Butcher::_set_hook, &Butcher::_hoist, &Butcher::_cut,  &Butcher::_gather, &Butcher::_deliver};
    const auto step = STEPS[state];
    (this->*step)(dt);
    _update_hook(dt);
    if (state < KILL) _clean_up(dt);
}

void Butcher::animate(float dt) {
    StationWorker::animate(dt);
    if (state != LEAD) return;
    posing::ease_pitch(parts[ARM_L], -.55f); // the rope runs behind the butcher
    posing::ease_pitch(model, -.18f);
}

void Butcher::_rest(float dt) {
    if (!_walk(dt)) return;
    face({.3f, 0, -1}, dt);
    _arms(.75f, .95f + .22f * std::sin(10 * t), dt, 10); // hones the knife
    if (t > HONES_S && _has_work()) _go(FETCH, {IN_AT});
}

void Butcher::_fetch(float dt) {
    if (!_walk(dt)) return;
    _enter(LEAD);
    _spawn_calf();
}

void Butcher::_take_hook(float dt) {
    if (!_walk(dt)) return;
    face({-1, 0, 0}, dt);
    _arms(t_arr < HOOK_TAKEN_S ? 2.2f : 1, .4f, dt, 10);
    if (t_arr > HOOK_TAKEN_S) hook_stage = IN_HAND;
    if (t_arr > AT_RACK_S) _go(SET_HOOK, {HIND_AT});
}

void Butcher::_set_hook(float dt) {
    if (!_walk(dt)) return;
    face({0, 0, -1}, dt);
    lean = t_arr < BENT_OVER_CALF_S ? -.5f : 0;
    _arms(1.3f, 1.1f, dt, 10);
    if (t_arr > HOOK_SET_S) hook_stage = IN_CALF;
    if (t_arr > AT_CALF_S) _go(HOIST, {WINCH_AT});
}

void Butcher::_gather(float dt) {
    if (!_walk(dt)) return;
    face({0, 0, -1}, dt);
    lean = t_arr < BENT_OVER_BLOCK_S ? -.35f : 0;
    _arms(1.2f, 1.2f, dt, 10);
    if (t_arr > GATHERED_S && !carrying) {
        carrying = true;
        tray->show();
        for (Node3D *chunk : chunks) chunk->hide();
    }
    if (t_arr > AT_BLOCK_S) _go(DELIVER, {PAST_BLOCK, OUT_AT});
}

void Butcher::_deliver(float dt) {
    if (!_walk(dt)) return;
    face({1, 0, 0}, dt);
    if (t_arr > HANDED_OVER_S && carrying) _hand_over(tray);
    if (t_arr > AT_OUTPUT_S) _go(REST, {PAST_BLOCK, BLOCK_STAND, REST_AT});
}
