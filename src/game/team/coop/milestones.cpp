#include "src/game/coop.h"
#include "src/game/farm_data.h"
#include "src/game/hud.h"
#include "src/game/net.h"
#include "src/game/record.h"
#include "src/game/sfx.h"
#include "src/game/trade_home.h"
#include "src/game/world.h"

#include <godot_cpp/variant/utility_functions.hpp>

static constexpr int ANIMAL_VALUE = 150, UNLISTED_VALUE = 5;
static constexpr float TRADE_BONUS_SHARE = 0.05f;
// `base` and `scale` are passed to World::scaled_reward(), so that both limits grow with the farm's income.
static constexpr struct {
    int64_t base;
    float scale;
} MOST_TRADE_BONUS = {200, 5}, MOST_CASH_GIFT = {1000, 30};
static constexpr int MILESTONE_BUZZ_MS = 160;

// ---- Milestones

std::span<const FarmCoop::Milestone> FarmCoop::MILESTONES() {
    // clang-format off
    static constexpr Milestone ALL[] = {
        { "first",   "PLAY YOUR FIRST CO-OP GAME",       1,  "met",      "badge",   "TEAM PLAYER BADGE" },
        { "friends", "PLAY WITH 3 DIFFERENT FRIENDS",    3,  "met",      "friend",  "BEST FRIENDS OUTFIT", "bestie" },
        { "trades",  "COMPLETE 10 TRADES",               10, "n_trades" },
        { "plots",   "FILL ALL 4 PLOTS OF A SHARED MAP", 1,  "full_map", "statue",  "FRIENDSHIP STATUE" },
        { "host",    "HOST 5 GAMES WITH FRIENDS",        5,  "n_host" },
        { "streak",  "PLAY TOGETHER 7 DAYS IN A ROW",    7,  "best",     "captain", "TEAM CAPTAIN OUTFIT", "captain" },
    };
    // clang-format on
    return ALL;
}

// A counter is a number, or a dictionary whose entries are counted.
int FarmCoop::progress(const Milestone &milestone) {
    const int count = num(milestone.counter) + int(record::dictionary(s(), milestone.counter).size());
    return std::min(count, milestone.target);
}

bool FarmCoop::done(const String &key) { return record::dictionary(s(), "ms").has(key); }

bool FarmCoop::unlocked(const String &id) { return record::dictionary(s(), "un").has(id); }

void FarmCoop::apply_unlocks(World *world) {
    if (!world || world->visiting) return;
    for (const Milestone &milestone : MILESTONES())
        if (*milestone.outfit && unlocked(milestone.unlock) && !world->outfits.has(milestone.outfit))
            world->outfits.append(milestone.outfit);
}

static void celebrate(Hud &hud, const FarmCoop::Milestone &milestone, int64_t cash) {
    const String title = vformat("CO-OP GOAL: %s", milestone.text);
    const String unlock = *milestone.unlock ? vformat("\nUNLOCKED: %s", milestone.unlock_name) : String();
    Sfx::inst->play("jingle_big");
    Sfx::inst->buzz(MILESTONE_BUZZ_MS);
    hud.notify_pic(Hud::_trophy_icon(), title, vformat("+$%s + 3 GOLDEN EGGS", Hud::fmt(cash)) + unlock);
    hud.refresh_goals();
    Net::inst->activity(title, 2);
    UtilityFunctions::print("SOWBROOK coop milestone ", milestone.key, " +", cash, " ", milestone.unlock);
}

void FarmCoop::_milestones(World *farm) {
    static constexpr Reward REACHED = {.base = 1000, .a_level = 40, .scale = 10, .eggs = 3};
    for (const Milestone &milestone : MILESTONES()) {
        if (done(milestone.key) || progress(milestone) < milestone.target) continue;
        record::dictionary(s(), "ms")[milestone.key] = today();
        if (*milestone.unlock) record::dictionary(s(), "un")[milestone.unlock] = today();
        apply_unlocks(farm);
        const int64_t cash = _cash_of(farm, REACHED);
        _pay(farm, cash, REACHED.eggs);
        celebrate(*farm->hud, milestone, cash);
    }
}

// ---- Trades

int64_t FarmCoop::fair_value(const String &kind, int n) {
    return int64_t(n) * (Net::is_animal(kind) ? ANIMAL_VALUE : int(FarmData::PRICE().get(kind, UNLISTED_VALUE)));
}

void FarmCoop::_say(const String &text) {
    const World *farm = Net::inst->_live_world();
    if (farm && farm->hud)
        farm->hud->toast(text, Hud::TOAST_SUCCESS);
    else
        Net::inst->emit_signal("note", text);
}

// The bonus is at most a share of the fair price: otherwise two friends could pass one egg back and forth for millions.
void FarmCoop::on_trade(const String &kind, int n, int64_t value) {
    const TradeHome::Deal deal;
    poke();
    _day_check();
    _count_up("n_trades");

    int64_t bonus = std::llround(float(std::min(value, fair_value(kind, n))) * TRADE_BONUS_SHARE);
    if (const World *farm = _played())
        bonus = std::min(bonus, farm->scaled_reward(MOST_TRADE_BONUS.base, MOST_TRADE_BONUS.scale));
    if (bonus <= 0 || num("trades") >= TRADE_DAY) return;

    const int nth = _count_up("trades");
    TradeHome::cash(bonus);
    _say(vformat("TEAM TRADE BONUS +$%s (%d / %d TODAY)", Hud::fmt(bonus), nth, TRADE_DAY));
    UtilityFunctions::print("SOWBROOK coop trade bonus +", bonus, " (", nth, "/", TRADE_DAY, ")");
}

// ---- Gifts

String FarmCoop::can_gift() {
    _day_check();
    return num("gifts") < GIFTS_DAY ? String() : vformat("NO GIFTS LEFT TODAY (%d A DAY)", GIFTS_DAY);
}

int64_t FarmCoop::gift_cash_max() {
    const World *farm = _played();
    const int64_t most = farm ? farm->scaled_reward(MOST_CASH_GIFT.base, MOST_CASH_GIFT.scale) : MOST_CASH_GIFT.base;
    return std::clamp<int64_t>(TradeHome::money(), 0, most);
}

void FarmCoop::gift_sent() {
    poke();
    _day_check();
    _count_up("gifts");
}

void FarmCoop::gift_back() { s()["gifts"] = std::max(num("gifts") - 1, 0); }
