#include "src/game/coop.h"
#include "src/game/dev/switch_table.h"
#include "src/game/gifts.h"
#include "src/game/hud.h"
#include "src/game/net.h"
#include "src/game/player.h"
#include "src/game/record.h"
#include "src/game/save.h"
#include "src/game/sfx.h"
#include "src/game/trade_home.h"
#include "src/game/world.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

static constexpr float LONGEST_FRAME_S = 1, SLOWEST_TIME = 0.01f;
static constexpr float ACTIVE_FOR_S = 120, MOVED_BEYOND_M = 0.4f;
static constexpr float BOX_EVERY_S = 600, TEST_BOX_EVERY_S = 15, WEEK_EVERY_S = 5;
static constexpr int SMALLEST_ROOM = 2, LARGEST_ROOM = 4; // players; a larger room earns team boxes no faster
static constexpr float SIZE_MUL[LARGEST_ROOM + 1] = {1, 1, 1, 1.25f, 1.5f}, HOST_MUL = 1.1f;
static constexpr int LONGEST_STREAK = 10;
static constexpr float MORE_A_STREAK_DAY = 0.1f;
static constexpr int MOST_MET = 100, MOST_HOSTED = 20; // the most teammates and hosted rooms that the record keeps
static constexpr int MAP_PLOTS = 4;
static constexpr float CASH_FROM_M = 2.5f; // money paid to the player appears this far above them

// ---- The clock

void FarmCoop::_ready() {
    const String room = switch_value("--cooptest=");
    test_mode = switched_on("--cooptest") || !room.is_empty();
    if (!test_mode) return;
    test_room = int(std::clamp<int64_t>(room.to_int(), SMALLEST_ROOM, LARGEST_ROOM));
    UtilityFunctions::print("COOPTEST on, room of ", test_room);
}

// Counts real seconds, so speeding up the game earns no more.
void FarmCoop::_process(double delta) {
    const float speed = std::max(float(Engine::get_singleton()->get_time_scale()), SLOWEST_TIME);
    const float dt = std::min(float(delta), LONGEST_FRAME_S) / speed;
    tick_acc += dt;
    week_t -= dt;
    send_t -= dt;
    if (test_mode && (test_trade_t -= dt) <= 0) {
        test_trade_t = INFINITY;
        on_trade("egg", 20, 80);
    }
    if (tick_acc >= 1) _second(std::exchange(tick_acc, 0));
}

void FarmCoop::_second(float seconds) {
    _day_check();
    if (week_t <= 0) {
        week_t = WEEK_EVERY_S;
        _week_tick(); // on any farm and even while paused, because a host keeps the weekly goal for all members
    }
    World *farm = _played();
    if (!farm || get_tree()->is_paused()) return;

    const Vector3 at = farm->player->get_global_position();
    if (is_set(last_pos) && at.distance_to(last_pos) > MOVED_BEYOND_M) poke();
    last_pos = at;

    _count_room();
    if (together()) {
        _first_today(farm);
        _gather_box_time(farm, seconds);
    }
    _milestones(farm);
    _week_claim(farm);
}

// Null for a farm that is loading: it doesn't save, so a payment would be lost.
World *FarmCoop::_played() {
    World *farm = Net::inst->_live_world();
    return farm && farm->player && !farm->loading ? farm : nullptr;
}

World *FarmCoop::_home() { return Net::inst->away() ? nullptr : _played(); }

// ---- Who plays with whom

void FarmCoop::poke() { last_act = Net::now(); }

bool FarmCoop::active() const { return test_mode || Net::now() - last_act < ACTIVE_FOR_S; }

Array FarmCoop::_teammates() {
    const Net &net = *Net::inst;
    Array peers;
    if (!net.online()) return peers;
    Array tokens = Array::make("", Save::inst->token());
    for (const int peer : net.room()) {
        if (!net.live(peer) || tokens.has(net.tok_of(peer))) continue;
        tokens.append(net.tok_of(peer));
        peers.append(peer);
    }
    return peers;
}

bool FarmCoop::together() const {
    if (test_mode) return true;
    if (!active()) return false;
    for (const int peer : _teammates())
        if (Net::inst->member(peer).get("ac", false).booleanize()) return true;
    return false;
}

int FarmCoop::room_size() const { return test_mode ? test_room : 1 + int(_teammates().size()); }

// Compares the days, since the saved file sorts the ids: their order doesn't show which is the oldest.
static void forget_oldest(Dictionary hosted) {
    const Array ids = hosted.keys();
    Variant oldest = ids[0];
    for (const Variant &id : ids)
        if (record::count(hosted, id) < record::count(hosted, oldest)) oldest = id;
    hosted.erase(oldest);
}

static bool map_is_full(const Net &net) {
    Dictionary tokens;
    for (const int peer : net.map_slots().values()) tokens[net.tok_of(peer)] = true;
    tokens.erase("");
    return tokens.size() >= MAP_PLOTS;
}

void FarmCoop::_count_room() {
    const Net &net = *Net::inst;
    Dictionary met = s()["met"], hosted = s()["hs"];
    if (test_mode) met["test_friend"] = "TEST FRIEND";
    if (test_mode || !net.online()) return;

    const Array teammates = _teammates();
    for (const int peer : teammates)
        if (!met.has(net.tok_of(peer)) && met.size() < MOST_MET) met[net.tok_of(peer)] = net.name_of(peer);

    if (!teammates.is_empty() && net.is_host() && !net.sess.is_empty() && !hosted.has(net.sess)) {
        if (hosted.size() >= MOST_HOSTED) forget_oldest(hosted);
        hosted[net.sess] = today();
        _count_up("n_host");
    }
    if (net.shared_map() && map_is_full(net)) s()["full_map"] = 1;
}

// ---- Paying

// The levels of the player's own farm, also during a visit.
static int64_t levels_of_his(const World *farm) {
    if (!farm->visiting) return farm->total_levels();
    int64_t total = 0;
    for (const Variant &level : record::counts(Save::inst->own_farm(), "levels").values()) total += int64_t(level);
    return total;
}

int64_t FarmCoop::_cash_of(const World *farm, const Reward &reward) {
    return farm->scaled_reward(reward.base + reward.a_level * levels_of_his(farm), reward.scale);
}

// The caller has already recorded the payment, so the record, the cash and the eggs are saved together.
void FarmCoop::_pay(World *farm, int64_t cash, int eggs) {
    if (farm->visiting) TradeHome::cash(cash); // on a visit gain() only shows the money
    farm->gain(cash, farm->player->get_global_position() + Vector3(0, CASH_FROM_M, 0));
    farm->add_gold_eggs(eggs); // also saves the farm
}

// ---- Team boxes

float FarmCoop::box_mul() const {
    return SIZE_MUL[std::min(room_size(), LARGEST_ROOM)] * (Net::inst->is_host() ? HOST_MUL : 1);
}

float FarmCoop::box_every() const { return test_mode ? TEST_BOX_EVERY_S : BOX_EVERY_S; }

int FarmCoop::box_left() const {
    if (num("boxes") >= BOXES_DAY) return -1;
    return int(std::ceil(box_every() - record::number(s(), "t", 0, 0, box_every())));
}

void FarmCoop::_gather_box_time(World *farm, float seconds) {
    if (num("boxes") >= BOXES_DAY) return;
    const double gathered = record::number(s(), "t") + seconds;
    const bool earned = gathered >= box_every();
    s()["t"] = earned ? 0 : gathered;
    if (earned) farm->gifts->award_team(box_mul(), _count_up("boxes"), room_size());
}

// ---- The bonus of the day

bool FarmCoop::played_today() { return num("s_day") == today(); }

// The streak including today's game, even if it hasn't been played yet. A gap costs one day, however long it is.
static int streak_today() {
    const int days_since = FarmCoop::today() - FarmCoop::num("s_day");
    return std::clamp(FarmCoop::num("streak") + (days_since == 1) - (days_since > 1), 1, LONGEST_STREAK);
}

int FarmCoop::streak() { return std::min(num("streak"), streak_today()); }

float FarmCoop::streak_mul() { return 1 + MORE_A_STREAK_DAY * float(streak_today() - 1); }

String FarmCoop::_mul_text(float factor) { return String::num(factor, 2).trim_suffix(".0"); }

void FarmCoop::_first_today(World *farm) {
    static constexpr Reward DAILY = {.base = 500, .a_level = 20, .scale = 5, .eggs = 1};
    if (played_today()) return;
    const int streak = streak_today();
    s()["streak"] = streak;
    s()["best"] = std::max(num("best"), streak);
    s()["s_day"] = today();

    const int64_t cash = 10 * std::llround(double(streak_mul() * float(_cash_of(farm, DAILY))) / 10);
    _pay(farm, cash, DAILY.eggs);
    Sfx::inst->play("jingle_mission");
    farm->hud->notify_pic(
        Hud::_trophy_icon(), "TEAM BONUS OF THE DAY!",
        vformat("+$%s + 1 GOLDEN EGG\nTEAM STREAK: %d DAYS (x%s)", Hud::fmt(cash), streak, _mul_text(streak_mul())));
    Net::inst->activity(vformat("PLAYED TOGETHER %d DAYS", streak));
    UtilityFunctions::print("SOWBROOK coop daily +", cash, " streak ", streak);
}
