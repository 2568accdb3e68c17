#pragma once

#include "src/game/places.h"

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/texture2d.hpp>

#include <span>

class World;

using namespace godot;

// The rewards for farming together; a child node of Net. Each player's game works out that player's rewards from
// what it sees of the room. They belong to the player, not to a farm, and reach the player's own farm even during a
// visit. Sources: team/coop/; each has its own block below.
class FarmCoop : public Node {
    GDCLASS(FarmCoop, Node)

public:
    static constexpr int BOXES_DAY = 3, TRADE_DAY = 10, GIFTS_DAY = 5; // the most in a day

    // --- record.cpp: what is saved, and the calendar.
    // The saved record itself, not a copy. Counts for today: "boxes", "trades", "gifts". Counts kept for longer:
    // "streak", "best", "n_trades", "n_host", "full_map"; the dictionaries "ms" (milestones), "un" (unlocks), "met"
    // (teammates), "hs" (hosted rooms), "wk" (week). For the current room: "follow" (see FarmSecurity).
    static Dictionary s();
    static int num(const String &key);
    static int today();   // the local date in days since 1970; doesn't go back when the player flies west
    static int week_id(); // a week begins on Monday
    void _day_check();    // starts a new day or week when one has begun

private:
    static int _count_up(const String &key); // returns the new count

public:
    // --- daily.cpp: who plays with whom, the team boxes, and the bonus of the day.
    bool test_mode = false; // --cooptest: as if an active teammate were always there

    void _ready() override;
    void _process(double delta) override;
    void poke();           // call it when the player does something
    bool active() const;   // the player has done something lately
    bool together() const; // the player and a teammate are both active
    int room_size() const; // players with a farm, including this one
    float box_mul() const;
    float box_every() const;   // seconds of playing together for one box
    int box_left() const;      // seconds to the next one; -1: all of today's are earned
    static int streak();       // days; 0: none yet
    static float streak_mul(); // factor on today's bonus
    static bool played_today();
    static String _mul_text(float factor); // "1.5", "2"

private:
    struct Reward {
        int64_t base, a_level; // money, plus `a_level` for each level owned; see World::scaled_reward()
        float scale;
        int eggs;
    };
    int test_room = 2;
    float last_act = -1000; // Net::now()
    Vector3 last_pos = V3_INF;
    float tick_acc = 0;      // real seconds towards the next step
    float test_trade_t = 20; // seconds until the test makes its one trade

    static World *_played();   // the running farm that the player is on, their own or a friend's; else null
    static World *_home();     // like _played(), but null on a friend's farm
    static Array _teammates(); // peers in the room with a farm, each player once
    void _second(float seconds);
    void _count_room();
    void _first_today(World *farm);
    void _gather_box_time(World *farm, float seconds);
    static int64_t _cash_of(const World *farm, const Reward &reward);
    static void _pay(World *farm, int64_t cash, int eggs);

public:
    // --- milestones.cpp: goals that are reached once, and the day's trades and gifts.
    struct Milestone {
        const char *key, *text;
        int target;
        const char *counter; // key of the record's count that has to reach `target`
        const char *unlock = "", *unlock_name = "", *outfit = "";
    };
    static std::span<const Milestone> MILESTONES();
    static int progress(const Milestone &milestone);
    static bool done(const String &key);
    static bool unlocked(const String &id); // "statue", "friend", "captain", "badge": earned, and kept for good
    static bool badge() { return unlocked("badge"); }
    static void apply_unlocks(World *world); // adds the earned outfits to those owned

    static int64_t fair_value(const String &kind, int n);
    void on_trade(const String &kind, int n, int64_t value); // called on both sides of a completed trade; saves
    String can_gift(); // why the player may send no more gifts today; "": they may
    static int64_t gift_cash_max();
    void gift_sent(); // the caller saves
    static void gift_back();

private:
    void _milestones(World *farm);
    static void _say(const String &text);

public:
    // --- week.cpp: on a shared map, a weekly sales goal for the team. The host works it out and tells the others.
    Dictionary goal; // "k": the good; "g": how many to sell; "h": sold so far; "n": players; empty: no goal yet

    bool week_on() const;
    static bool week_done();
    int week_part() const; // how many of the good this player must sell to be paid
    static int my_sold(const String &kind);
    static int quota(int sold, float minutes);
    void on_sold(const String &kind, int n);
    void got_contrib(int peer, const Dictionary &message); // the message "co": what a member has sold
    void got_week(const Dictionary &message);              // the message "cw": the host's goal for the team
    void forget_team();                                    // the room or the week has ended

private:
    Dictionary told;              // on the host: token -> that member's last report
    float week_t = 0, send_t = 0; // countdowns, real seconds
    String sent_sig;

    static Dictionary _mine();
    void _week_tick();
    void _lead_week();
    bool _is_due(Dictionary &message); // adds the week to the message; false: the same message was sent a moment ago
    void _week_claim(World *farm);

protected:
    static void _bind_methods() {}
};
