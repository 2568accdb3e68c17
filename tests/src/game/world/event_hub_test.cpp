#include "src/game/gifts.h"
#include "src/game/hud.h"
#include "src/game/missions.h"
#include "tests/src/game/farm_fixture.h"

namespace {

using EventHub = FarmTest;

TEST_F(EventHub, rewards_keep_pace_with_the_income) {
    build();
    const struct {
        int base;
        float a_minute, slow_a_minute;
        int reward;
    } cases[] = {
        {100, 0, 0, 100},     {95, 0, 0, 100},        {100, 30, 30, 60},        {100, 70, 70, 100},
        {100, 500, 500, 500}, {100, 10000, 50, 4000}, {100, 10000, 4000, 6000},
    };
    for (const auto &c : cases) {
        world->earn_rate = c.a_minute / 60;
        world->earn_slow = c.slow_a_minute / 60;
        EXPECT_EQ(world->scaled_reward(c.base, 1), c.reward) << c.a_minute;
    }
}

TEST_F(EventHub, a_mission_pays_once_and_makes_way_for_the_next) {
    build();
    Array &list = world->missions->list;
    list =
        Array::make(D({{"type", "sell"}, {"kind", "corn"}, {"goal", 3}, {"have", 0}, {"reward", 70}, {"done", false}}));
    world->mission_event("sell", "corn", -5);
    world->mission_event("sell", "egg", 3);
    world->mission_event("sell", "corn", 2);
    EXPECT_EQ(world->money, 0);
    for (int i = 0; i < 2; i++) world->mission_event("sell", "corn", 1);
    EXPECT_EQ(world->money, 70);
    EXPECT_EQ(world->flow_missions, 70);
    EXPECT_EQ(world->flow_other, 0);

    play(1);
    EXPECT_TRUE(shows("MISSION DONE! +$70"));
    EXPECT_TRUE(bool(Dictionary(list[0])["done"]));
    play(.3);
    EXPECT_FALSE(bool(Dictionary(list[0])["done"]));
}

TEST_F(EventHub, the_mood_is_that_of_the_last_thirty_and_counts_from_twenty) {
    build();
    world->note_mood(.4f, "stall");
    for (int i = 0; i < 18; i++) world->note_mood(1, "stall");
    EXPECT_EQ(world->mood_avg(), -1);
    EXPECT_EQ(world->unopened_gifts(), 0);
    world->note_mood(1, "stall");
    EXPECT_FLOAT_EQ(world->mood_avg(), .97f);
    EXPECT_EQ(world->unopened_gifts(), 1); // for a record
    for (int i = 0; i < 11; i++) world->note_mood(1, "stall");
    EXPECT_EQ(world->mood_avg(), 1);
}

TEST_F(EventHub, statistics_outlast_the_minutely_log_line) {
    build();
    World::stat("sold:tea", 2);
    play(65, .25);
    World::stat("sold:tea", 3);
    EXPECT_EQ(world->stat_total("sold:tea"), 5);
}

} // namespace
