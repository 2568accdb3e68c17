#include "engine/core/clocks.h"
#include "src/game/clocks.h"
#include "src/game/coop.h"
#include "src/game/daily.h"
#include "src/game/gifts.h"
#include "src/game/save.h"
#include "src/game/trade_home.h"
#include "src/game/world.h"
#include "tests/src/game/room_fixture.h"

#include <godot_cpp/classes/engine.hpp>

class TeamRewards : public RoomTest {
protected:
    static constexpr double DAY_S = 86400;
    int bob = 0;

    FarmCoop &coop() const { return *net->coop; }
    void meet(const String &mode = "sep") {
        build(farm_with({{"coop_a", 1}}, 5000), {"--nodaily"});
        play(4); // its first stars
        host_room(mode);
        bob = admit("BOB");
    }
    void both_play(double seconds) {
        coop().poke();
        tell_status(bob, D({{"ac", true}}));
        play(seconds);
    }
    static Dictionary contribution(int eggs, double minutes) {
        return D({{"s", D({{"egg", eggs}})}, {"m", minutes}, {"pr", Array::make("egg")}, {"w", FarmCoop::week_id()}});
    }
    static Dictionary week() { return FarmCoop::s()["wk"]; }
};

TEST_F(TeamRewards, are_paid_once_and_are_in_the_file_when_the_game_is_killed) {
    meet("map");
    const int eggs_before = world->gold_eggs;
    const int64_t money_before = world->money;
    FarmCoop::s()["t"] = 599;
    coop().on_sold("egg", 5000);
    week()["m"] = 10;
    receive(bob, "co", contribution(0, 10));
    both_play(7);
    coop().on_sold("egg", 100'000);
    both_play(7);

    const auto expect_paid_once = [&](const char *when) {
        SCOPED_TRACE(when);
        EXPECT_EQ(world->gold_eggs - eggs_before, 3 + 1 + 5); // first game, bonus of the day, weekly goal
        EXPECT_GE(world->money - money_before, 1000 + 500 + 2000);
        EXPECT_EQ(FarmCoop::num("boxes"), 1);
        EXPECT_EQ(world->gifts->waiting.size(), 1);
        EXPECT_EQ(FarmCoop::num("n_host"), 1);
        EXPECT_TRUE(FarmCoop::badge() && FarmCoop::week_done());
    };
    expect_paid_once("at once");
    for (int kills = 0; kills < 2; kills++) {
        save->coop = Dictionary();
        reload_unsaved();
        both_play(7);
        expect_paid_once("after a kill");
    }
}

TEST_F(TeamRewards, need_two_who_really_play_and_count_real_time) {
    meet();
    play(2);
    ASSERT_TRUE(play_until([&] { return !coop().active(); }, 200)); // the news of the first goal counted as activity
    tell_status(bob, D({{"ac", true}}));
    play(3);
    EXPECT_FALSE(FarmCoop::played_today()) << "he himself stands still";
    tell_status(bob, D({{"ac", false}}));
    put_player(Vector3(3, 0, -2));
    play(3);
    EXPECT_TRUE(coop().active());
    EXPECT_FALSE(FarmCoop::played_today()) << "his friend does";

    Engine::get_singleton()->set_time_scale(4);
    coop().poke();
    tell_status(bob, D({{"ac", true}}));
    for (int frame = 0; frame < 100; frame++) coop()._process(0.4);
    Engine::get_singleton()->set_time_scale(1);
    EXPECT_NEAR(coop().box_left(), 590, 1);
}

TEST_F(TeamRewards, a_streak_grows_by_the_day_and_a_gap_costs_one_also_where_it_is_shown_before) {
    meet();
    const struct {
        int streak, days_ago, shown, then;
    } cases[] = {{1, 1, 1, 2}, {2, 3, 1, 1}, {6, 2, 5, 5}, {9, 1, 9, 10}, {10, 1, 10, 10}, {10, 2, 9, 9}, {1, 9, 1, 1}};
    for (const auto &[streak, days_ago, shown, then] : cases) {
        SCOPED_TRACE(streak);
        FarmCoop::s().merge(D({{"streak", streak}, {"s_day", FarmCoop::today() - days_ago}}), true);
        EXPECT_EQ(FarmCoop::streak(), shown);
        const float promised = FarmCoop::streak_mul();
        both_play(1.2);
        EXPECT_EQ(FarmCoop::streak(), then);
        EXPECT_EQ(FarmCoop::streak_mul(), promised);
    }
    EXPECT_EQ(FarmCoop::num("best"), 10);
    EXPECT_EQ(world->outfits.count("captain"), 1);
}

TEST_F(TeamRewards, the_hosted_game_of_the_lowest_day_is_forgotten) {
    meet();
    Dictionary hosted = FarmCoop::s()["hs"];
    for (int i = 0; i < 20; i++) hosted[vformat("room%02d", i)] = i == 7 ? 3.0 : 50.0;
    play(3);
    EXPECT_EQ(hosted.size(), 20);
    EXPECT_FALSE(hosted.has("room07"));
    EXPECT_EQ(FarmCoop::num("n_host"), 1);
}

TEST_F(TeamRewards, a_trade_pays_a_twentieth_of_its_fair_price_ten_times_a_day) {
    build();
    const auto bonus = [&](int n, int64_t price) {
        const int64_t before = world->money;
        coop().on_trade("a:egg", n, price);
        return world->money - before;
    };
    EXPECT_EQ(bonus(1, 9), 0);
    EXPECT_EQ(bonus(1, -500), 0);
    EXPECT_EQ(bonus(1, 10), 1);
    EXPECT_EQ(bonus(2, 1'000'000), 15);
    for (int nth = 3; nth <= 11; nth++) EXPECT_EQ(bonus(1, 80), nth <= 10 ? 4 : 0);
    const int64_t money = world->money;
    reload_unsaved();
    EXPECT_EQ(world->money, money);
    EXPECT_EQ(FarmCoop::num("n_trades"), 13);
    FarmCoop::s()["day"] = FarmCoop::today() - 1;
    EXPECT_EQ(bonus(1, 80), 4);
}

TEST_F(TeamRewards, no_clock_that_is_wrong_for_seconds_ends_a_day_or_a_week) {
    build(farm_with({{"coop_a", 3}, {"stall_egg", 3}}));
    while (FarmCoop::week_id() == (FarmCoop::today() + 4) / 7) pass(DAY_S); // to a Sunday
    coop()._day_check();
    const auto counted = [&] { return json(FarmCoop::s()); };
    week().merge(D({{"s", D({{"egg", 700}})}, {"done", true}}), true);
    FarmCoop::s().merge(D({{"boxes", 3}, {"gifts", 4}}), true);
    const std::string before = counted();
    for (const double ahead : {DAY_S, 8 * DAY_S, 400 * DAY_S, -DAY_S, -9000 * DAY_S}) {
        for (const bool at_the_start : {false, true}) {
            SCOPED_TRACE(ahead / DAY_S);
            if (at_the_start) clocks::start_anew();
            engine::set_clock_ahead(ahead);
            play(20, .5);
            EXPECT_EQ(counted(), before) << at_the_start;
            engine::set_clock_ahead(0);
            play(40, .5);
            EXPECT_EQ(counted(), before) << at_the_start;
        }
    }
    pass(DAY_S);
    play(2);
    EXPECT_FALSE(FarmCoop::week_done());
}

TEST_F(TeamRewards, a_flight_from_monday_into_sunday_begins_no_day_or_week_anew) {
    build();
    const auto keeps_its_count = [&](int day) {
        FarmCoop::s().merge(D({{"day", day}, {"gifts", 4}}), true);
        week()["id"] = FarmCoop::week_id();
        week()["done"] = true;
        coop()._day_check();
        return FarmCoop::num("gifts") == 4 && FarmCoop::week_done();
    };
    while (FarmCoop::week_id() == (FarmCoop::today() + 4) / 7) pass(DAY_S);
    const int today = FarmCoop::today();
    EXPECT_TRUE(keeps_its_count(today + 1));
    EXPECT_FALSE(keeps_its_count(today + 365)) << "by a clock that was wrong";
    EXPECT_FALSE(keeps_its_count(today - 7));
}

// ---- The week

class TeamGoal : public TeamRewards {
protected:
    // Of the player and Bob, who want 300 + 110 eggs and have sold 47.
    void fix_goal() {
        meet("map");
        coop().on_sold("egg", 40);
        week()["m"] = 20 - 2.0 / 12;
        receive(bob, "co", contribution(7, 10));
        ASSERT_TRUE(play_until([&] { return !coop().goal.is_empty(); }));
        EXPECT_EQ(goal(), "47/410 by 2");
    }
    std::string goal() const {
        const Dictionary goal = coop().goal;
        if (goal.is_empty()) return "none";
        EXPECT_EQ(text_of(String(goal["k"])), "egg");
        return text_of(vformat("%d/%d by %d", goal["h"], goal["g"], goal["n"]));
    }
    std::string goal_after(int peer, int eggs, double minutes) {
        receive(peer, "co", contribution(eggs, minutes));
        play(6);
        return goal();
    }
};

TEST_F(TeamGoal, is_fixed_once_by_those_who_have_played_ten_minutes) {
    meet("map");
    coop().on_sold("egg", 40);
    week()["m"] = 20 - 2.0 / 12;
    EXPECT_EQ(goal_after(bob, 7, 9), "none") << "his trial still runs";
    const int cat = admit("CAT");
    receive(cat, "co", contribution(0, 8));
    EXPECT_EQ(goal_after(bob, 7, 10), "none") << "she has come a little later";
    EXPECT_EQ(goal_after(bob, 7, 15), "47/370 by 2") << "but is not waited for any longer";

    EXPECT_EQ(goal_after(cat, 900, 9), "47/370 by 2") << "who looks in changes nothing,";
    unlink(cat);
    EXPECT_EQ(goal_after(bob, 57, 16), "97/370 by 2") << "nor ends it";
    const int dan = admit("DAN");
    EXPECT_EQ(goal_after(dan, 5000, 60), "97/370 by 2") << "what he sold elsewhere";
    EXPECT_EQ(goal_after(dan, 5010, 61), "107/370 by 2");
    EXPECT_EQ(goal_after(bob, 7, 17), "107/370 by 2") << "from an older save";

    Dictionary last_week = contribution(900, 10);
    last_week["w"] = FarmCoop::week_id() - 1;
    receive(bob, "co", last_week);
    play(6);
    EXPECT_EQ(int(Dictionary(sent(bob, "cw").back())["h"]), 107);
    EXPECT_EQ(goal_after(bob, 500, 18), "370/370 by 2");
    EXPECT_EQ(coop().week_part(), 37);
    EXPECT_TRUE(FarmCoop::week_done());
}

TEST_F(TeamGoal, is_carried_on_by_whoever_hosts_next) {
    fix_goal();
    const Dictionary told = sent(bob, "cw").back();
    EXPECT_EQ(json(told).find(text_of(token_of("BOB"))), std::string::npos) << "of somebody who may be gone by then";
    Dictionary by_an_older_copy = told.duplicate();
    by_an_older_copy.erase("by");

    for (const Dictionary &message : {told, by_an_older_copy}) {
        SCOPED_TRACE(json(message));
        net->leave();
        save->coop.erase("wk");
        join_room({"BOB"}, "map"); // this player was only a member
        receive(HOST, "cw", message);
        EXPECT_EQ(goal(), "47/410 by 2");
        receive(HOST, "migrate", D({{"peer", link_id()}, {"ip", "10.0.0.2"}, {"n", "ME"}, {"sess", ROOM_ID}}));
        ASSERT_TRUE(play_until([&] { return net->is_host(); }, 3));
        bob = admit("BOB");
        EXPECT_EQ(goal_after(bob, 7, 11), "47/410 by 2");
        EXPECT_EQ(goal_after(bob, 20, 12), "60/410 by 2");
    }

    net->leave();
    host_room("map"); // another evening
    EXPECT_EQ(goal(), "none");
    EXPECT_EQ(goal_after(admit("DAN"), 3, 9), "none") << "he is of another team";
    EXPECT_EQ(goal_after(admit("BOB"), 30, 12), "70/410 by 2");
    reload_unsaved();
    play(6);
    EXPECT_EQ(goal(), "70/410 by 2");
}

TEST_F(TeamGoal, asks_for_no_more_than_farms_can_sell_whatever_a_member_or_a_host_claims) {
    EXPECT_EQ(FarmCoop::quota(2000, 10), 30'000) << "a full farm";
    meet("map");
    coop().on_sold("egg", 40);
    week()["m"] = 20;
    EXPECT_EQ(goal_after(bob, 1'000'000, 10), "37800/37800 by 2");

    net->leave();
    join_room({"BOB"}, "map");
    receive(HOST, "cw", D({{"k", "egg"}, {"h", 5}, {"g", 2e9}, {"n", 2}, {"w", FarmCoop::week_id()}}));
    EXPECT_EQ(goal(), "5/75000 by 2");
}

TEST_F(TeamGoal, goes_on_while_its_host_is_in_a_pause_on_a_visit_or_in_the_menu) {
    fix_goal();
    const double played = week()["m"];
    tree->set_pause(true);
    EXPECT_EQ(goal_after(bob, 17, 11), "57/410 by 2");
    EXPECT_EQ(double(week()["m"]), played);
    tree->set_pause(false);
    coop().on_sold("egg", 1); // the player's part
    save->begin_visit(farm_with());
    World::visit_peer = bob;
    build(save->data);
    const double minutes = week()["m"];
    EXPECT_EQ(goal_after(bob, 27, 11), "68/410 by 2");
    EXPECT_EQ(int(Dictionary(sent(bob, "cw").back())["h"]), 68);
    EXPECT_EQ(double(week()["m"]), minutes) << "his farm rests";

    memdelete(std::exchange(world, nullptr));
    EXPECT_EQ(goal_after(bob, 500, 12), "410/410 by 2");
    EXPECT_FALSE(FarmCoop::week_done());
    const int64_t money = TradeHome::money();
    build(save->data);
    play(2);
    EXPECT_TRUE(FarmCoop::week_done());
    EXPECT_GE(TradeHome::money(), money + 2000);
}

TEST_F(TeamGoal, asks_everybody_for_a_part_and_ends_with_its_week) {
    fix_goal();
    EXPECT_EQ(coop().week_part(), 41);
    EXPECT_EQ(goal_after(bob, 500, 10), "410/410 by 2");
    EXPECT_FALSE(FarmCoop::week_done()) << "one egg short of his part";
    coop().on_sold("egg", 1);
    play(1.2);
    EXPECT_TRUE(FarmCoop::week_done());

    pass(7 * 86400);
    coop().on_sold("egg", 1000);
    play(6);
    EXPECT_FALSE(FarmCoop::week_done()) << "paid for last week's goal again";
    EXPECT_EQ(goal(), "none");
}

TEST_F(TeamRewards, a_guest_tells_his_sales_and_a_damaged_record_reads_as_new) {
    save->coop = D({{"streak", "x"},
                    {"t", 1e300},
                    {"met", 4},
                    {"boxes", -3},
                    {"wk", D({{"id", FarmCoop::week_id()}, {"s", 1}, {"m", "x"}, {"seen", Array()}})}});
    build();
    join_room({}, "map");
    coop().on_sold("milk", 3);
    play(7);
    const Array told = sent(HOST, "co");
    ASSERT_FALSE(told.is_empty());
    EXPECT_EQ(int(Dictionary(Dictionary(told.back())["s"])["milk"]), 3);

    receive(HOST, "cw", D({{"k", "milk"}, {"h", -4}, {"g", 0}, {"n", 0}, {"w", FarmCoop::week_id()}}));
    EXPECT_EQ(coop().week_part(), 30 / 5);
    EXPECT_EQ(int(coop().goal["h"]), 0);
}
