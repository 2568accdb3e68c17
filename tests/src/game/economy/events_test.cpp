/*
 * Checks the events that come by countdown: the rush hour, the golden egg, the fox and the VIP
 * truck. Each has its own seconds to go (rush_in, gold_in, fox_in, vip_in), and a test sets one to
 * 0 to have its event tried in the next step. Mostly the events alone are stepped, so trays, money
 * and the hour change just by what the events or the test do. The hour, the player's place and the
 * stations on the farm decide whether an event may start.
 */
#include "src/farm_shop.h"
#include "src/game/callable_helpers.h"
#include "src/game/events.h"
#include "src/game/producer.h"
#include "src/game/sky.h"
#include "src/game/truck_depot.h"
#include "tests/src/game/farm_fixture.h"

class TimedEvents : public FarmTest {
protected:
    // Belongs to the world, so it has to be set again after each build.
    FarmEvents *events = nullptr;

    void build_with(std::initializer_list<KV> levels) {
        events = build(farm_with(levels))->events;
        put_player(Vector3(-72, 0, 3));
    }
    // The events alone: no hen lays and no hour passes meanwhile.
    void pass(double seconds) {
        // Starting half a frame in keeps rounding from adding or losing a step: pass(FRAME_S)
        // makes exactly one.
        for (double t = FRAME_S / 2; t < seconds; t += FRAME_S) events->_process(FRAME_S);
    }
    // Puts the eggs into coop_b, so that its tray is the fullest and the fox goes there. The
    // golden egg is put off by 1000 s to keep it out of the way.
    Producer *raid_coop_with(int eggs) {
        build_with({{"coop_a", 1}, {"coop_b", 1}});
        Producer *coop = world->station<Producer>("coop_b");
        stock(coop->tray, "egg", eggs);
        events->gold_in = 1000;
        events->fox_in = 0;
        pass(.1);
        return coop;
    }
};

TEST_F(TimedEvents, wait_for_what_they_need) {
    build_with({});
    // Longer than the first countdowns, so each event had its chance and was held back by what the
    // farm lacks. Grabbing or chasing what isn't there must then do nothing.
    pass(300);
    EXPECT_FALSE(CounterCore::rush || events->gold || events->fox);
    EXPECT_EQ(events->vip_in, 90);
    events->grab_gold("");
    events->chase_fox("");
    EXPECT_EQ(world->gold_eggs, 0);
    EXPECT_FALSE(is_set(events->gold_pos()) || is_set(events->fox_target()));
}

TEST_F(TimedEvents, a_rush_hour_lasts_20_s_and_never_into_the_night_or_the_next_farm) {
    build_with({{"stall_egg", 1}});
    // The first rush comes after 110 s and ends at 130: the checks fall at 109, 129 and 131.
    pass(109);
    EXPECT_FALSE(CounterCore::rush);
    pass(20);
    EXPECT_TRUE(CounterCore::rush);
    pass(2);
    EXPECT_FALSE(CounterCore::rush);

    pass(events->rush_in + 1);
    ASSERT_TRUE(CounterCore::rush);
    // Night falls in the middle of a rush. It has to end within the first step of 10 s, and none
    // may start in the 200 s.
    world->sky->t = 400;
    for (int i = 0; i < 20; i++) {
        pass(10);
        ASSERT_FALSE(CounterCore::rush);
    }
    world->sky->t = 100;
    pass(events->rush_in + 1);
    ASSERT_TRUE(CounterCore::rush);
    // The flag is static and would outlive the farm, so loading has to clear it.
    reload();
    EXPECT_FALSE(CounterCore::rush);
}

TEST_F(TimedEvents, a_golden_egg_vanishes_or_is_picked_up) {
    build_with({{"coop_a", 1}});
    // The egg comes after 35 s, so it has just appeared at 36 and has to be gone by 61.
    pass(36);
    EXPECT_LT(ground_distance(events->gold_pos(), world->station<Producer>("coop_a")->get_position()), 2.5);
    pass(25);
    EXPECT_FALSE(is_set(events->gold_pos()));
    EXPECT_EQ(world->gold_eggs, 0);

    pass(events->gold_in + 1);
    put_player(events->gold_pos() + Vector3(0, 0, 1.2f));
    pass(.1);
    EXPECT_EQ(world->gold_eggs, 1);
    EXPECT_FALSE(events->gold);
}

TEST_F(TimedEvents, golden_eggs_come_twice_as_often_with_the_pig_out) {
    events = build(farm_with({{"coop_a", 1}}), {"--pet=pig"})->events;
    events->gold_in = 0;
    // A single step, so that the new wait is read before it has run down.
    pass(FRAME_S);
    EXPECT_TRUE(events->gold_in >= 70 && events->gold_in <= 120) << events->gold_in;
}

TEST_F(TimedEvents, a_fox_takes_eight_eggs_at_most_from_the_fullest_tray) {
    // The fox takes the smaller of 8 and what is there: 12 - 8 = 4, and 3 - 3 = 0.
    for (const auto &[eggs, left] : {std::pair(12, 4), std::pair(3, 0)}) {
        const Producer *coop = raid_coop_with(eggs);
        EXPECT_TRUE(is_set(events->fox_target()));
        pass(30);
        EXPECT_EQ(coop->tray->count(), left);
        EXPECT_EQ(events->fox_state, FarmEvents::GOT_AWAY);
        EXPECT_FALSE(events->fox);
    }
}

TEST_F(TimedEvents, a_chased_fox_drops_its_eggs_and_pays_once) {
    const Producer *coop = raid_coop_with(10);
    // Stops in the middle of the theft, with 3 eggs taken and 7 left in the tray, so that the full
    // 10 at the end show that the stolen ones came back.
    for (double t = 0; t < 30 && events->stolen < 3; t += FRAME_S) pass(FRAME_S);
    ASSERT_EQ(events->stolen, 3);
    world->mission_event("fox", "", 1); // the first one is an achievement, which pays too
    const int64_t money = world->money;
    put_player(events->fox_target() + Vector3(1.5f, 0, 0));
    // Standing 1.5 away is enough to chase the fox. The call for the dog comes too late and must
    // not pay the 60 again.
    pass(.2);
    events->chase_fox("dog");
    EXPECT_EQ(world->money, money + 60);
    EXPECT_EQ(coop->tray->count(), 10);
    EXPECT_FALSE(is_set(events->fox_target()));
    pass(6);
    EXPECT_FALSE(events->fox);
}

TEST_F(TimedEvents, a_vip_truck_comes_to_a_free_dock) {
    events = build(farm_with(), {"--maxfarm"})->events;
    world->sky->t = 400;
    events->vip_in = 0;
    pass(FRAME_S);
    EXPECT_EQ(events->vip_in, 30) << "it waits for the day";

    world->sky->t = 100;
    events->vip_in = 0;
    // The pass() of this class hides the other one, which is needed here to let time go by without
    // the player.
    FarmTest::pass(121);
    pass(FRAME_S);
    EXPECT_EQ(events->vip_in, 30) << "it waits for the player";

    step();
    // With a VIP truck already expected at each dock there is none free, and the event tries again
    // in 10 s instead of 30.
    for (const Variant &dock : world->docks) vcast<TruckDepot>(dock)->vip_next = true;
    events->vip_in = 0;
    pass(FRAME_S);
    EXPECT_EQ(events->vip_in, 10);

    TruckDepot *dock = vcast<TruckDepot>(world->docks[1]);
    dock->vip_next = false;
    dock->t = 100;
    pass(10.1);
    EXPECT_GE(events->vip_in, 149);
    EXPECT_TRUE(play_until([&] { return dock->vip; }, 5));
}

TEST_F(TimedEvents, none_happen_on_a_friends_farm) {
    build_with({{"coop_b", 1}, {"stall_egg", 1}});
    world->visiting = true;
    pass(155);
    EXPECT_FALSE(events->fox);
    // The countdowns still stand at their first values, so they are stopped on a visit and not
    // merely without effect.
    EXPECT_EQ(events->rush_in, 110);
    EXPECT_EQ(events->gold_in, 35);
}
