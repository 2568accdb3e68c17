#include "tests/src/game/farm_fixture.h"

#include "src/game/callable_helpers.h"
#include "src/game/events.h"
#include "src/game/pet.h"
#include "src/game/pet_models.h"
#include "src/game/player.h"
#include "src/game/zone.h"

class Pets : public FarmTest {
protected:
    Pet *adopt(const String &kind) {
        build(farm_with({{"coop_a", 2}}));
        world->pets.append(kind);
        world->_spawn_pet(kind, false);
        return vcast<Pet>(world->pet_nodes[kind]);
    }
};

TEST_F(Pets, the_cat_fetches_cash_near_the_player_and_none_further_off) {
    const Pet *cat = adopt("cat");
    CashTile *tile = vcast<CashTile>(world->cash_tiles[0]);
    put_player(tile->get_global_position() + Vector3(9.5f, 0, 0));
    tile->add_money(18, Vector3(), 3);
    play(4);
    EXPECT_EQ(tile->total(), 18);
    EXPECT_LT(ground_distance(cat->get_position(), world->player->get_position()), 1.6f);

    put_player(tile->get_global_position() + Vector3(8.5f, 0, 0));
    play(2);
    EXPECT_EQ(world->flow_sales, 18);
}

TEST_F(Pets, the_dog_chases_the_fox_and_the_pig_finds_the_golden_egg) {
    adopt("dog");
    put_player(Vector3(9, 0, -28));
    stock(zone("coop_a", "take")->pile, "egg", 9);
    world->events->_spawn_fox();
    ASSERT_TRUE(world->events->fox);
    EXPECT_TRUE(play_until([&] { return world->events->fox_state == FarmEvents::CHASED; }));

    adopt("pig");
    put_player(Vector3(9, 0, -28));
    world->events->gold_in = 0;
    EXPECT_TRUE(play_until([&] { return world->gold_eggs == 1; }));
}

TEST_F(Pets, one_that_is_sent_home_stays_there_and_carries_nothing) {
    const Pet *horse = adopt("horse");
    const StackCarrier *stack = world->player->stack;
    EXPECT_EQ(stack->total_cap(), 28);
    world->toggle_pet_home("horse");
    put_player(Vector3(-10, 0, 5));
    play(10);
    EXPECT_EQ(stack->total_cap(), 14);
    EXPECT_LT(ground_distance(horse->get_position(), World::house_spot(3)), .3f);
}

TEST_F(Pets, the_cart_stays_on_its_pole_through_every_turn_and_can_be_taken_off) {
    Pet *horse = adopt("horse");
    const StackCarrier *stack = world->player->stack;
    horse->set_gear(4, 3);
    EXPECT_EQ(stack->total_cap(), 28 + 120);
    for (const Vector2 way : {Vector2(1, 0), Vector2(-1, 0), Vector2(0, -1), Vector2(.7f, .7f)}) {
        World::debug_walk = way;
        for (int frame = 0; frame < 40; frame++) {
            step();
            const Vector3 pole = horse->cart->get_global_position() - horse->get_position();
            ASSERT_NEAR(pole.length(), PetModels::cart_reach(3), .001);
            ASSERT_LT(pole.angle_to(horse->get_basis().get_column(2)), .901f);
        }
    }
    horse->set_gear(4, 0);
    play(.2);
    EXPECT_FALSE(horse->cart);
    EXPECT_EQ(stack->total_cap(), 28);
}

TEST_F(Pets, goods_lie_on_the_cart_however_fast_it_goes_and_however_few_frames_there_are) {
    Pet *horse = adopt("horse");
    const StackCarrier *stack = world->player->stack;
    horse->set_gear(4, 3);
    carry("egg", stack->capacity + 1);
    play(1);
    std::vector<ItemCore *> goods;
    stack->goods(goods);
    for (const double frame_s : {1. / 30, .1}) {
        for (const float way : {-1, 1}) {
            World::debug_walk = Vector2(way, 0);
            play(.8, frame_s); // he has turned round
            for (int frame = 0; frame < 5; frame++) {
                step(frame_s);
                EXPECT_LT(goods.back()->get_global_position().distance_to(stack->helper_slot(goods, 0)), .2f)
                    << frame_s;
            }
        }
    }
}

TEST_F(Pets, what_horse_and_cart_carry_is_there_after_a_restart) {
    adopt("horse");
    world->cart_lv = 1;
    world->_horse_gear();
    carry("egg", 38);
    reload();
    EXPECT_EQ(world->player->stack->count(), 38);
    EXPECT_EQ(world->player->stack->total_cap(), 38);
}
