/*
 * Plays the management side of the farm by itself: buying, selling, borrowing, healing animals and
 * opening panels. _process runs three countdowns, for upkeep, a position report and the next
 * action of a fixed round. Each action is a plain function that takes the world and returns a line
 * for the log, and a table links these functions to their names. Purchases mostly go through calls
 * that return an empty text on success and a refusal otherwise.
 */
#include "src/game/bot_actions.h"

#include "src/game/advisor.h"
#include "src/game/bank.h"
#include "src/game/boosts.h"
#include "src/game/callable_helpers.h"
#include "src/game/decor.h"
#include "src/game/gifts.h"
#include "src/game/hud.h"
#include "src/game/market.h"
#include "src/game/player.h"
#include "src/game/services.h"
#include "src/game/unlock_tile.h"
#include "src/game/wardrobe.h"
#include "src/game/world.h"
#include "src/texts.h"

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/scene_tree_timer.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

static constexpr float ACTION_EVERY_S = 60, REPORT_EVERY_S = 15, UPKEEP_EVERY_S = 10;
static constexpr int THRIFT = 3; // the bot buys only what it could pay for this many times over
// EGGS_TO_SELL is a threshold, not a batch: with 29 eggs nothing is sold, with 30 all of them go.
static constexpr int MOST_MOVES = 6, EGGS_TO_SELL = 30, GOODS_TO_SELL = 5;

// Shared by all instances, so a new BotActions continues the round where the last one stopped, and
// the limit on moves still holds.
int BotActions::step = 0, BotActions::moves_done = 0;

template <typename... Parts> static void log_line(const Parts &...parts) {
    UtilityFunctions::print("SOWBROOK BOT ", parts...);
}

static String ok_or(const String &refusal) { return refusal.is_empty() ? "OK" : refusal; }
// At a price of 400 the bot needs 1200, so one purchase can't empty its purse.
static bool comes_easy(const World &world, int64_t price) { return world.money >= THRIFT * price; }

static void in_real_seconds(World &world, double seconds, std::function<void()> then) {
    // The flags let the timer run while the game is paused and ignore the time scale. Without the
    // first, the pause card would wait for a timer that the pause itself holds up.
    world.get_tree()->create_timer(seconds, true, false, true)->connect("timeout", fn(&world, std::move(then)));
}

// Closes the open panel after this many real seconds. Closing the pause card also resumes the game.
static void close_panel_in(World &world, double seconds) {
    in_real_seconds(world, seconds, [&world] { world.hud->_clear_overlay(); });
}

// ---- Pets, outfits and decorations

static String affordable_pet(const World &world, std::initializer_list<const char *> wishes) {
    // The order of the wishes decides, not the price: the first pet that is missing and can be
    // paid for wins. The full price is enough here, without the THRIFT margin.
    for (const String kind : wishes)
        if (!world.pets.has(kind) && world.money >= int64_t(Dictionary(Wardrobe::PETS()[kind])["price"])) return kind;
    return "";
}

static String buy_pet(World &world) {
    // The cat is on this list alone. keep_up uses a shorter one, so a cat is bought only when the
    // round comes to this action.
    const String kind = affordable_pet(world, {"dog", "pig", "horse", "cat"});
    if (kind.is_empty()) return vformat("nothing affordable (%s owned)", world.pets);
    return vformat("buy %s: %s", kind, ok_or(world.buy_pet(kind)));
}

static String send_pet_home(World &world) {
    if (world.pets.is_empty()) return "no pets";
    const String kind = world.pets.pick_random();
    // The pet is picked from those owned, so the empty check above has to come first.
    return vformat("toggle %s: %s", kind, world.toggle_pet_home(kind));
}

static String improve_horse(World &world) {
    if (!world.pets.has("horse")) return "no horse yet";
    // An empty text means that the upgrade went through. On any refusal the bot tries the cart
    // instead, and the log then shows only the cart's answer.
    if (world.upgrade_horse().is_empty()) return vformat("horse upgrade OK lv=%d", world.horse_lv);
    return "cart: " + ok_or(world.buy_cart());
}

static String buy_outfit(World &world) {
    // Stops at the first outfit not owned, even if the purchase is refused, so the same one is
    // tried again in the next round. Outfits with a "coop" entry are passed over.
    for (const String id : Wardrobe::OUTFITS().keys())
        if (!world.outfits.has(id) && !Dictionary(Wardrobe::OUTFITS()[id]).has("coop"))
            return vformat("outfit %s: %s", id, ok_or(world.buy_outfit(id)));
    return "all outfits owned";
}

static String buy_decor(World &world) {
    const String type = Decor::TYPES().keys().pick_random();
    // The price isn't checked beforehand, so a refusal simply ends up in the log.
    return vformat("decor %s: %s", type, ok_or(world.buy_decor(type)));
}

// ---- Bank and market

static String take_loan(World &world) {
    if (world.bank->active()) return vformat("loan running, left $%d", world.bank->remaining());
    const Array offers = world.bank->options();
    if (offers.is_empty()) return "no loan offers yet";
    const Dictionary offer = offers[0];
    return vformat("take $%d on %s: %s", offer["amount"], offer["region"], world.bank->take(offer["region"]));
}

static String pay_loan(World &world) {
    FarmBank *bank = world.bank;
    if (!bank->active()) return "no loan";
    // Overdue days come first. After that the loan is cleared in one go only if more than half the
    // money would remain: with 500 left to pay, 1001 clears it, while 1000 leads to pay_one.
    if (bank->overdue() > 0) return vformat("pay overdue: %s", bank->pay_overdue());
    if (2 * bank->remaining() < world.money) return vformat("pay all: %s", bank->pay_all());
    return vformat("pay one: %s", bank->pay_one());
}

static String buy_building(World &world) {
    // Takes the first type in the market's order that comes easy, not the cheapest.
    for (const String type : world.market->build_types())
        if (comes_easy(world, world.market->extra_price(type)))
            return vformat("build %s: %s", type, world.market->buy_extra(type));
    return "no building affordable";
}

static String sell_goods(World &world) {
    const Array kinds = world.market->sellable();
    if (kinds.is_empty()) return "nothing to sell";
    const String kind = kinds.pick_random();
    return vformat("sell %s: %d", kind, world.market->sell(kind, GOODS_TO_SELL));
}

static String take_offer(World &world) {
    // Loops by index because buy takes the position of the offer in the list.
    for (int i = 0; i < world.market->offers.size(); i++) {
        const Dictionary offer = world.market->offers[i];
        if (offer.get("sold", false) || !comes_easy(world, offer["price"])) continue;
        return vformat("order %s: %s", TraderMarket::label(offer), world.market->buy(i).is_empty());
    }
    return "no order affordable";
}

static String hire_helper(World &world) {
    const Array options = world.market->helper_options();
    if (options.is_empty()) return "no helpers";
    const Array option = options.pick_random();
    // An option is a row of id, title and price, in this order.
    const String id = option[0], title = option[1];
    const int price = option[2];
    if (!comes_easy(world, price)) return vformat("helper %s too dear", title);
    return vformat("hire %s: %s", title, world.market->hire(id, price).is_empty());
}

static String use_boost(World &world) {
    const String type = Boosts::TYPES().keys().pick_random();
    // Buys only when none is in stock. If the price is too high, use is still called and its
    // answer is logged.
    if (world.boosts->count(type) == 0 && comes_easy(world, world.boosts->price(type))) world.boosts->buy(type);
    return vformat("use %s: %s", type, world.boosts->use(type));
}

// ---- Looking after the farm

static String give_medicine(World &world) {
    FarmServices *services = world.services;
    for (const Variant &yard : services->jobs.keys()) {
        const Dictionary med = Dictionary(services->jobs[yard]).get("med", Dictionary());
        // Skips animals whose need isn't shown yet and those already treated. The first remaining
        // yard ends the loop, whether or not the medicine can be bought.
        if (!med.get("shown", false) || med.get("bought", false)) continue;
        if (!services->has_pharmacy()) return vformat("sick animal, no pharmacy yet (%ds left)", int(med["left"]));
        if (world.money < int64_t(med["price"])) return vformat("sick animal, can't afford $%d", med["price"]);
        services->buy_med(vcast<Node3D>(yard));
        // Logged here because _process calls this function in each frame with open jobs and drops
        // the returned text.
        log_line("medicine bought $", med["price"], " for ", med["product"]);
        return "bought";
    }
    return "no sick animal";
}

static String open_gift(World &world) {
    // Another open panel must not be replaced, so the box waits for a later call.
    if (world.unopened_gifts() == 0 || !world.hud->overlay_free()) return "no box waiting";
    world.hud->_show_gifts();
    const Dictionary held = world.gifts->open_next();
    // `held` is copied into the callback, which runs after this function has returned. The panel
    // stays up for about 5.5 real seconds in all: 1.5 until the content appears and 4 more until
    // it closes.
    in_real_seconds(world, 1.5, [&world, held] {
        world.hud->_gift_opened(held);
        close_panel_in(world, 4);
    });
    log_line("gift opened ", held);
    return vformat("opened %s", held);
}

static void sell_gold_for_land(World &world) {
    const int eggs = world.gold_eggs;
    // Stands for "no unfinished land pad". If it is still there after the loop, the eggs are kept.
    int needed = INT32_MAX;
    for (const Variant &entry : world.pads.values())
        if (const UnlockTile *pad = vcast<UnlockTile>(entry); pad && !pad->done && pad->node["kind"] == "land")
            needed = MIN(needed, pad->remaining());
    if (eggs < EGGS_TO_SELL || needed == INT32_MAX) return;
    const int64_t value = world.gold_eggs_value(eggs);
    world.add_gold_eggs(-eggs);
    // The money appears 2.5 m above the player's origin.
    world.gain(value, world.player->get_global_position() + Vector3(0, 2.5f, 0));
    log_line(vformat("sold %d golden eggs for $%d (needed $%d)", eggs, value, needed));
}

static String read_alerts(World &world) {
    PackedStringArray lines;
    for (const Dictionary alert : world.advisor->alerts)
        lines.push_back(vformat("%s => %s", alert["title"], alert.get("fix", "")));
    world.hud->_show_alerts();
    // The panel closes by itself, so it doesn't block the next gift, which needs a free overlay.
    close_panel_in(world, 3);
    return vformat("%d alerts: %s", lines.size(), String(" | ").join(lines));
}

static String move_building(World &world) {
    if (BotActions::moves_done >= MOST_MOVES) return "enough moves";
    Array movable;
    // A station without a home area can't be moved, so an empty answer filters it out.
    for (const String id : world.stations.keys())
        if (!world.move_home(id).is_empty()) movable.push_back(id);
    if (movable.is_empty()) return "nothing movable";

    const String id = movable.pick_random(), home = world.move_home(id);
    const Dictionary lots = world.move_lots(id);
    if (lots.is_empty()) return "no free lot for " + id;
    // `lots` maps an area to a free lot. Half the time the building stays in its home area if
    // there is a lot, and otherwise any area is drawn, home included. With two areas, one of them
    // home, it stays with a chance of 0.5 + 0.5 * 0.5 = 0.75.
    const String area = lots.has(home) && UtilityFunctions::randf() < .5 ? home : String(lots.keys().pick_random());
    BotActions::moves_done++;
    world.move_building(id, area, lots[area]);
    return vformat("moved %s to %s", id, area);
}

static String take_a_break(World &world) {
    world.hud->show_pause();
    close_panel_in(world, 2);
    return "pause menu opened";
}

// ---- The round

// clang-format off
static const struct {
    // The order of the rows is the order of the round, and both the list of names and the lookup
    // read this table, so a new action needs just a row. With 17 rows at 60 seconds each, a full
    // round takes 17 minutes of game time.
    const char *name;
    String (*act)(World &);
} ROUND[] = {
    {"pets",         buy_pet},
    {"bank",         take_loan},
    {"market_build", buy_building},
    {"medicine",     give_medicine},
    {"gifts",        open_gift},
    {"boost",        use_boost},
    {"market_sell",  sell_goods},
    {"alerts",       read_alerts},
    {"helper",       hire_helper},
    {"horse",        improve_horse},
    {"move",         move_building},
    {"outfit",       buy_outfit},
    {"decor",        buy_decor},
    {"market_order", take_offer},
    {"pet_home",     send_pet_home},
    {"pause",        take_a_break},
    {"bank_pay",     pay_loan},
};
// clang-format on

const Array &BotActions::ACTIONS() {
    // Filled once, on the first call, when the engine is ready for an Array.
    static const Array names = [] {
        Array list;
        for (const auto &row : ROUND) list.push_back(row.name);
        return list;
    }();
    return names;
}

// Finds the row by name and runs it, or answers "?" for an unknown name. `world` must be set,
// which _process checks before it gets here.
String BotActions::_do(const String &action) {
    for (const auto &row : ROUND)
        if (action == row.name) return row.act(*world);
    return "?";
}

static void keep_up(World &world) {
    // Called here as well as in the round, so that boxes don't wait for their turn. The returned
    // text can be dropped because open_gift logs a success itself.
    open_gift(world);
    sell_gold_for_land(world);
    const String kind = affordable_pet(world, {"dog", "pig", "horse"});
    if (!kind.is_empty()) log_line("bought pet ", kind, ": ", ok_or(world.buy_pet(kind)));
}

static void report_place(const World &world) {
    String aim;
    // Names the pad within half a metre of the guide's target. If several are that close, the last
    // one wins, and if none is, the text stays empty.
    for (const String id : world.pads.keys())
        if (const UnlockTile *pad = world.pad_of(id);
            pad && pad->get_global_position().distance_to(world.guide_at) < .5f)
            aim = vformat("%s ($%d)", id, pad->remaining());
    const Vector3 tenth(.1f, .1f, .1f);
    log_line("where player=", world.player->get_position().snapped(tenth), " target=", world.guide_at.snapped(tenth),
             " ", aim);
}

// Counts down and restarts at the full interval. Time past zero is dropped, so one very long frame
// triggers one call rather than several: 0.01 left minus 0.016 is due, and the next wait is again
// every_s.
static bool is_due(float &left_s, double delta, float every_s) {
    left_s -= float(delta);
    if (left_s > 0) return false;
    left_s = every_s;
    return true;
}

void BotActions::_process(double delta) {
    if (!world || world->visiting || world->loading) return; // loading: another farm is about to replace this one
    if (world->money < 0) UtilityFunctions::push_error("SOWBROOK BOT money is negative: ", world->money);
    // Medicine doesn't wait for its place in the round, which could be many minutes away.
    if (!world->services->jobs.is_empty()) give_medicine(*world);
    if (is_due(upkeep_in_s, delta, UPKEEP_EVERY_S)) keep_up(*world);
    if (is_due(report_in_s, delta, REPORT_EVERY_S)) report_place(*world);
    if (!is_due(action_in_s, delta, ACTION_EVERY_S)) return;
    // The step grows without being reset, and the remainder wraps it: after step 16 comes row 0
    // again.
    const String action = ACTIONS()[step++ % ACTIONS().size()];
    const String result = _do(action);
    log_line(action, " -> ", result, " money=", world->money);
}
