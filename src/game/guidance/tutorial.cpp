#include "src/game/tutorial.h"

#include "src/game/hud.h"
#include "src/game/player.h"
#include "src/game/sfx.h"
#include "src/game/tips.h"
#include "src/game/world.h"

#include <godot_cpp/variant/utility_functions.hpp>

constexpr float WALKED_M = 2;
constexpr float READING_S = 5;           // a step that asks for nothing lasts this long
constexpr float PASSED_OVER_AFTER_S = 4; // a step that can't be done anywhere is skipped after this long

const Array &Tutorial::STEPS() {
    // clang-format off
    static const Array steps = Array::make(
        Array::make("DRAG ANYWHERE TO WALK",                                           "move"),
        Array::make("WALK THROUGH THE CHICKEN FEED FIELD\nTO HARVEST IT",              "pick"),
        Array::make("CARRY THE FEED TO THE FEED STALL",                                "give"),
        Array::make("CUSTOMERS PAY ON THE GREY TILE:\nWALK OVER IT TO GRAB THE CASH", "cash"),
        Array::make("STAND ON A PRICE TILE TO BUY A COOP",                             "upgrade"),
        Array::make("HENS ONLY LAY WHEN THEY EAT:\nKEEP FEED IN THE TROUGH BY THE COOP", "wait"),
        Array::make("THE BLUE ARROW ALWAYS SHOWS\nWHAT TO DO NEXT",                    "wait"),
        Array::make("YOU CARRY GOODS ON YOUR BACK,\nYOUR MONEY IN ITS OWN COLUMN",     "wait"));
    // clang-format on
    return steps;
}

void Tutorial::_bind_methods() {
    ClassDB::bind_method(D_METHOD("note", "what"), &Tutorial::note);
    ClassDB::bind_method(D_METHOD("finish"), &Tutorial::finish);
    ClassDB::bind_method(D_METHOD("_skip"), &Tutorial::_skip);
}

void Tutorial::_ready() {
    if (replay) {
        steps = STEPS().duplicate();
        for (const Variant &tip : FarmTips::TEXT().values()) steps.push_back(Array::make(tip, "wait"));
    }
    start_at = world->player->get_position();
    _begin_step();
}

String Tutorial::kind() const { return step < steps.size() ? String(Array(steps[step])[1]) : String(); }

void Tutorial::note(const String &what) { notes[what] = true; }

bool Tutorial::_step_done() const {
    const String wanted = kind();
    if (wanted == "move") return world->player->get_position().distance_to(start_at) > WALKED_M;
    if (wanted == "wait") return wait_time >= READING_S;
    if (wanted == "pick" && world->player->stack->has_kind("corn")) return true;
    if (wanted == "pick" || wanted == "give") return notes.has("give");
    return wanted == "upgrade" ? world->level_of("coop_a") > 0 : notes.has(wanted);
}

// True until the player can see the card and is on the farm.
bool Tutorial::_waits() const {
    return world->tips->warns() || !world->hud->can_be_read() || world->player->is_apart(world->player->get_position());
}

void Tutorial::_process(double delta) {
    if (step >= steps.size() || is_queued_for_deletion() || _waits()) return;
    wait_time += float(delta);
    const bool has_place = kind() != "move" && kind() != "wait";
    nowhere_time = has_place && !is_set(world->guide_at) ? nowhere_time + float(delta) : 0;
    if (!_step_done() && nowhere_time < PASSED_OVER_AFTER_S) return;
    step++;
    wait_time = nowhere_time = 0;
    Sfx::inst->play("jingle_tut", 0, 0);
    if (step < steps.size())
        _begin_step();
    else
        finish();
}

void Tutorial::_begin_step() {
    UtilityFunctions::print("SOWBROOK tutorial step ", step + 1, "/", steps.size(), " ", kind());
    if (!world->tips->warns()) show_card();
}

void Tutorial::show_card() {
    const String text = Array(steps[step])[0];
    world->hud->show_hint(false);
    world->hud->tutorial(text, step, int(steps.size()), Callable(this, "_skip"));
    world->hud->pulse_side_buttons(text.begins_with("TAP MENU"));
}

void Tutorial::_skip() {
    UtilityFunctions::print("SOWBROOK tutorial skipped at step ", step + 1);
    finish();
}

void Tutorial::finish() {
    if (is_queued_for_deletion()) return;
    UtilityFunctions::print("SOWBROOK tutorial finished");
    step = int(steps.size());
    world->hud->tutorial("");
    world->hud->pulse_side_buttons(false);
    world->hud->toast("YOU'RE READY! GROW YOUR FARM!", Hud::TOAST_SUCCESS);
    world->tutorial_done();
    queue_free();
}
