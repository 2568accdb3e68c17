// The week's record holds "s" (good -> sold by this player), "m" (his minutes together) and "done" (he is paid); the
// host's also "k" (the week's good) and "seen" (token -> contribution). A contribution is "s", "m", "p" (per cent
// built), "pr" (what he produces), "n" (his name) and, once the host has fixed it, "q" (his quota).

#include "src/game/coop.h"
#include "src/game/farm_data.h"
#include "src/game/gifts.h"
#include "src/game/hud.h"
#include "src/game/net.h"
#include "src/game/record.h"
#include "src/game/save.h"
#include "src/game/sfx.h"
#include "src/game/world.h"

static constexpr const char *WEEK_KINDS[] = {"egg", "milk", "wheat", "corn", "bread", "flour", "cheese", "cookies"};
static constexpr double MINUTES_A_STEP = 1.0 / 12, TEST_MINUTES_A_STEP = 10.0 / 3;
static constexpr float TRIAL_MINUTES = 10;  // a member's rate of selling is measured so long
static constexpr double ROUNDING = 1e-3;    // minutes: the steps' sum may fall short by so much
static constexpr float QUOTA_MINUTES = 150; // of selling at that rate
static constexpr int LEAST_QUOTA = 30;
static constexpr int LEAST_PART_ONE_IN = 5; // of an equal share
static constexpr float SEND_AGAIN_S = 20;
static constexpr int MOST_MEMBERS = 16, MOST_SOLD = 1'000'000, MOST_PRODUCTS = 60, MOST_MINUTES = 7 * 24 * 60;
static constexpr int MOST_QUOTA = int(MOST_SOLD * (QUOTA_MINUTES / TRIAL_MINUTES));
static constexpr double TEST_FRIEND_SELLS = 0.8; // of what the player does
static constexpr int DONE_BUZZ_MS = 200;

static Dictionary week() { return FarmCoop::s()["wk"]; }

// Made, when the file had none.
static Dictionary part_of_week(const char *key) {
    const Dictionary part = record::dictionary(week(), key);
    week()[key] = part;
    return part;
}

static bool is_good(const Variant &kind) { return kind.get_type() == Variant::STRING && FarmData::PRICE().has(kind); }

static int sold_by(const Dictionary &member, const String &kind) {
    return record::count(record::dictionary(member, "s"), kind, 0, 0, MOST_SOLD);
}

static double minutes_of(const Dictionary &member) { return record::number(member, "m", 0, 0, MOST_MINUTES); }

static bool is_of_this_week(const Dictionary &message) { return record::count(message, "w") == FarmCoop::week_id(); }

// ---- The own part

bool FarmCoop::week_on() const { return test_mode || Net::inst->shared_map(); }

bool FarmCoop::week_done() { return record::flag(week(), "done"); }

int FarmCoop::my_sold(const String &kind) { return sold_by(week(), kind); }

int FarmCoop::week_part() const {
    return goal.is_empty() ? 0 : std::max(1, int(goal["g"]) / int(goal["n"]) / LEAST_PART_ONE_IN);
}

void FarmCoop::on_sold(const String &kind, int n) {
    if (n < 1 || !week_on() || room_size() < 2) return;
    _day_check();
    part_of_week("s")[kind] = int64_t(my_sold(kind)) + n;
}

Dictionary FarmCoop::_mine() {
    const World *farm = _home();
    return D({{"s", record::counts(week(), "s")},
              {"p", farm ? farm->farm_pct() : 0},
              {"m", minutes_of(week())},
              {"pr", farm ? farm->gifts->products() : Array()},
              {"n", Save::inst->name}});
}

bool FarmCoop::_is_due(Dictionary &message) {
    message["w"] = week_id();
    const String text = UtilityFunctions::str(message);
    if (text == sent_sig && send_t > 0) return false;
    sent_sig = text;
    send_t = SEND_AGAIN_S;
    return true;
}

void FarmCoop::_week_tick() {
    if (!week_on()) return;
    if (room_size() >= 2) week()["m"] = minutes_of(week()) + (test_mode ? TEST_MINUTES_A_STEP : MINUTES_A_STEP);

    if (Net::inst->state == Net::JOINED) {
        if (Dictionary mine = _mine(); _is_due(mine)) Net::inst->_send(Net::HOST, "co", mine);
    } else if (Net::inst->is_host() || test_mode) {
        _lead_week();
    }
}

void FarmCoop::got_week(const Dictionary &message) {
    if (!is_of_this_week(message) || !is_good(message.get("k", Variant()))) return;
    _day_check(); // or the week's first one would throw this goal away
    goal = D({{"k", message["k"]},
              {"h", record::count(message, "h")},
              {"g", record::count(message, "g", 1, 1)},
              {"n", record::count(message, "n", 2, 1, MOST_MEMBERS)}});
}

void FarmCoop::_week_claim(World *farm) {
    static constexpr Reward WEEKLY = {.base = 2000, .a_level = 60, .scale = 30, .eggs = 5};
    if (goal.is_empty() || week_done() || !week_on()) return;
    if (int(goal["h"]) < int(goal["g"]) || my_sold(goal["k"]) < week_part()) return;

    week()["done"] = true;
    const int64_t cash = _cash_of(farm, WEEKLY);
    _pay(farm, cash, WEEKLY.eggs);
    Sfx::inst->play("jingle_big");
    Sfx::inst->buzz(DONE_BUZZ_MS);
    farm->hud->notify_pic(Hud::_item_icon(goal["k"]), "WEEKLY TEAM GOAL DONE!",
                          vformat("+$%s + 5 GOLDEN EGGS", Hud::fmt(cash)));
    Net::inst->activity("WEEKLY TEAM GOAL DONE!", 2);
    UtilityFunctions::print("SOWBROOK coop weekly ", goal, " +", cash);
}

// ---- The host's work

int FarmCoop::quota(int sold, float minutes) {
    const float expected = float(sold) / std::max(minutes, TRIAL_MINUTES) * QUOTA_MINUTES;
    return std::max(10 * int(std::lround(double(expected) / 10)), LEAST_QUOTA);
}

// A quota stays for the week.
static void note_member(const String &token, Dictionary contribution) {
    Dictionary seen = part_of_week("seen");
    const Dictionary before = record::dictionary(seen, token);
    if (before.has("q")) contribution["q"] = before["q"];
    seen[token] = contribution;
}

// Nothing goes down within a week: he may have come back with another farm, or from an older save.
static Dictionary merged(const Dictionary &before, const Dictionary &message, const String &name) {
    Dictionary sales;
    for (const String kind : FarmData::PRICE().keys())
        if (const int sold = std::max(sold_by(before, kind), sold_by(message, kind))) sales[kind] = sold;
    Array products;
    for (const Variant &kind : record::array(message, "pr"))
        if (is_good(kind) && products.size() < MOST_PRODUCTS) products.append(kind);
    return D({{"s", sales},
              {"p", std::max(record::count(before, "p"), record::count(message, "p", 0, 0, 100))},
              {"m", std::max(minutes_of(before), minutes_of(message))},
              {"pr", products},
              {"n", record::text(message, "n", name).left(Net::NAME_LENGTH)}});
}

void FarmCoop::got_contrib(int peer, const Dictionary &message) {
    const Net &net = *Net::inst;
    if (!net.is_host() || !net.shared_map() || !is_of_this_week(message)) return;
    _day_check();
    const String token = net.tok_of(peer);
    const Dictionary seen = part_of_week("seen");
    if (token.is_empty() || token == Save::inst->token() || (!seen.has(token) && seen.size() >= MOST_MEMBERS)) return;
    note_member(token, merged(record::dictionary(seen, token), message, net.name_of(peer)));
}

// One that everybody produces.
static String good_of_week(const Dictionary &seen) {
    Array common;
    for (const char *kind : WEEK_KINDS) {
        bool by_all = true;
        for (const Variant &token : seen.keys())
            by_all &= record::array(record::dictionary(seen, token), "pr").has(kind);
        if (by_all) common.append(kind);
    }
    return common.is_empty() ? String(WEEK_KINDS[0]) : String(common[FarmCoop::week_id() % common.size()]);
}

// Empty while the host is alone, or somebody's trial still runs.
static Dictionary week_goal() {
    const Dictionary seen = part_of_week("seen");
    if (seen.size() < 2) return {};
    if (!is_good(week().get("k", Variant()))) week()["k"] = good_of_week(seen);
    const String kind = week()["k"];

    int64_t wanted = 0, sold = 0;
    for (const Variant &token : seen.keys()) {
        Dictionary member = record::dictionary(seen, token);
        if (!member.has("q")) {
            if (minutes_of(member) + ROUNDING < TRIAL_MINUTES) return {};
            member["q"] = FarmCoop::quota(sold_by(member, kind), float(minutes_of(member)));
        }
        wanted += record::count(member, "q", LEAST_QUOTA, LEAST_QUOTA, MOST_QUOTA);
        sold += sold_by(member, kind);
    }
    return D({{"k", kind}, {"h", std::min(sold, wanted)}, {"g", wanted}, {"n", seen.size()}});
}

static Dictionary test_friend(Dictionary like_mine) {
    Dictionary sales = like_mine["s"];
    for (const Variant &kind : sales.keys()) sales[kind] = int(TEST_FRIEND_SELLS * double(sales[kind]));
    like_mine["n"] = "TEST FRIEND";
    return like_mine;
}

void FarmCoop::_lead_week() {
    note_member(Save::inst->token(), _mine());
    if (test_mode) note_member("test_friend", test_friend(_mine()));
    Dictionary found = week_goal();
    if (found.is_empty()) return;
    goal = found.duplicate();
    if (!test_mode && _is_due(found)) Net::inst->_to_all("cw", found);
}
