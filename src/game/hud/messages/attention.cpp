#include "src/game/attended.h"
#include "src/game/cinematic.h"
#include "src/game/clocks.h"
#include "src/game/hud.h"
#include "src/game/loading.h"
#include "src/game/main.h"
#include "src/game/world.h"

#include <godot_cpp/classes/display_server.hpp>
#include <godot_cpp/classes/tween.hpp>

constexpr double GONE_AFTER_S = 120, READS_FOR_S = 10;

// When the player last did something. This must outlive the HUD, which is rebuilt with the farm when the bank takes an
// area.
static double there_at_s = 0;

void Hud::player_is_there() { there_at_s = clocks::uptime_s(); }

double Hud::idle_s() { return clocks::uptime_s() - there_at_s; }

static bool was_there_within(double seconds) {
    return Main::autoplay || (Hud::idle_s() < seconds && DisplayServer::get_singleton()->window_is_focused());
}

bool is_attended() { return was_there_within(GONE_AFTER_S); }
bool is_read() { return was_there_within(READS_FOR_S); }

static bool shows_the_farm(const World *farm) {
    return !Loading::open && (!farm || (!farm->loading && !farm->cinematic->active));
}

bool Hud::can_be_read(const Control *part) const {
    if (!is_visible() || !shows_the_farm(world)) return false;
    if (overlay_free()) return true;
    while (part && part->get_parent() != root) part = part->get_parent_control();
    return part && part->get_index() > overlay->get_index();
}

void Hud::_run_while_read(const Control *card, Tween *clock) const {
    const bool waits = card != note && !is_read(); // questions wait for the player, notes don't
    clock->set_speed_scale(card->is_visible() && can_be_read(card) && !waits);
}

bool Hud::may_interrupt() const { return can_be_read() && prompts.is_empty() && !tutorial_card; }

void Hud::open_when_free(const Callable &card) { cards_to_open.push_back(card); }

void Hud::_open_next_card() {
    if (!cards_to_open.is_empty() && may_interrupt()) Callable(cards_to_open.pop_front()).call();
}
