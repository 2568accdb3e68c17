/*
 * Runs three scripted trials on a live world, for the market, the bank and the perks, and prints
 * what happens under the prefixes MTEST, BANK and PTEST. Nothing is compared with expected values,
 * so the output has to be read. The trials overwrite the player's money and leave their purchases
 * in the world. The market and perk trials finish within the call, while the bank trial leaves a
 * timer behind that follows the loan.
 */
#include "src/game/main.h"

#include "src/farm_fields.h"
#include "src/farm_shop.h"
#include "src/game/achievements.h"
#include "src/game/bank.h"
#include "src/game/boosts.h"
#include "src/game/callable_helpers.h"
#include "src/game/decor.h"
#include "src/game/market.h"
#include "src/game/player.h"
#include "src/game/sell_counter.h"
#include "src/game/sky.h"
#include "src/game/truck_depot.h"
#include "src/game/wardrobe.h"
#include "src/game/world.h"

#include <godot_cpp/classes/timer.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

using UF = UtilityFunctions;

// Assigned to the player's money, not added to it.
static constexpr int64_t MARKET_MONEY = 50'000'000, PERK_MONEY = 5'000'000;
static constexpr int PACKS_BOUGHT = 4, KINDS_SOLD = 3, ALL_THERE_IS = 9999;
static constexpr float BANK_LINE_EVERY_S = 2;
static constexpr int CHANGE_LEFT = 10; // money left after paying for one missed day of the loan

// ---- The market

static void trade_goods(TraderMarket &market) {
    const Array available = market.available();
    UF::print("MTEST available ", available.size(), " ", available);
    // The slice limits the purchases to four kinds, and a shorter list is simply bought whole.
    for (const String kind : available.slice(0, PACKS_BOUGHT))
        UF::print("MTEST buy ", kind, " ", market.buy_pack(kind).is_empty());
    // The list is fetched after the purchases, so it reflects the stock they left.
    for (const String kind : market.sellable().slice(0, KINDS_SOLD)) {
        // Read before the sale, so that the line can show the stock on both sides of it.
        const int before = market.stock(kind);
        const int64_t got = market.sell(kind, ALL_THERE_IS);
        UF::print("MTEST sell ", kind, " stock ", before, " got $", got, " left ", market.stock(kind));
    }
}

static void buy_services(TraderMarket &market) {
    for (const String type : market.build_types()) {
        // Asked before buying, so the line shows the price that applied to this purchase. Empty
        // quotes after the arrow mean success.
        const int price = market.extra_price(type);
        UF::print("MTEST build ", type, " $", price, " -> '", market.buy_extra(type), "'");
    }
    // The slice hires one helper at most and makes the loop do nothing when there are none. A row
    // holds id, title and price.
    for (const Array helper : market.helper_options().slice(0, 1))
        UF::print("MTEST hire ", helper[1], " ", market.hire(helper[0], helper[2]).is_empty());
    for (const String tool : TraderMarket::TOOLS().keys())
        UF::print("MTEST tool ", tool, " ", market.buy_tool(tool).is_empty());
}

void Main::_market_test(World *world) {
    if (!world->market) return UF::print("MTEST no market");
    world->money = MARKET_MONEY;
    trade_goods(*world->market);
    buy_services(*world->market);
    UF::print("MTEST extras ", world->extras.size(), " tools ", world->tools);
}

// ---- The bank

// Twice, gives the player the money for one missed day of the loan: when two days are missed, and when one is left.
static void watch_loan(World &world, int &helped, float seconds) {
    const FarmBank &bank = *world.bank;
    const int64_t missed = bank.loan.missed_n;
    // `helped` moves from 0 to 1 to 2, and each step fires once. With two missed days the player
    // gets enough for one. When one missed day is left, the second gift follows, and after that
    // the money is left alone.
    if ((helped == 0 && missed >= 2) || (helped == 1 && missed == 1)) {
        world.money = bank.one_due() + CHANGE_LEFT;
        // Advances `helped` and picks the text by its old value, so the first gift prints the
        // first message.
        UF::print(helped++ == 0 ? "BANK gave one day " : "BANK gave the last late day ", world.money);
    }
    UF::print("BANK t=", int(seconds), " money=", world.money, " overdue=", bank.overdue(),
              " remaining=", bank.remaining(), " frozen=", world.frozen_regions.keys(),
              " loan=", bank.active() ? vformat("%d/%d", bank.loan.paid_n, missed) : String("-/-"));
}

void Main::_bank_test(World *world) {
    FarmBank &bank = *world->bank;
    // A loan that is already running means that the world came from a save. Its state is printed,
    // and no second loan or timer is started.
    if (bank.active()) return UF::print("BANK reload ok, loan ", bank.to_save()["loan"]);
    const Array options = bank.options();
    UF::print("BANK options ", options);
    if (options.is_empty()) return;
    const bool taken = bank.take(Dictionary(options[0])["region"]);
    UF::print("BANK take ", taken, " ", bank.to_save()["loan"]);
    // Reads the mode and clears it in one step, so a later call won't empty the purse again.
    // Without money, the payments start to be missed.
    if (std::exchange(btest, "") == "broke") world->money = 0;

    Timer *timer = memnew(Timer);
    timer->set_wait_time(BANK_LINE_EVERY_S);
    timer->set_autostart(true);
    // The callback keeps its own `helped` and `seconds` between calls, which is why it is mutable.
    // The time is counted in steps of 2 rather than measured.
    auto look = [world, helped = 0, seconds = 0.0f]() mutable {
        watch_loan(*world, helped, seconds += BANK_LINE_EVERY_S);
    };
    timer->connect("timeout", fn(world, look));
    // As a child of the world, the timer is freed with it, so the captured pointer isn't used
    // after the world is gone.
    world->add_child(timer);
}

// ---- The perks

static float pace_of(const Player &player) { return player.speed * player.speed_mult; }

static void dress_up(World &world) {
    const Player &player = *world.player;
    // Pace and capacity are noted before any purchase, to be printed beside the values with the
    // outfit on.
    const float pace = pace_of(player);
    const int capacity = player.stack_core->capacity;
    for (const String id : Wardrobe::OUTFITS().keys()) UF::print("PTEST outfit ", id, " '", world.buy_outfit(id), "'");
    // Chosen explicitly, so the comparison doesn't depend on which outfit was bought last.
    world.set_outfit("cowboy");
    UF::print("PTEST cowboy speed ", pace, "->", pace_of(player), " cap ", capacity, "->", player.stack_core->capacity,
              " cash ", world.cash_mult);
    for (const String kind : Wardrobe::PETS().keys()) UF::print("PTEST pet ", kind, " '", world.buy_pet(kind), "'");
}

static void fire_boosts(World &world) {
    for (const String type : Boosts::TYPES().keys()) {
        const bool bought = world.boosts->buy(type).is_empty();
        // The boost is used even if buying failed, so the line shows both answers.
        UF::print("PTEST boost buy ", type, " ", bought, " use ", world.boosts->use(type));
    }
    UF::print("PTEST boosts on: speed ", pace_of(*world.player), " cap ", world.player->stack_core->capacity, " cash ",
              world.cash_mult, " prod ", world.animal_mult, " hud ", world.boosts->hud_lines());
    // These two are static members that apply to all machines and depots, so they aren't read
    // through the world.
    UF::print("PTEST boosts2 machine ", MachineCore::boost, " tips ", TruckDepot::tip_mult);
}

void Main::_perk_test(World *world) {
    world->money = PERK_MONEY;
    // Outfits come before boosts, so the speed and capacity printed with the boosts on include the
    // outfit as well.
    dress_up(*world);
    fire_boosts(*world);
    for (const String type : Decor::TYPES().keys()) UF::print("PTEST decor ", type, " '", world->buy_decor(type), "'");
    UF::print("PTEST charm ", world->charm(), " decor ", world->decor.size(), " stars ", world->achievements->stars(),
              " ach ", world->achievements->counts);
    const FarmSky &sky = *world->sky;
    UF::print("PTEST sky t=", int(sky.t), " night=", sky.is_night(), " weather=", sky.weather, " status='",
              sky.status(), "'");
    world->_perk_tick(0); // otherwise the last frame's multipliers would be printed
    UF::print("PTEST mults price ", SellCounter::price_mult, " spawn ", CounterCore::spawn_mult, " patience ",
              CustomerBrain::patience, " crops ", FieldCore::weather_mult);
}
