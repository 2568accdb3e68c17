/*
 * Builds small farms with chosen levels, then opens, freezes or forecloses areas of land and
 * checks what follows for fences, stations, pads, cash and the player. The calls go straight to
 * the world, and the checks read its stations and tables or let the game play on for a moment
 * first. A foreclosure saves the farm and has it built anew, so stations and tiles must be looked
 * up again afterwards. The later tests cover lamps and grass, how camera and cards share the
 * window, the chair at the farmhouse, and the hint about the next plot.
 */
#include "src/game/callable_helpers.h"
#include "src/game/conveyor.h"
#include "src/game/diner.h"
#include "src/game/farm_hand.h"
#include "src/game/hud.h"
#include "src/game/item.h"
#include "src/game/machine.h"
#include "src/game/market.h"
#include "src/game/money.h"
#include "src/game/player.h"
#include "src/game/producer.h"
#include "src/game/schedule.h"
#include "src/game/sell_counter.h"
#include "src/game/services.h"
#include "src/game/truck_depot.h"
#include "src/game/unlock_tile.h"
#include "tests/src/game/farm_fixture.h"

#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/multi_mesh_instance3d.hpp>
#include <godot_cpp/classes/panel_container.hpp>
#include <godot_cpp/classes/v_box_container.hpp>

#include <set>

class Land : public FarmTest {
protected:
    // The x of each fence, sorted because a dictionary gives its keys in the order in which they
    // were added.
    std::vector<float> fences() const {
        std::vector<float> places;
        for (const float x : world->fences.keys()) places.push_back(x);
        std::ranges::sort(places);
        return places;
    }
    static Vector2 west_and_east(const Rect2 &land) { return Vector2(land.position.x, land.get_end().x); }
    static float middle(const char *area) { return FarmData::region(area)["x"]; }
};

TEST_F(Land, fences_and_the_walk_follow_the_open_areas) {
    build();
    // A fence stands where open land meets locked land, so the walk ends .6 before it: 12 gives
    // 11.4 and -60 gives -60.6.
    EXPECT_EQ(fences(), (std::vector<float>{-60, -12, 12}));
    EXPECT_TRUE(west_and_east(world->player->home_rect).is_equal_approx(Vector2(-11.4f, 11.4f)));
    EXPECT_TRUE(west_and_east(world->player->service_rect).is_equal_approx(Vector2(-83.4f, -60.6f)));

    world->_open_region("oil", true);
    // With the oil area open the fence at -60 has gone and one at -36 has come. The service land
    // now belongs to the same stretch as home, so its own rectangle is empty.
    EXPECT_EQ(fences(), (std::vector<float>{-36, -12, 12}));
    EXPECT_TRUE(west_and_east(world->player->home_rect).is_equal_approx(Vector2(-83.4f, 11.4f)));
    EXPECT_FALSE(world->player->service_rect.has_area());

    // Both are fetched before the area opens, because the world drops the fence from its table at
    // once while the node still sinks. Held turns false when the node is freed.
    const Held<Node3D> cover = vcast<Node3D>(world->region_covers["dairy"]), fence = vcast<Node3D>(world->fences[-12.]);
    world->_open_region("dairy", false);
    EXPECT_EQ(fences(), std::vector<float>{12});
    // After .4 seconds both are below the ground but still exist; after a full second they are
    // gone.
    play(.4);
    EXPECT_LT(cover->get_position().y, 0);
    EXPECT_LT(fence->get_position().y, 0);
    play(.6);
    EXPECT_FALSE(cover || fence);
}

TEST_F(Land, travel_goes_only_to_open_land_and_keeps_the_camera_at_the_arrival) {
    build();
    const Vector3 start = world->player->get_position();
    // The dairy is still locked, so the player must not move at all.
    world->travel_to("dairy");
    EXPECT_EQ(world->player->get_position(), start);
    world->travel_to("service");
    play(.2);
    EXPECT_EQ(world->player->get_position(), Vector3(-72, 0, 1.2f));

    world->travel_to_point(Vector3(0, 0, 2), "HERE");
    // Right after the arrival the camera refuses to look elsewhere. Once the player has gone 3.5
    // to the side the same call works.
    world->_focus(Vector3(8, 0, -8), 2);
    EXPECT_EQ(world->focus_time, 0);
    put_player(Vector3(3.5f, 0, 2));
    world->_focus(Vector3(8, 0, -8), 2);
    EXPECT_EQ(world->focus_time, 2);
}

TEST_F(Land, a_mortgage_stops_whole_stations_until_it_is_paid) {
    build(farm_with({{"barn_a", 3}, {"flour_mill", 1}}));
    Producer *barn = world->station<Producer>("barn_a");
    Machine *mill = world->station<Machine>("flour_mill");
    stock(mill->input, "wheat", 10);
    put_player_at("barn_a");
    play(2);

    world->freeze_region("dairy", true);
    // Freezing twice must be the same as freezing once: the single thaw below has to be enough to
    // set everything going again.
    world->freeze_region("dairy", true);
    // Goods, work in progress and the places of hand and first animal in one text, so that a
    // single comparison shows whether anything at all has moved.
    const auto state_of_barn = [&] {
        return json(Array::make(barn->tray->count(), barn->catch_pending, barn->make_t, barn->hand->get_position(),
                                barn->herd[0].node->get_position()));
    };
    const std::string frozen = state_of_barn();
    play(10);
    put_player_at("flour_mill"); // out of sight, the hand goes on the list of far walkers
    play(10);
    EXPECT_EQ(state_of_barn(), frozen);
    EXPECT_FALSE(barn->take_zone->active);
    // The edge of the area, 12 from its middle, still counts as frozen.
    EXPECT_TRUE(world->_region_frozen_at(middle("dairy") + 12));
    EXPECT_GT(mill->output->count(), 0) << "the neighbours work on";

    world->freeze_region("dairy", false);
    // Counted after the thaw, so that the milk that is waited for must be newly made.
    const int milk = barn->tray->count();
    EXPECT_TRUE(barn->take_zone->active);
    EXPECT_TRUE(play_until([&] { return barn->tray->count() > milk; }, 30));
}

TEST_F(Land, a_thaw_leaves_alone_what_was_stopped_before) {
    build(farm_with({{"barn_a", 1}}));
    Producer *barn = world->station<Producer>("barn_a");
    // Stopped by hand and not by the bank. The thaw may wake just what the freeze itself put to
    // sleep.
    barn->set_process_mode(Node::PROCESS_MODE_DISABLED);
    world->freeze_region("dairy", true);
    world->freeze_region("dairy", false);
    EXPECT_FALSE(barn->can_process());
}

TEST_F(Land, belts_freeze_with_the_area_that_they_run_in) {
    build(farm_with({{"bread_factory_belt", 1}}));
    const String area = FarmData::node("bread_factory")["region"];
    // The table holds an array for a belt, so its first piece stands for the rest.
    const Conveyor *belt = vcast<Conveyor>(Array(world->stations["bread_factory_belt"])[0]);
    ASSERT_TRUE(belt);
    // Freezing another area first shows that the belt goes by its own area and not by any freeze.
    world->freeze_region("eggs", true);
    EXPECT_TRUE(belt->can_process());
    world->freeze_region(area, true);
    EXPECT_FALSE(belt->can_process());
}

TEST_F(Land, a_foreclosure_locks_the_area_and_pays_its_cash_once) {
    build(farm_with({{"stall_milk", 1}, {"milk_hauler", 1}}, 1000));
    world->hire_helper("milk_hauler");
    play(3); // what the achievements pay has come in
    const int extras = int(world->extras.size());
    world->station<SellCounter>("stall_milk")->cash->add_quiet(300, 50);
    // Money in hand and cash on the stall together, since the foreclosure has to turn the second
    // into the first.
    const int64_t before = world->money + world->station<SellCounter>("stall_milk")->cash->total();

    put_player(Vector3(-20, 0, 3));
    // More staff than there are beds and seats, so that the shortage would still be reported if
    // the old peaks outlived the foreclosure.
    world->schedule->lunch_peak = world->schedule->sleep_peak = 61;
    world->foreclose("dairy");
    // foreclose() has already saved by now, and the rebuild comes with the next step. The zero
    // must therefore be lost.
    world->money = 0; // a second save would keep this
    step();
    for (const char *places : {"canteen", "homes"})
        EXPECT_FALSE(world->schedule->short_of(places)) << "for staff that has gone";
    EXPECT_EQ(world->money, before);
    EXPECT_FALSE(world->open_regions.has("dairy"));
    EXPECT_EQ(world->player->get_position().x, 0) << "not left behind the fence";
    EXPECT_FALSE(world->stations.has("barn_a"));
    // The hauler hired above worked for the dairy and has to go with it.
    EXPECT_EQ(world->extras.size(), extras - 1);
    EXPECT_EQ(world->level_of("coop_a"), world->station<Producer>("coop_a")->level);
    // If the 300 still lay on a tile after the rebuild, the player could collect them a second
    // time.
    for (const Variant &tile : world->cash_tiles) EXPECT_LT(vcast<CashTile>(tile)->total(), 300);
}

TEST_F(Land, a_foreclosure_pays_the_cash_of_every_station_and_what_lies_in_the_pads) {
    build(farm_with({{"bread_factory", 1}, {"fish_rest", 1}, {"diner_tables", 1}, {"truck", 1}}));
    play(3);
    // Functions and not pointers, because each foreclosure builds the farm anew and the next case
    // needs the tile of the new world. The cash lies at the counter or the dock, whose ids differ
    // from that of the building.
    const std::pair<const char *, std::function<CashTile *()>> cases[] = {
        {"diner_tables", [&] { return world->station<DinerTables>("diner_tables")->cash; }},
        {"fish_rest", [&] { return world->station<SellCounter>("fish_rest_counter")->cash; }},
        {"bread_factory", [&] { return world->station<TruckDepot>("bread_factory_dock")->cash; }},
    };
    for (const auto &[id, tile] : cases) {
        SCOPED_TRACE(id);
        const String area = FarmData::node(id)["region"];
        // Cash that already lies within the area, half of which is 12 wide, is paid out as well
        // and must be part of the sum.
        int64_t lying = 0;
        for (const Variant &other : world->cash_tiles)
            if (std::abs(vcast<CashTile>(other)->get_position().x - middle(text_of(area).c_str())) < 12)
                lying += vcast<CashTile>(other)->total();
        tile()->add_quiet(700, 50);
        // Written straight into the pad, so the player's money does not shrink. With 5000 in hand
        // and 20 lying about, the end must be 5000 + 20 + 700 + 900 = 6620.
        world->pad_of(id)->paid = 900;
        const int64_t before = world->money;
        world->foreclose(area);
        step();
        EXPECT_EQ(world->money, before + lying + 700 + 900);
        EXPECT_FALSE(world->paid.has(id)) << "the first level of a new one would come almost free";
    }
}

TEST_F(Land, a_foreclosure_takes_what_stands_there_and_leaves_nothing_for_sale) {
    Dictionary farm = farm_with({{"barn_a", 2}, {"stall_milk", 1}, {"coop_b", 2}, {"land_mill", 1}});
    farm["lots"] = 2;
    // The barn of the dairy now stands at the mill, and a coop from elsewhere stands in the dairy.
    // What counts for the bank is where a building stands.
    farm["moves"] = D({{"barn_a", Array::make("mill", 0)}, {"coop_b", Array::make("dairy", 0)}});
    build(farm);
    world->foreclose("dairy");
    reload_unsaved();
    EXPECT_EQ(world->level_of("barn_a"), 2) << "it was moved away in time";
    EXPECT_EQ(world->level_of("coop_b"), 0);
    EXPECT_TRUE(world->pad_of("coop_b")) << "where it was first built";
    // A pad on locked land could not be reached, so each one left must belong to an open area.
    for (const String id : world->pads.keys())
        EXPECT_TRUE(world->open_regions.has(FarmData::node(id)["region"])) << text_of(id) << " is out of reach";
}

TEST_F(Land, a_mortgage_lets_no_building_come_or_go) {
    build(farm_with({{"barn_a", 4}, {"stall_milk", 1}, {"milk_hauler", 1}, {"truck", 1}, {"land_mill", 1}}, 1'000'000));
    play(3);
    world->pad_of("barn_a")->paid = 70;
    const int64_t money = world->money + 70; // the money paid comes back when the pad disappears
    // Gives the names of the ways that are open. Comparing sets lets a failure show which way the
    // freeze forgot, or which one the thaw did not give back.
    const auto open_ways = [&] {
        std::set<std::string> ways;
        const auto note = [&](const char *way, bool is_open) {
            if (is_open) ways.insert(way);
        };
        note("a pad", world->pad_of("barn_a"));
        // A free place in some other area does not count, so the area that comes back is compared.
        note("a new building", world->free_slot("dairy")[0] == Variant("dairy"));
        note("a move in", world->move_lots("coop_a").has("dairy"));
        note("a move out", !world->move_home("barn_a").is_empty() && !world->move_lots("barn_a").is_empty());
        note("animals", world->have("a:milk") > 0 && world->room_for("a:milk") > 0);
        bool helper = false;
        for (const Array option : world->market->helper_options()) helper |= option[0] == Variant("milk_hauler");
        note("a helper", helper);
        // Orders are drawn at random. One of 50 with milk proves that milk is asked for, while
        // under the freeze all 50 must be without it.
        note("orders", [&] {
            for (int i = 0; i < 50; i++) {
                world->dock->arrive();
                if (world->dock->order.has("milk")) return true;
            }
            return false;
        }());
        return ways;
    };
    const auto usual = open_ways();
    // All seven ways have to be open at first, or finding none under the freeze would prove
    // nothing.
    EXPECT_EQ(usual.size(), 7u);
    world->freeze_region("dairy", true);
    EXPECT_EQ(open_ways(), std::set<std::string>());
    EXPECT_TRUE(world->pad_of("land_mill") || world->level_of("land_mill")) << "the land beside it is for sale";

    // A player who chose before the bank came is refused, and pays nothing.
    world->move_building("barn_a", "eggs", 0);
    world->move_building("coop_a", "dairy", 0);
    // An accepted move would have set loading and had the farm built anew.
    EXPECT_FALSE(world->loading);
    EXPECT_EQ(world->market->hire("milk_hauler", 100), "NOT AVAILABLE");
    EXPECT_EQ(world->money, money);

    world->freeze_region("dairy", false);
    EXPECT_EQ(open_ways(), usual);
    // The 70 went back to the player when the pad disappeared, so the new pad must start empty, or
    // they would count twice.
    EXPECT_EQ(world->pad_of("barn_a")->paid, 0);
}

TEST_F(Land, no_road_lamp_stands_on_a_belt) {
    build({}, {"--maxfarm"});
    play(3);
    std::vector<Vector3> posts;
    for (const Variant &child : world->get_children())
        if (const auto *lights = vcast<RoadLights>(child))
            for (const Variant &post : lights->get_children()) posts.push_back(vcast<Node3D>(post)->get_position());
    // One post more than there are areas. The count also makes sure that the posts were found,
    // since the loops below would pass without any.
    ASSERT_EQ(posts.size(), FarmData::REGIONS().size() + 1);
    for (const Variant &child : world->get_children()) {
        const auto *belt = vcast<Conveyor>(child);
        // Walks along the belt in steps of .1. For a child that is no belt the condition ends the
        // loop before its length is read.
        for (float along = 0; belt && along < belt->length; along += .1f)
            for (const Vector3 &post : posts)
                ASSERT_GT(ground_distance(post, belt->pos_at(along)), .8f) << "at x " << post.x;
    }
}

TEST_F(Land, no_tuft_grows_where_something_can_be_built) {
    build();
    // The y of this Vector2 is the z of the world.
    const Vector2 site = FarmData::node("coop_a")["pos"];
    int tufts = 0;
    for (const Variant &child : world->find_children("*", "MultiMeshInstance3D", true, false)) {
        const auto *band = vcast<MultiMeshInstance3D>(child);
        if (!band || band->get_layer_mask() != 2) continue;
        for (int i = 0; i < band->get_multimesh()->get_instance_count(); i++, tufts++) {
            const Vector3 at = band->get_multimesh()->get_instance_transform(i).origin;
            // The larger of the two distances keeps a square free, not a circle: 5 and 1 is
            // outside, while 3 and 4 is too near because 4 is less than 4.3.
            ASSERT_GE(std::max(std::abs(at.x - site.x), std::abs(at.z - site.y)), 4.3f);
        }
    }
    // Without enough tufts the check above would have had little or nothing to look at.
    EXPECT_GT(tufts, 10000);
}

TEST_F(Land, the_camera_fits_the_shape_of_the_window) {
    build();
    EXPECT_EQ(world->camera->get_fov(), 46);
    root->set_size(Vector2i(1280, 720));
    step();
    EXPECT_EQ(world->camera->get_fov(), 64);
    EXPECT_EQ(world->camera->get_keep_aspect_mode(), Camera3D::KEEP_HEIGHT);
}

TEST_F(Land, in_a_wide_window_no_card_covers_the_player_what_he_works_with_or_the_first_of_a_queue) {
    build(farm_with({{"coop_a", 1}, {"stall_egg", 1}}));
    Hud &hud = *world->hud;
    const Vector3 serves_at = zone("stall_egg", "give")->pos;
    const Vector3 first_shopper = world->station<SellCounter>("stall_egg")->slot(0);
    put_player(serves_at);
    for (const int width : {1667, 2000, 2222, 2917}) { // 4:3, 16:10, 16:9, 21:9
        SCOPED_TRACE(width);
        root->set_size(Vector2i(width, 1250));
        // All three cards are opened together, as each takes its own place on the screen and any
        // of them could be in the way.
        hud.ask("q", "LEAVE THE GAME?", "YES", Callable());
        hud.set_med(D({{"name", "VITAMINS"},
                       {"animals", "HENS"},
                       {"cause", "HUNGER"},
                       {"price", 10},
                       {"pharmacy", true},
                       {"afford", true},
                       {"left", 60},
                       {"more", 0}}));
        hud.tutorial("TWO\nLINES");
        play(1);
        // The feet and the head of the player, the ground to both sides in front of him, and the
        // feet and the head of the first shopper.
        const Vector3 worked_with[] = {serves_at,
                                       serves_at + Vector3(0, 1.8f, 0),
                                       serves_at + Vector3(-1.2f, 0, 3),
                                       serves_at + Vector3(1.2f, 0, 3),
                                       first_shopper,
                                       first_shopper + Vector3(0, 1.8f, 0)};
        for (const Control *card : std::initializer_list<Control *>{hud.prompt_box, hud.med_card, hud.tutorial_card})
            for (const Vector3 &point : worked_with)
                EXPECT_FALSE(card->get_global_rect().has_point(world->camera->unproject_position(point)))
                    << point.x << " " << point.y << " " << point.z;
        for (const Vector3 &point : worked_with)
            EXPECT_LT(world->camera->unproject_position(point).y, hud._map_place().position.y);
        EXPECT_LT(world->camera->unproject_position(serves_at).y, 1250 / 2);
    }
}

using Farmhouse = FarmTest;

TEST_F(Farmhouse, who_stands_on_the_disc_with_empty_hands_sits_down) {
    build();
    // With goods in his hands he stays on his feet, however long he stands on the disc.
    carry("corn", 1);
    put_player(World::HOUSE_AT() + World::REST_PAD());
    play(1);
    EXPECT_FALSE(world->player->chair);
    world->player->stack_core->take()->queue_free();
    // The wait starts when the hands are empty: .4 seconds are too short, and .7 in all are
    // enough.
    play(.4);
    EXPECT_FALSE(world->player->chair);
    play(.3);
    EXPECT_EQ(world->player->chair, world->rest_chair);
    // An enormous sum makes the pile of money on his back as high as it gets, which is the hard
    // case under the porch.
    world->player->money_stack->sync(1'000'000'000);
    play(1);
    EXPECT_FALSE(world->porch_roof->is_visible());
    EXPECT_LT(world->player->money_stack->top_global().y, 2.6f) << "it would stick out of the roof";

    // Walking is what makes him get up. The roof, the chair and the place of the money must then
    // all be as they were before.
    World::debug_walk = Vector2(-1, 0);
    play(2);
    EXPECT_FALSE(world->player->chair);
    EXPECT_TRUE(world->porch_roof->is_visible());
    EXPECT_LT(ground_distance(world->player->money_stack->top_global(), world->player->get_position()), 1);
    EXPECT_NEAR(world->rest_chair->get_rotation().x, 0, .001);
}

TEST_F(Farmhouse, the_land_hint_says_what_the_next_plot_waits_for) {
    build();
    EXPECT_TRUE(world->land_hint(true).contains("OPENS AFTER COOP NO. 2 LEVEL 2")) << text_of(world->land_hint(false));

    const Dictionary plot = FarmData::node("land_dairy");
    // farm_with() adds what a plot depends on. Taking the plot itself out again leaves just its
    // conditions met, so the farmer's level is all that is lacking.
    Dictionary needs = farm_with({{"land_dairy", 1}})["levels"];
    needs.erase("land_dairy");
    world->levels = needs;
    ASSERT_LT(world->farmer_level(), FarmData::land_level("land_dairy"));
    EXPECT_TRUE(
        world->land_hint(true).begins_with("NO FREE LAND: " + String(plot["title"]) + " OPENS WHEN YOU REACH LEVEL"))
        << text_of(world->land_hint(false));

    // Two coops at level 20 raise the farmer's level far enough, and the hint changes from waiting
    // to buying.
    world->levels["coop_a"] = 20;
    world->levels["coop_b"] = 20;
    // With false the hint just tells, and the player stays put. With true it also takes him to the
    // plot, 2.2 from its pad, or from its position if it has no pad of its own.
    const Vector3 start = world->player->get_position();
    EXPECT_TRUE(world->land_hint(false).begins_with("NO FREE LAND: BUY " + String(plot["title"])));
    EXPECT_EQ(world->player->get_position(), start);
    world->land_hint(true);
    EXPECT_NEAR(ground_distance(world->player->get_position(), on_ground(plot.get("pad", plot["pos"]))), 2.2, .01);

    // One level of everything is enough to leave no plot for sale.
    for (const Dictionary node : FarmData::nodes()) world->levels[node["id"]] = 1;
    EXPECT_EQ(text_of(world->land_hint(true)), "NO FREE LAND: THE WHOLE FARM IS BUILT");
}
