#include "tests/src/game/farm_fixture.h"

#include "src/game/callable_helpers.h"
#include "src/game/item.h"
#include "src/game/player.h"

#include <godot_cpp/classes/label3d.hpp>

class Cash : public FarmTest {
protected:
    void SetUp() override {
        FarmTest::SetUp();
        build();
    }
    CashTile *tile() const { return vcast<CashTile>(world->cash_tiles[0]); }
    String bills() const {
        Array values;
        for (const ItemCore *bill : tile()->bills) values.append(bill->value);
        return Variant(values);
    }
    int pieces_on_farm() const {
        int pieces = 0;
        for (const Variant &child : world->items_root->get_children())
            if (const Item *item = vcast<Item>(child)) pieces += MoneyStack::TIERS().has(item->kind);
        return pieces;
    }
};

TEST_F(Cash, a_tile_shows_six_bills_and_holds_any_sum) {
    tile()->add_money(36, Vector3(), 12);
    tile()->add_money(100, Vector3(), 10);
    EXPECT_EQ(bills(), "[12, 12, 12, 10, 10, 80]");
    EXPECT_EQ(tile()->sign->get_text(), "$136");

    tile()->add_money(9'000'000'000, Vector3(), 1);
    EXPECT_EQ(tile()->total(), 9'000'000'136);
    reload();
    EXPECT_EQ(tile()->total(), 9'000'000'136);

    tile()->take_bill()->queue_free();
    EXPECT_FALSE(tile()->sign->is_visible());
}

TEST_F(Cash, takings_out_of_sight_become_one_more_bill) {
    tile()->add_quiet(36, 12);
    tile()->add_quiet(24, 12);
    EXPECT_EQ(bills(), "[60]");
    for (int i = 0; i < 3; i++) tile()->settle();
    EXPECT_EQ(bills(), "[48, 12]");
    EXPECT_EQ(tile()->quiet_unit, 0);
}

TEST_F(Cash, the_column_shows_the_money_and_leaves_no_pieces_behind) {
    const struct {
        int64_t money;
        const char *kind;
        int pieces;
    } cases[] = {{1, "bill", 2},     {100, "bill", 19},           {999, "bill", 60},
                 {1000, "gold", 11}, {19'999, "gold", 48},        {20'000, "case", 10},
                 {50, "bill", 14},   {7'000'000'000, "case", 30}, {6'000'000'000, "case", 30},
                 {0, "", 0}};
    const MoneyStack *column = world->player->money_stack;
    for (const auto &row : cases) {
        const int64_t change = row.money - world->money;
        change > 0 ? world->gain(change, Vector3()) : world->pay(-change, Vector3());
        play(.4);
        ASSERT_EQ(int(column->items.size()), row.pieces) << row.money;
        EXPECT_EQ(pieces_on_farm(), row.pieces) << row.money;
        for (const ItemCore *piece : column->items) ASSERT_EQ(piece->kind, row.kind);
    }
}

TEST_F(Cash, a_full_column_stands_on_his_back_two_pieces_to_a_layer) {
    world->gain(1'000'000, Vector3());
    play(1);
    const Player *player = world->player;
    const Goods &cases = player->money_stack->items;
    const auto on_him = [&](size_t i) { return player->model->to_local(cases[i]->get_global_position()); };
    EXPECT_LT(on_him(0).distance_to(Vector3(-.17f, .98f, .5f)), .02f);
    EXPECT_LT(on_him(29).distance_to(Vector3(.17f, .98f + 14 * .16f, .5f)), .02f);
}

TEST_F(Cash, a_quiet_payment_may_take_the_last_dollar_but_no_more) {
    world->gain(40 - world->money, Vector3());
    EXPECT_FALSE(world->spend_quiet(41));
    EXPECT_TRUE(world->spend_quiet(40));
    EXPECT_EQ(world->money, 0);
    EXPECT_TRUE(world->player->money_stack->items.empty());
}

TEST_F(Cash, the_magnet_reaches_further_and_perks_add_to_each_bill) {
    tile()->add_money(10, Vector3(), 5);
    const Vector3 nearby = tile()->get_global_position() + Vector3(3, 0, 0);
    world->_collect_cash(nearby, 1);
    EXPECT_EQ(world->flow_sales, 0);
    world->magnet = true;
    world->cash_mult = 1.5f;
    world->_collect_cash(nearby, .03f);
    EXPECT_EQ(world->flow_sales, 8) << "fifty bills a second";
    world->_collect_cash(nearby, .011f);
    EXPECT_EQ(world->flow_sales, 16);
}

TEST_F(Cash, nothing_is_lost_or_doubled_by_quitting_while_it_flies) {
    for (double flown_s : {0.0, .3, .66, .75, 3.0}) {
        build();
        tile()->add_money(18, Vector3(), 3);
        EXPECT_EQ(world->collect_all(), 6);
        play(flown_s);
        const int64_t rewards = world->flow_missions + world->flow_other;
        reload();
        play(3);
        EXPECT_EQ(world->money - rewards - world->flow_missions - world->flow_other, 18) << flown_s;
        EXPECT_EQ(tile()->total(), 0);
    }
}
