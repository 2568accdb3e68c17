#include "src/game/world.h"

#include "src/game/bank.h"
#include "src/game/callable_helpers.h"
#include "src/game/cinematic.h"
#include "src/game/clocks.h"
#include "src/game/dev/switch_table.h"
#include "src/game/hud.h"
#include "src/game/main.h"
#include "src/game/player.h"
#include "src/game/record.h"
#include "src/game/sfx.h"
#include "src/game/tutorial.h"
#include "src/game/wardrobe.h"

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

static constexpr float TUTORIAL_DELAY_S = .6f, WELCOME_DELAY_S = 1;
static constexpr int LEAST_AWAY_S = 120, LEAST_LEVELS = 4, LEAST_PAY = 10;
static constexpr float OFFLINE_SHARE = .3f;                             // of what the farm earns while it is played
static constexpr float GUESSED_RATE = .4f, GUESSED_RATE_A_LEVEL = .15f; // money per second, until income is measured
static constexpr int COLLECT_BUZZ_MS = 100;

void World::_arrive_home() {
    if (fresh) tut = "pending";
    cinematic->intro(fresh);
    if (std::exchange(debug_tut, false) || (tut == "pending" && !Main::autoplay))
        _after_cine(TUTORIAL_DELAY_S, Callable(this, "start_tutorial"));
    if (debug_away >= 0) played_until = bank->there_until = clocks::date_s() - std::exchange(debug_away, -1);
    _end_absence();
}

// ---- The time away

static void ring_the_till() {
    Sfx::inst->play("money_in");
    Sfx::inst->buzz(COLLECT_BUZZ_MS);
}

// The player is paid for the time in which the farm stood still: while the game was closed or paused, or the computer
// slept.
void World::_end_absence() {
    const double now = clocks::date_s(), away_s = now - std::exchange(played_until, now);
    if (away_s < LEAST_AWAY_S) return;
    _pay_for(int64_t(away_s));
}

namespace {
// The totals on the WELCOME BACK card while it waits or is open. Further absences in that time are added to them.
struct Told {
    int64_t paid_s = 0, earned = 0;
    bool is_open = false;
};
} // namespace

void World::_pay_for(int64_t away_s) {
    if (total_levels() < LEAST_LEVELS || Main::autoplay || switched_on("--calm")) return;
    const int64_t paid_s = MIN(away_s, int64_t(OFFLINE_MAX));
    const float rate = earn_rate > 0 ? earn_rate : GUESSED_RATE + GUESSED_RATE_A_LEVEL * float(total_levels());
    // The outfit's bonus counts, but boosts don't: none would have lasted that long.
    const float cash_bonus = record::dictionary(Wardrobe::OUTFITS()[outfit], "bonus").get("cash", 0);
    const auto earned = int64_t(float(paid_s) * rate * (1 + cash_bonus) * OFFLINE_SHARE);
    if (earned < LEAST_PAY) return;

    UtilityFunctions::print("SOWBROOK offline away=", away_s, " rate=", String::num(rate, 2), " paid=", earned);
    gain(earned, player->get_global_position() + Vector3(0, 3, 0)); // paid even if the player ignores the card

    static std::weak_ptr<Told> last;
    std::shared_ptr<Told> told = last.lock();
    const bool has_card = bool(told);
    if (!has_card) last = told = std::make_shared<Told>();
    told->paid_s += paid_s;
    told->earned += earned;
    const auto welcome = [this, told] {
        told->is_open = true;
        Sfx::inst->play("welcome_back");
        hud->show_offline(told->paid_s, told->earned, fn(this, [told] { ring_the_till(); }));
    };
    if (told->is_open) return welcome();
    if (!has_card) after(this, WELCOME_DELAY_S, [this, welcome] { hud->open_when_free(fn(this, welcome)); });
}

// ---- The tutorial

void World::_after_cine(float delay_s, const Callable &then) {
    if (!cinematic->active) return after(this, delay_s, [then] { then.call(); });
    // One cinematic may start the next, so look again a frame later.
    const Callable again = fn(this, [this, delay_s, then] { _after_cine(delay_s, then); });
    auto wait_a_frame = [this, again] { get_tree()->connect("process_frame", again, CONNECT_ONE_SHOT); };
    cinematic->connect("finished", fn(this, wait_a_frame), CONNECT_ONE_SHOT);
}

void World::start_tutorial() {
    if (player->is_apart(player->get_position())) travel_to("eggs"); // the tutorial takes place on the egg farm
    if (tutorial) tutorial->queue_free();                            // the new one starts from the beginning
    tutorial = memnew(Tutorial);
    tutorial->world = this;
    tutorial->replay = tut == "done"; // `tut` stays "done": nobody has to finish the tutorial twice
    add_child(tutorial);
}

void World::tutorial_done() {
    tutorial = nullptr;
    tut = "done";
    _save();
}
