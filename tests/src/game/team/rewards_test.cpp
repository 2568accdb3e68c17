#include "src/game/coop.h"
#include "src/game/gifts.h"
#include "src/game/save.h"
#include "src/game/world.h"
#include "tests/src/game/room_fixture.h"

#include <godot_cpp/classes/engine.hpp>

class TeamRewards : public RoomTest {
protected:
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
    ASSERT_TRUE(play_until([&] { return !coop().active(); }, 200)); // the news of his first goal was activity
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

TEST_F(TeamRewards, a_streak_grows_by_the_day_and_a_gap_costs_one) {
    meet();
    const struct { int streak, days_ago, then; } cases[] = {{1, 1, 2}, {2, 3, 1}, {6, 2, 5}, {10, 1, 10}, {1, 9, 1}};
    for (const auto &[streak, days_ago, then] : cases) {
        FarmCoop::s().merge(D({{"streak", streak}, {"s_day", FarmCoop::today() - days_ago}}), true);
        both_play(1.2);
        EXPECT_EQ(FarmCoop::num("streak"), then) << streak;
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

TEST_F(TeamRewards, a_flight_from_monday_into_sunday_keeps_the_new_week) {
    build();
    while (FarmCoop::week_id() == (FarmCoop::today() + 4) / 7) pass(86400); // to a Sunday
    const int sunday = FarmCoop::today();
    const auto counted_on = [&](int day) {
        FarmCoop::s().merge(D({{"day", day}, {"gifts", 4}}), true);
        week().merge(D({{"id", (day + 3) / 7}, {"done", true}}), true);
        coop()._day_check();
        return FarmCoop::num("gifts") == 4 && FarmCoop::week_done();
    };
    EXPECT_TRUE(counted_on(sunday + 1));
    EXPECT_FALSE(counted_on(sunday + 365)) << "by a clock that was wrong";
    EXPECT_FALSE(counted_on(sunday - 7));
}

TEST_F(TeamRewards, the_host_fixes_quotas_once_and_counts_never_go_down) {
    meet("map");
    coop().on_sold("egg", 40);
    week().merge(D({{"m", 20 - 2.0 / 12}, {"k", "egg"}}), true);
    receive(bob, "co", contribution(7, 9));
    play(4);
    EXPECT_TRUE(coop().goal.is_empty()) << "his trial still runs";

    receive(bob, "co", contribution(7, 10));
    ASSERT_TRUE(play_until([&] { return !coop().goal.is_empty(); }));
    EXPECT_EQ(int(coop().goal["g"]), 300 + 110);
    EXPECT_EQ(coop().week_part(), 41);

    Dictionary last_week = contribution(900, 10);
    last_week["w"] = FarmCoop::week_id() - 1;
    for (const Dictionary &message : {contribution(500, 10), contribution(1, 11), last_week})
        receive(bob, "co", message);
    play(7);
    const Dictionary told = sent(bob, "cw").back();
    EXPECT_EQ(int(told["g"]), 410);
    EXPECT_EQ(int(told["h"]), 410);
    EXPECT_FALSE(FarmCoop::week_done()) << "one egg short of his part";
    coop().on_sold("egg", 1);
    play(1.2);
    EXPECT_TRUE(FarmCoop::week_done());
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
    EXPECT_EQ(coop().week_part(), 1);
    EXPECT_EQ(int(coop().goal["h"]), 0);
}
