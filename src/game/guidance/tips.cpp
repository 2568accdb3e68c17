#include "src/game/tips.h"

#include "src/game/attended.h"
#include "src/game/bank.h"
#include "src/game/farm_data.h"
#include "src/game/hud.h"
#include "src/game/main.h"
#include "src/game/tutorial.h"
#include "src/game/world.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

// Real seconds, whatever the game's speed.
constexpr float TIP_STAY_S = 9, WARNING_STAY_S = 14, GAP_S = 1.5f, WATCH_EVERY_S = 3;
// At about this farmer level, buying from pads alone becomes a slow way to reach the level that unlocks the next land,
// and the pads run out before the food court is unlocked.
constexpr int MARKET_NEEDED_FROM_LEVEL = 10;

// When the tutorial is replayed, it also shows these tips, in this order.
const Dictionary &FarmTips::TEXT() {
    // clang-format off
    static const Dictionary tips = D({
        {"menu",      "TAP MENU ON THE RIGHT FOR THE MARKET,\nBANK, BOOSTS, STYLE, DECOR AND GOALS"},
        {"truck",     "TRADER TRUCKS ARE ON THE MAP:\nTAP ONE TO WALK STRAIGHT TO IT"},
        {"vip",       "A VIP TRUCK PAYS ABOUT 4X:\nLOAD IT BEFORE ITS CLOCK RUNS OUT"},
        {"gift",      "KEEP PLAYING TO EARN GIFT BOXES:\nTAP THE BOX UNDER MENU TO OPEN IT"},
        {"gold",      "KEEP YOUR GOLDEN EGGS: EACH EXTRA EGG\nSELLS FOR 10% MORE AT THE MARKET"},
        {"breakdown", "BROKEN HOUSES AND FACTORIES STOP\nUNTIL A SERVICE WORKER FIXES THEM"},
        {"services",  "HIRE A CARPENTER, AN ELECTRICIAN AND A VET\nIN SERVICES (FIRST SQUARE ON THE MAP)"},
        {"pharmacy",  "HUNGRY OR TIRED ANIMALS FALL ILL:\nTHE VET CALLS AND THE PHARMACY SELLS\n"
                      "THE MEDICINE - BUY IT IN TIME!"},
        {"bank",      "THE BANK LENDS MONEY ON LAND YOU OWN:\nIT TAKES AN INSTALLMENT EVERY DAY"},
        {"homes",     "WORKERS NOW SLEEP AT NIGHT AND TAKE A\nLUNCH BREAK: RESTED WORKERS ARE FASTER.\n"
                      "A NIGHT SHIFT KEEPS THE FARM GOING"},
        {"ahwa",      "WORKERS TAKE COFFEE BREAKS AT THE AHWA,\nONE AT A TIME: COFFEE MAKES THEM FASTER -\n"
                      "KEEP THE AHWA STOCKED WITH GROUND COFFEE"},
        {"canteen",   "AT THE LUNCH WHISTLE ALL THE WORKERS\nEAT TOGETHER IN THE CANTEEN: A SHORT\n"
                      "BREAK, THEN THEY WORK FASTER"},
        {"cover",     "A TEAMMATE COVERS FOR A WORKER ON A\nBREAK: X2 MEANS HE CARRIES DOUBLE AND\n"
                      "WALKS FASTER UNTIL HIS COLLEAGUE IS BACK"},
        {"homes_fix", "A LEAKING PIPE OR A BROKEN TV MEANS\nWORKERS REST WORSE: HIRE A PLUMBER AND\n"
                      "APPLIANCE REPAIR IN SERVICES"},
        {"levels",    "NEW LAND WAITS FOR A HIGHER LEVEL:\nEVERY UPGRADE COUNTS. BUILD MORE AT\n"
                      "THE MARKET - ITS UPGRADES ARE CHEAP"},
    });
    // clang-format on
    return tips;
}

void FarmTips::_bind_methods() {
    ClassDB::bind_method(D_METHOD("show", "key"), &FarmTips::show);
    ClassDB::bind_method(D_METHOD("alert", "text"), &FarmTips::alert);
    ClassDB::bind_method(D_METHOD("load_from", "farm", "fresh"), &FarmTips::load_from);
    ClassDB::bind_method(D_METHOD("to_save"), &FarmTips::to_save);
    ClassDB::bind_method(D_METHOD("_dismiss"), &FarmTips::_dismiss);
}

void FarmTips::show(const String &key) {
    if (seen.has(key) || !TEXT().has(key) || queue.has(key)) return;
    if (world && !world->loading && !world->visiting) queue.push_back(key);
}

void FarmTips::alert(const String &text) {
    if (!queue.has("!" + text)) queue.push_front("!" + text);
}

void FarmTips::_dismiss() { show_time = MIN(show_time, 0.01f); }

static bool is_alert(const String &key) { return key.begins_with("!"); }

// Whether tips have to wait for the tutorial, even if it is only about to begin: it would replace the tip's card, and
// the tip would count as read. Bots never get a tutorial.
bool FarmTips::lessons_come_first() const { return world->tutorial || (world->tut == "pending" && !Main::autoplay); }

void FarmTips::_process(double delta) {
    if (!world || world->visiting || !world->hud->can_be_read() || !is_read()) return;
    const float dt = float(delta / MAX(0.01, Engine::get_singleton()->get_time_scale()));
    watch_time -= dt;
    if (watch_time <= 0) _watch();
    if (show_time > 0) {
        show_time -= dt;
        if (show_time <= 0) _take_card_away();
        return;
    }
    gap_time -= dt;
    if (gap_time > 0 || queue.is_empty()) return;
    if (is_alert(queue[0]) || !lessons_come_first()) _show_next();
}

// Shows the tips that no event triggers.
void FarmTips::_watch() {
    watch_time = WATCH_EVERY_S;
    if (!seen.has("menu"))
        for (const String area : world->open_regions.keys())
            if (area != "eggs" && area != "service") show("menu");
    const FarmBank *bank = world->bank;
    if (!seen.has("bank") && bank && !bank->active() && !bank->options().is_empty()) show("bank");
    if (!world->lock_signs.is_empty() && world->farmer_level() >= MARKET_NEEDED_FROM_LEVEL) show("levels");
}

void FarmTips::_show_next() {
    const String key = queue.pop_front();
    is_warning = is_alert(key);
    if (!is_warning) seen[key] = true;
    UtilityFunctions::print("SOWBROOK tip ", key.left(40).replace("\n", " "));
    world->hud->tutorial(is_warning ? key.substr(1) : String(TEXT()[key]), 0, is_warning ? -1 : 0,
                         Callable(this, "_dismiss"));
    world->hud->pulse_side_buttons(key == "menu");
    show_time = is_warning ? WARNING_STAY_S : TIP_STAY_S;
}

void FarmTips::_take_card_away() {
    gap_time = GAP_S;
    if (world->tutorial) { // the tutorial has replaced a tip's card, but not a warning's
        if (is_warning) world->tutorial->show_card();
        return;
    }
    world->hud->tutorial("");
    world->hud->pulse_side_buttons(false);
}

Array FarmTips::to_save() const { return seen.keys(); }

void FarmTips::load_from(const Dictionary &farm, bool fresh) {
    seen.clear();
    const Variant saved = farm.get("tips", Variant());
    const Array keys = saved.get_type() == Variant::ARRAY ? Array(saved) : fresh ? Array() : TEXT().keys();
    for (const Variant &key : keys) seen[String(key)] = true;
}
