#include "engine/core/clocks.h"
#include "src/game/cinematic.h"
#include "src/game/hud.h"
#include "src/game/missions.h"
#include "src/game/player.h"
#include "src/game/sky.h"
#include "src/game/tutorial.h"
#include "tests/src/game/farm_fixture.h"

#include <godot_cpp/classes/time.hpp>

namespace {

using WorldBuild = FarmTest;

TEST_F(WorldBuild, nothing_runs_and_nothing_is_saved_until_the_last_stage) {
    save->data = farm_with({{"coop_a", 3}}, 77);
    const std::string before = json(save->data);
    world = add<World>("World");
    int built = 0;
    world->connect("built", function_callable(world, [&] { built++; }));

    float share = 0;
    while (!world->build_step()) {
        EXPECT_EQ(World::building, world);
        EXPECT_FALSE(world->can_process());
        EXPECT_GE(world->build_frac(), share);
        share = world->build_frac();
        world->notification(Node::NOTIFICATION_APPLICATION_FOCUS_OUT);
        EXPECT_EQ(json(save->data), before);
        frame();
    }
    EXPECT_FLOAT_EQ(world->build_frac(), .92f);
    EXPECT_TRUE(world->build_step());
    EXPECT_EQ(built, 1);
    EXPECT_EQ(World::building, nullptr);
    EXPECT_EQ(world->level_of("coop_a"), 3);
    EXPECT_EQ(world->money, 77);
}

TEST_F(WorldBuild, a_pause_stops_the_farm_whatever_it_hangs_below) {
    root->set_process_mode(Node::PROCESS_MODE_ALWAYS);
    build();
    tree->set_pause(true);
    const float clock = world->sky->t;
    play(1);
    EXPECT_EQ(world->sky->t, clock);
    EXPECT_TRUE(world->hud->can_process());
    tree->set_pause(false);
    play(1);
    EXPECT_GT(world->sky->t, clock);
}

TEST_F(WorldBuild, levels_that_the_catalogue_lacks_are_left_out) {
    build(D({{"levels", D({{"coop_a", 999}, {"moon_base", 2}})}}));
    EXPECT_EQ(world->level_of("coop_a"), Array(FarmData::node("coop_a")["costs"]).size());
    EXPECT_EQ(world->level_of("moon_base"), 0);
}

TEST_F(WorldBuild, a_new_farm_lands_then_teaches_until_the_lesson_is_over) {
    build(Dictionary());
    ASSERT_TRUE(world->cinematic->active);
    ASSERT_TRUE(play_until([&] { return !world->cinematic->active; }));
    play(.5);
    EXPECT_FALSE(world->tutorial);
    play(.3);
    ASSERT_TRUE(world->tutorial);
    EXPECT_FALSE(world->tutorial->replay);

    reload(); // the player has quit in the middle
    ASSERT_TRUE(play_until([&] { return world->tutorial; }));
    world->tutorial->finish();
    reload_unsaved();
    play(2);
    EXPECT_FALSE(world->tutorial);
    world->start_tutorial();
    EXPECT_TRUE(world->tutorial->replay);
}

TEST_F(WorldBuild, a_friends_farm_is_only_looked_at) {
    build(farm_with({}, 5));
    world->save_now();
    const std::string own = read("user/save.json");
    save->begin_visit(Dictionary());
    World::visit_peer = 2;
    Dictionary friends = farm_with({{"coop_a", 4}}, 900);
    friends["saved_at"] = 1;
    friends["pets"] = Array::make("dog");
    build(friends);

    const std::string missions = json(world->missions->list);
    for (const Dictionary mission : world->missions->list.duplicate(true))
        world->mission_event(mission["type"], mission["kind"], mission["goal"]);
    play(25, .1);
    EXPECT_EQ(json(world->missions->list), missions);
    EXPECT_EQ(world->money, 5); // the player's own: no rewards, and no pay for the time away
    EXPECT_TRUE(world->pet_nodes.is_empty());
    EXPECT_FALSE(world->_save());
    memdelete(std::exchange(world, nullptr));
    EXPECT_EQ(read("user/save.json"), own);
}

TEST_F(WorldBuild, pay_for_the_time_away) {
    const struct {
        int away_s, coop_level;
        double rate;
        int pay;
        const char *worn = "farmer";
    } cases[] = {
        {119, 2, 1, 0},
        {120, 2, 1, 36},
        {7200, 2, 1.25, 2700},
        {36000, 2, 1, 8640},          // eight hours at most
        {-5000, 2, 1, 0},             // the clock was set back
        {3600, 0, 1, 0},              // hardly begun
        {120, 2, .2, 0},              // not worth a card
        {3600, 2, 1, 1242, "tycoon"}, // the tycoon's 15 per cent more
        {3600, 8, 0, 2376},           // no income measured yet: guessed from its twelve levels
    };
    for (const auto &c : cases) {
        Dictionary farm = farm_with({{"coop_a", c.coop_level}});
        farm["earn_rate"] = c.rate;
        farm["outfit"] = c.worn;
        farm["outfits"] = Array::make(c.worn);
        farm["boosts"] = D({{"active", D({{"cash", 99}})}}); // would not have lasted
        farm["saved_at"] = int64_t(Time::get_singleton()->get_unix_time_from_system()) - c.away_s;
        World::debug_away = MAX(c.away_s, -1); // to the second
        build(farm);
        EXPECT_NEAR(double(world->money), c.pay, 1) << c.away_s;
        play(1.1);
        EXPECT_EQ(shows("WELCOME BACK!"), c.pay > 0) << c.away_s;
    }
    const int64_t money = world->money;
    EXPECT_EQ(reload()->money, money); // and only once
}

TEST_F(WorldBuild, a_closed_lid_and_a_long_pause_are_time_away) {
    Dictionary farm = farm_with({{"coop_a", 2}});
    farm["earn_rate"] = 1;
    for (const bool paused : {false, true}) {
        build(farm.duplicate(true), {"--nodaily"});
        const int64_t money = (play(5), world->money);
        tree->set_pause(paused);
        engine::skip_time(3600);
        if (paused) play(5);
        world->save_now();
        EXPECT_NEAR(double(reload_unsaved()->money - money), 1080, 3) << "closed before it was played on";
        EXPECT_TRUE(play_until([&] { return shows("WELCOME BACK!"); }));
        world->hud->_clear_overlay();

        tree->set_pause(paused);
        engine::skip_time(3600);
        const int64_t before = world->money;
        tree->set_pause(false);
        step();
        EXPECT_NEAR(double(world->money + world->cash_in_flight() - before), 1080, 3);
        EXPECT_TRUE(play_until([&] { return shows("WELCOME BACK!"); }));
        world->hud->_clear_overlay();
        play(30, .25);
        EXPECT_FALSE(shows("WELCOME BACK!")) << "it is paid once";
    }
}

TEST_F(WorldBuild, one_card_tells_of_all_absences_between_short_looks) {
    Dictionary farm = farm_with({{"coop_a", 2}});
    farm["earn_rate"] = 1;
    build(farm, {"--nodaily"});
    for (const double look_s : {.5, .5, 3., 3.}) { // the last two see the card
        engine::skip_time(3600);
        play(look_s);
    }
    EXPECT_TRUE(shows("YOU WERE AWAY 4H 0M"));
    EXPECT_TRUE(press("COLLECT"));
    play(3);
    EXPECT_FALSE(shows("WELCOME BACK!"));
    engine::skip_time(3600);
    play(3);
    EXPECT_TRUE(shows("YOU WERE AWAY 1H 0M"));
}

TEST_F(WorldBuild, the_time_away_is_counted_from_the_last_save_and_paid_in_64_bits) {
    Dictionary farm = farm_with({{"coop_a", 2}});
    farm["earn_rate"] = 1e6;
    farm["saved_at"] = Time::get_singleton()->get_unix_time_from_system() - 10 * 3600;
    EXPECT_NEAR(double(build(farm)->money), 8.64e9, 1e4);
}

} // namespace
