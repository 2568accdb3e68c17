/*
 * Checks the farm's sky: day and night, seasons, weather, the shader globals it writes, and the
 * gold left by lightning. Most tests build a farm with chosen clocks, step the sky by hand and
 * then read its fields or the global shader parameters. Those globals are shared by the whole
 * renderer, so the title scene and a farm compete for them, and one test settles which of the two
 * wins.
 */
#include "src/game/achievements.h"
#include "src/game/callable_helpers.h"
#include "src/game/night_fx.h"
#include "src/game/player.h"
#include "src/game/sky.h"
#include "src/game/title_scene.h"
#include "tests/src/game/farm_fixture.h"

#include <godot_cpp/classes/cpu_particles3d.hpp>
#include <godot_cpp/classes/directional_light3d.hpp>
#include <godot_cpp/classes/multi_mesh_instance3d.hpp>
#include <godot_cpp/classes/rendering_server.hpp>

class SkyTest : public FarmTest {
protected:
    FarmSky *sky = nullptr;

    // Puts the clocks into the farm's record before building, so the sky starts from them as from
    // a save. Each call replaces the sky pointer, so nothing taken from the earlier sky should be
    // used afterwards.
    void build_at(float t, double season_t = 0) {
        Dictionary farm = farm_with();
        farm["sky"] = D({{"t", t}, {"season_t", season_t}});
        sky = build(farm)->sky;
    }
    // The sky alone, which is quick.
    void pass(double seconds, double turn_s = .25) {
        // Starting half a step in keeps rounding from adding or losing a step: pass(1) runs at
        // .125, .375, .625 and .875, exactly four steps of .25 s.
        for (double t = turn_s / 2; t < seconds; t += turn_s) sky->_process(turn_s);
    }
    static float global(const char *name) {
        return RenderingServer::get_singleton()->global_shader_parameter_get(name);
    }
    // Wetness shows in which shader the ground material uses, so the shader's path is looked at
    // and not a parameter.
    static bool ground_is_wet() {
        return World::ground_mat(Color("5fb043"), false)->get_shader()->get_path().contains("wet");
    }
};

TEST_F(SkyTest, dusk_and_dawn_come_once_a_day_at_any_step) {
    // The small step passes through dusk and dawn gradually, while one of 7 s can jump right over
    // the exact moment. Both must give the same count.
    for (const double turn_s : {.1, 7.}) {
        build_at(300);
        int changes = 0;
        // The day starts at 300, in daylight, and runs past the wrap of the clock, so one full day
        // holds exactly one dusk and one dawn.
        for (double t = 0; t < FarmSky::DAY_S; t += turn_s) {
            const bool was_night = sky->night;
            sky->_process(turn_s);
            changes += sky->night != was_night;
            ASSERT_EQ(sky->night, sky->is_night());
            ASSERT_LT(sky->t, FarmSky::DAY_S);
        }
        EXPECT_EQ(changes, 2);
        EXPECT_EQ(int(world->achievements->counts.get("night", 0)), 1);
    }
}

TEST_F(SkyTest, the_hour_gives_darkness_and_status) {
    const struct {
        float t, dark, dusk;
        const char *status;
    } hours[] = {
        {200, 0, 0, "SPRING"},
        {336, .2f, .4f, "SPRING\nSUNSET"},
        {345, .5f, 1, "SPRING\nNIGHT: +50% PRICES"},
        {400, 1, 0, "SPRING\nNIGHT: +50% PRICES"},
        {479.9f, .5f, 1, "SPRING\nSUNRISE"},
        {0, .5f, 1, "SPRING\nSUNRISE"},
        {30, 0, 0, "SPRING"},
    };
    build_at(60);
    for (const auto &hour : hours) {
        sky->load_from(D({{"t", hour.t}}));
        EXPECT_NEAR(sky->dark, hour.dark, .01) << hour.t;
        // Sunlight falls in a straight line with darkness: .92 by day, .525 at half dark and .13
        // in full night.
        EXPECT_NEAR(world->sun->get_param(Light3D::PARAM_ENERGY), .92 - .79 * hour.dark, .01) << hour.t;
        EXPECT_NEAR(global("farm_dusk"), hour.dusk, .02) << hour.t;
        // The comparison gives 1 only for full darkness, so farm_night must still be 0 when it is
        // half dark at 345.
        EXPECT_NEAR(global("farm_night"), hour.dark == 1, .02) << hour.t;
        EXPECT_EQ(text_of(sky->status()), hour.status);
    }
}

TEST_F(SkyTest, a_shower_comes_soaks_the_ground_and_dries_up) {
    build_at(60);
    pass(149);
    EXPECT_EQ(text_of(sky->weather), "clear");
    EXPECT_FALSE(ground_is_wet());
    pass(15);
    EXPECT_TRUE(sky->raining() && sky->rain->is_emitting());
    EXPECT_EQ(global("farm_wet"), 1);
    EXPECT_GT(global("farm_cloud"), .5);
    EXPECT_TRUE(ground_is_wet());
    EXPECT_TRUE(World::ground_mat(Color("123456"), true)->get_shader()->get_path().contains("wet")) << "a new path too";
    pass(140);
    EXPECT_FALSE(sky->raining() || sky->rain->is_emitting() || ground_is_wet());
}

TEST_F(SkyTest, winter_ends_the_rain_fades_in_and_brings_snow) {
    // Five seconds before the fourth season, so the 25 s below end 20 s into winter, where the
    // snow has faded in by half.
    build_at(60, 3 * FarmSky::SEASON_S - 5);
    EXPECT_EQ(global("farm_autumn"), 1) << "at once, before the first frame";
    // Rain is forced just before the change of season, to show that winter ends it.
    sky->_start_weather("rain");
    pass(25);
    EXPECT_EQ(text_of(sky->weather), "clear");
    EXPECT_NEAR(global("farm_snow"), .5, .02);
    EXPECT_FLOAT_EQ(sky->crop_mult(), .6f);
    // Uses up the clear spell, so the next weather is due at once. In winter that has to be snow.
    sky->clear_left = 0;
    pass(1);
    EXPECT_TRUE(sky->snow->is_emitting());
    EXPECT_FALSE(sky->raining());
    // One more season in coarse steps leads out of winter, and the index must wrap round to the
    // first season.
    pass(FarmSky::SEASON_S, 5);
    EXPECT_EQ(sky->season_idx, FarmSky::SPRING);
}

TEST_F(SkyTest, the_clocks_are_saved_and_a_damaged_record_is_harmless) {
    build_at(400, 1000);
    sky = reload()->sky;
    EXPECT_TRUE(sky->night);
    EXPECT_EQ(sky->season(), FarmSky::SUMMER);
    // Each bad value goes into both clocks: a negative number, one far too large, a text and an
    // array. Whatever is loaded, t must end up within the day and the season must not be negative.
    for (const Variant &bad : Array::make(-5, 1e300, "noon", Array())) {
        sky->load_from(D({{"t", bad}, {"season_t", bad}}));
        pass(1);
        EXPECT_TRUE(sky->t >= 0 && sky->t < FarmSky::DAY_S);
        EXPECT_GE(sky->season(), 0);
    }
}

TEST_F(SkyTest, switches_beat_the_saved_clocks) {
    Dictionary farm = farm_with();
    farm["sky"] = D({{"t", 100}, {"season_t", 0}});
    sky = build(farm, {"--night", "--season=winter", "--weather=snow"})->sky;
    EXPECT_TRUE(sky->is_night() && sky->winter() && sky->snow->is_emitting());
}

TEST_F(SkyTest, the_title_gets_no_winter_night_from_a_farm_that_plays_or_is_loaded_behind_it) {
    build_at(400, 3000);
    EXPECT_EQ(global("farm_night"), 1);
    const auto is_spring_noon = [&] {
        const Variant key = RenderingServer::get_singleton()->global_shader_parameter_get("farm_key");
        return global("farm_snow") == 0 && global("farm_night") == 0 && Vector3(key) == Vector3(1, .97f, .9f);
    };
    // While the title is up its spring noon stays in the globals, even though the farm's sky goes
    // on being stepped and a second farm is built behind it.
    TitleScene::ensure(root);
    EXPECT_TRUE(is_spring_noon() && !ground_is_wet());
    pass(1);
    build_at(400, 3000);
    pass(1);
    EXPECT_TRUE(is_spring_noon());

    // Once frozen, the title no longer holds the globals, and a single step of the sky brings the
    // farm's winter night back.
    TitleScene::freeze(); // it fades
    pass(.25);
    EXPECT_EQ(global("farm_snow"), 1);
    EXPECT_EQ(global("farm_night"), 1);
    TitleScene::release();
}

TEST_F(SkyTest, stars_and_fireflies_need_a_clear_night_and_fireflies_no_winter) {
    const struct {
        float t;
        double season_t;
        const char *weather;
        bool stars, flies;
    } nights[] = {{200, 0, "", false, false},
                  {400, 0, "", true, true},
                  {400, 3000, "", true, false},
                  {400, 0, "rain", false, false}};
    build_at(60);
    const NightFx *fx = vcast<NightFx>(sky->get_children().back());
    for (const auto &night : nights) {
        sky->load_from(D({{"t", night.t}, {"season_t", night.season_t}}));
        sky->_start_weather(night.weather);
        pass(5);
        step();
        EXPECT_EQ(fx->stars->is_visible(), night.stars);
        EXPECT_EQ(fx->flies->is_visible(), night.flies);
    }
}

TEST_F(SkyTest, lightning_leaves_gold_where_the_player_can_walk) {
    build_at(60);
    // The first two places belong to the home area. The third, with x below -60, belongs to the
    // service area, and its gold is checked against that rectangle.
    for (const Vector3 &stands : {Vector3(11, 0, 5), Vector3(6, 0, -14), Vector3(-72, 0, 0)}) {
        put_player(stands);
        world->visiting = true;
        sky->_lightning();
        EXPECT_TRUE(sky->bonuses.empty()) << "a guest would never be paid";
        world->visiting = false;
        // Not every strike has to leave gold, so more than 20 out of 30 is enough.
        for (int i = 0; i < 30; i++) sky->_lightning();
        EXPECT_GT(sky->bonuses.size(), 20u);
        for (const FarmSky::Bonus &bonus : sky->bonuses) {
            const Vector3 at = bonus.node->get_position();
            const Vector2 place(at.x, at.z);
            EXPECT_TRUE((stands.x < -60 ? world->player->service_rect : world->player->home_rect).has_point(place));
            EXPECT_LE(at.z, 4.6f);
            EXPECT_GT(ground_distance(at, stands), 2);
            for (const Rect2 solid : world->player->solids) EXPECT_FALSE(solid.has_point(place));
        }
        const int64_t money = world->money;
        // Gold lies more than 2 away from the player, so nobody collects it. It has to vanish
        // within 30.5 s without paying.
        pass(30.5);
        EXPECT_TRUE(sky->bonuses.empty());
        EXPECT_EQ(world->money, money);
    }
}

TEST_F(SkyTest, storm_gold_pays_the_player_or_his_pig) {
    build_at(60);
    sky->_start_weather("storm");
    pass(3);
    ASSERT_EQ(sky->bonuses.size(), 1u);
    EXPECT_EQ(sky->flash, 1);
    const Vector3 gold = sky->nearest_bonus(Vector3(), 70);
    // The gold is 2 away and the reach is 1.9, so the answer must be a vector that is_set rejects.
    EXPECT_FALSE(is_set(sky->nearest_bonus(gold + Vector3(2, 0, 0), 1.9f)));

    world->mission_event("lightning", "", 1); // achievements pay too: have them out of the way
    // The pay grows with the farm: with 3 levels in total it is 60 + 20 * 3 = 120.
    const int64_t money = world->money, pays = 60 + 20 * world->total_levels();
    // A grab .4 beside the gold takes nothing, and only the exact place pays. The position from
    // nearest_bonus therefore has to be handed back unchanged.
    sky->grab_bonus_at(gold + Vector3(.4f, 0, 0), "pig");
    EXPECT_EQ(world->money, money);
    sky->grab_bonus_at(gold, "pig");
    EXPECT_EQ(world->money, money + pays);

    sky->_lightning();
    // The first gold is gone, so index 0 is the new one. Standing 1 away is enough for the player
    // to collect it in the next step.
    put_player(sky->bonuses.at(0).node->get_position() + Vector3(1, 0, 0));
    pass(.25);
    EXPECT_EQ(world->money, money + 2 * pays);
}
