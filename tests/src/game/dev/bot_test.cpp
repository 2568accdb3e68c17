#include "src/game/bank.h"
#include "src/game/bot_actions.h"
#include "src/game/dev/way_round.h"
#include "src/game/hud.h"
#include "src/game/player.h"
#include "src/game/unlock_tile.h"
#include "tests/src/game/farm_fixture.h"

namespace {

class Bot : public FarmTest {
protected:
    BotActions *bot() const {
        return Object::cast_to<BotActions>(world->find_children("*", "BotActions", false, false)[0]);
    }
};

TEST_F(Bot, gets_from_bare_land_to_its_first_coop) {
    build(Dictionary(), {"--autoplay"});
    EXPECT_TRUE(play_until([&] { return world->level_of("coop_a") > 0; }, 180));
    EXPECT_FALSE(world->tutorial);
}

TEST_F(Bot, does_every_action_of_its_round) {
    build(farm_with({}, 5'000'000), {"--autoplay", "--stage=140", "--gifts=1", "--pet=horse", "--fill=5"});
    set_switches({});
    play(2);
    const std::map<String, const char *> results = {
        {"pets", "buy dog: OK"},
        {"bank", ": true"},
        {"market_build", "build "},
        {"medicine", "no sick animal"},
        {"gifts", "opened"},
        {"boost", ": true"},
        {"market_sell", "sell "},
        {"alerts", " alerts: "},
        {"helper", ": true"},
        {"horse", "horse upgrade OK lv=2"},
        {"move", "moved "},
        {"outfit", "outfit runner: OK"},
        {"decor", "decor "},
        {"market_order", ": true"},
        {"pet_home", "toggle "},
        {"pause", "pause menu opened"},
        {"bank_pay", "pay all: true"},
    };
    world->money = 5'000'000;
    for (const String action : BotActions::ACTIONS()) {
        world->hud->_clear_overlay();
        step();
        const String result = bot()->_do(action);
        EXPECT_TRUE(result.contains(results.at(action))) << text_of(action + " -> " + result);
        step();
    }
    EXPECT_EQ(BotActions::moves_done, 1);
    EXPECT_FALSE(world->bank->active());
}

TEST_F(Bot, plays_on_after_its_pause) {
    build(farm_with(), {"--autoplay"});
    bot()->_do("pause");
    ASSERT_TRUE(tree->is_paused());
    play(2.1);
    EXPECT_FALSE(tree->is_paused());
    EXPECT_TRUE(world->hud->overlay_free());
}

TEST_F(Bot, gets_out_of_a_trap) {
    build(farm_with(), {"--autoplay"});
    put_player(Vector3(9, 0, -26));
    for (const Rect2 &wall : {Rect2(7, -28, 4, 1), Rect2(7, -25, 4, 1), Rect2(7, -28, 1, 4), Rect2(10, -28, 1, 4)})
        world->player->solids.push_back(wall);
    EXPECT_TRUE(play_until([&] { return world->player->get_position().z > 0; }, 12));
}

TEST_F(Bot, walks_round_the_front_row_to_a_pad_behind_it) {
    Dictionary farm = farm_with({{"barn_b", 1}});
    farm["extras"] = Array::make(D({{"type", "coop"}, {"n", 1}, {"region", "dairy"}, {"slot", 1}}));
    build(farm, {"--autoplay"});
    world->pad_of("x_coop_1")->cost = 1;
    world->money = 1;
    put_player(Vector3(-18, 0, 1.2f));
    EXPECT_TRUE(play_until([&] { return world->level_of("x_coop_1") == 2; }, 15));
}

TEST_F(Bot, finds_a_way_out_of_the_corner_between_two_solids) {
    build();
    Player &player = *world->player;
    for (float shift = 0; shift < .4f; shift += .05f) { // wherever the corner lies in the search's cells
        const Vector2 corner(shift, shift - 7);
        player.solids =
            Array::make(Rect2(corner - Vector2(4, 2), Vector2(6, 2)), Rect2(corner - Vector2(2, 0), Vector2(2, .7f)));
        player.set_position(on_ground(corner + Vector2(.35f, .35f)));
        EXPECT_FALSE(way_round(player, Vector3(0, 0, -15)).is_empty()) << shift;
    }
}

TEST_F(Bot, steps_off_a_pad_that_has_come_up_under_its_feet) {
    Dictionary farm = farm_with();
    const Vector2 pad = FarmData::node("coop_a")["pos"];
    farm["state"] = D({{"px", pad.x}, {"pz", pad.y}});
    build(farm, {"--autoplay"});
    world->pad_of("coop_a")->cost = 1;
    world->money = 1;
    play(6, 0.1); // with strides as long as those of the endurance test
    EXPECT_EQ(world->level_of("coop_a"), 1);
}

TEST_F(Bot, travels_home_from_the_service_land) {
    build(farm_with(), {"--autoplay"});
    put_player(Vector3(-72, 0, 1.2f));
    EXPECT_TRUE(play_until([&] { return world->player->get_position().x > -12; }, 5));
    EXPECT_TRUE(logged("BOT travel eggs"));
}

TEST_F(Bot, sells_its_golden_eggs_once_it_has_thirty_and_land_is_for_sale) {
    build(
        farm_with({{"coop_a", 20}, {"coop_b", 15}, {"stall_egg2", 4}, {"stack", 4}, {"shoes", 3}, {"corn_feeder", 4}}),
        {"--autoplay"});
    ASSERT_TRUE(world->pad_of("land_dairy"));
    for (const auto &[eggs, left] : {std::pair(29, 29), {30, 0}}) {
        world->gold_eggs = eggs;
        bot()->_process(10);
        EXPECT_EQ(world->gold_eggs, left);
    }
    EXPECT_TRUE(logged("sold 30 golden eggs"));
}

TEST_F(Bot, throws_away_what_nobody_wants) {
    build(farm_with(), {"--autoplay"});
    play(3);
    world->money = 0; // so that the bot goes to no pad
    while (ItemCore *item = world->player->stack_core->take()) item->queue_free();
    carry("cake", world->player->stack_core->total_cap());
    play(14);
    EXPECT_GT(goods_on_farm("cake"), 0);
    play(2);
    EXPECT_EQ(goods_on_farm("cake"), 0);
}

} // namespace
