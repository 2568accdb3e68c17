#include "src/game/tutorial.h"

#include "src/game/hud.h"
#include "src/game/player.h"
#include "src/game/sfx.h"
#include "src/game/tips.h"
#include "src/game/world.h"

constexpr float WALKED_M = 2;
constexpr float READING_S = 5; // of a step that asks for nothing

const Array &Tutorial::STEPS() {
    // clang-format off
    static const Array steps = Array::make(
        Array::make("DRAG ANYWHERE TO WALK",                                           "move"),
        Array::make("WALK THROUGH THE CHICKEN FEED FIELD\nTO HARVEST IT",              "pick"),
        Array::make("CARRY THE FEED TO THE FEED STALL",                                "give"),
        Array::make("CUSTOMERS PAY ON THE GREEN TILE:\nWALK OVER IT TO GRAB THE CASH", "cash"),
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
    set_process_mode(PROCESS_MODE_PAUSABLE);
    if (replay) {
        steps = STEPS().duplicate();
        for (const Variant &tip : FarmTips::TEXT().values()) steps.push_back(Array::make(tip, "wait"));
    }
    start_at = world->player->get_position();
    _show();
}

String Tutorial::kind() const { return step < steps.size() ? String(Array(steps[step])[1]) : String(); }

void Tutorial::note(const String &what) { notes[what] = true; }

bool Tutorial::_step_done() const {
    const String wanted = kind();
    if (wanted == "move") return world->player->get_position().distance_to(start_at) > WALKED_M;
    if (wanted == "pick") return world->player->stack->count() > 0 || notes.has("give");
    if (wanted == "wait") return wait_time >= READING_S;
    return notes.has(wanted);
}

void Tutorial::_process(double delta) {
    if (step >= steps.size() || is_queued_for_deletion()) return;
    wait_time += float(delta);
    if (!_step_done()) return;
    step++;
    wait_time = 0;
    Sfx::inst->play("jingle_tut", 0, 0);
    if (step < steps.size())
        _show();
    else
        finish();
}

void Tutorial::_show() {
    const String text = Array(steps[step])[0];
    UtilityFunctions::print("SOWBROOK tutorial step ", step + 1, "/", steps.size(), " ", kind());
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
