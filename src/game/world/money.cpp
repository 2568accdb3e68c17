// Money between the farm and the player's column. `money` is the real amount, and the column only shows it. The bills
// that collect_all() has sent off aren't part of `money` until they land; cash_in_flight() counts them.

#include "src/game/world.h"

#include "src/game/boosts.h"
#include "src/game/callable_helpers.h"
#include "src/game/hud.h"
#include "src/game/item.h"
#include "src/game/player.h"
#include "src/game/sfx.h"
#include "src/game/tutorial.h"

#include <godot_cpp/classes/time.hpp>

static constexpr float REACH_M = 1.25f, MAGNET_REACH_M = 3.4f, BILLS_PER_S = 50;
static constexpr float PAY_FLIGHT_S = 0.22f;
static constexpr int TIER_BUZZ_MS = 120;

// For collecting all money at once: bills land without a sound for QUIET_MS. They start one after another, and even the
// last one lands within that time.
static constexpr int QUIET_MS = 3500;
static constexpr float START_APART_S = 0.025f, LATEST_START_S = 1.4f;
static constexpr float SHORTEST_FLIGHT_S = 0.55f, FLIGHT_S_PER_M = 0.012f, LONGEST_FLIGHT_S = 1.5f;

void World::gain(int64_t amount, const Vector3 &from) {
    money += amount;
    flow_other += amount;
    const int old_tier = player->money_stack->tier;
    player->money_stack->sync(money, Item::spawn("bill", from));
    _tier_toast(old_tier);
}

void World::pay(int64_t amount, const Vector3 &to) {
    money -= amount;
    MoneyStack *column = player->money_stack;
    if (column->sync(money, nullptr, to) == 0)
        MoneyStack::fly_and_free(Item::spawn("bill", column->top_global()), to, PAY_FLIGHT_S);
}

bool World::spend_quiet(int64_t amount) {
    if (visiting) return true; // the friend's own game pays
    if (money < amount) return false;
    money -= amount;
    player->money_stack->sync(money);
    return true;
}

void World::_tier_toast(int old_tier) {
    const int tier = player->money_stack->tier;
    if (old_tier < 0 || old_tier >= tier) return;
    hud->toast(tier == 1 ? "GOLD BARS!" : "CASH CASES!", Hud::TOAST_SUCCESS);
    Sfx::inst->buzz(TIER_BUZZ_MS);
}

// ---- picking up

static int64_t with_perks(const ItemCore *bill, float cash_mult) {
    return bill->value + std::llround(double(cash_mult - 1) * double(bill->value));
}

void World::_collect(Item *bill) {
    const int64_t amount = with_perks(bill, cash_mult);
    money += amount;
    flow_sales += amount;
    mission_event("earn", "", amount);
    if (tutorial) tutorial->note("cash");

    const int old_tier = player->money_stack->tier;
    player->money_stack->sync(money, bill);
    if (Time::get_singleton()->get_ticks_msec() <= quiet_until) return;
    _tier_toast(old_tier);
    Sfx::inst->play("coin_pick");
}

static Item *first_bill(const Array &tiles) {
    for (const Variant &tile : tiles)
        if (Item *bill = vcast<CashTile>(tile)->take_bill()) return bill;
    return nullptr;
}

void World::_collect_cash(const Vector3 &p, float dt) {
    const Array tiles = CashCore::near(cash_tiles, p, magnet || boosts->is_on("magnet") ? MAGNET_REACH_M : REACH_M);
    cash_credit = tiles.is_empty() ? 0 : cash_credit + dt * BILLS_PER_S;
    while (cash_credit >= 1) {
        Item *bill = first_bill(tiles);
        cash_credit = bill ? cash_credit - 1 : 0;
        if (bill) _collect(bill);
    }
}

int World::collect_all() {
    quiet_until = Time::get_singleton()->get_ticks_msec() + QUIET_MS;
    const auto fly_home = [this](Item *bill) {
        const Vector3 top = player->money_stack->top_global();
        const float way_m = top.distance_to(bill->get_global_position());
        const float flight_s = std::min(LONGEST_FLIGHT_S, SHORTEST_FLIGHT_S + FLIGHT_S_PER_M * way_m);
        bill->fly_to(top, flight_s);
        after(bill, flight_s, [this, bill] { // `this` still exists: the bill is freed with its world
            flying_bills.erase(bill);
            _collect(bill);
        });
    };

    int started = 0;
    for (const Variant &entry : cash_tiles) {
        CashTile *tile = vcast<CashTile>(entry);
        while (Item *bill = tile ? tile->take_bill() : nullptr) {
            flying_bills.append(bill);
            after(bill, std::min(START_APART_S * float(started++), LATEST_START_S), [=] { fly_home(bill); });
        }
    }
    return started;
}

int64_t World::cash_in_flight() const {
    int64_t sum = 0;
    for (const Variant &entry : flying_bills)
        if (const Item *bill = vcast<Item>(entry)) sum += with_perks(bill, cash_mult);
    return sum;
}
