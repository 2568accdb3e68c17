#include "tests/src/game/farm_fixture.h"

#include "src/game/item.h"
#include "src/game/pile.h"
#include "src/game/player.h"
#include "src/game/zone.h"

#include <godot_cpp/classes/label3d.hpp>

class Carrying : public FarmTest {
protected:
    Ref<Zone> add_zone(const String &mode, const String &group, const Vector3 &at) {
        Pile *pile = memnew(Pile);
        pile->set_position(at);
        world->add_child(pile);
        Ref<Zone> made(memnew(Zone));
        made->mode = mode;
        made->group = group;
        made->pos = at;
        made->pile = pile;
        world->zones.append(made);
        return made;
    }
    static String sign_text(const Label3D *sign) { return sign && sign->is_visible() ? sign->get_text() : String(); }
};

TEST_F(Carrying, corn_is_cut_carried_sold_and_its_cash_picked_up) {
    StackCarrier *stack = build()->player->stack;
    for (float z : {-22.f, -20.5f, -19.f, -17.5f}) {
        put_player(Vector3(-10.4f, 0, z));
        World::debug_walk = Vector2(1, 0);
        play(1);
    }
    World::debug_walk = Vector2();
    ASSERT_EQ(stack->count_kind("corn"), 14) << "and no more than he can carry";

    put_player(zone("stall_corn", "give")->pos);
    ASSERT_TRUE(play_until([&] { return stack->count() == 0; }, 2));
    put_player(Vector3(-5, 0, -5));
    const CashTile *tile = Object::cast_to<CashTile>(world->cash_tiles[0]);
    ASSERT_TRUE(play_until([&] { return tile->total() > 0; }, 30));

    const int64_t takings = tile->total();
    put_player(tile->get_global_position());
    play(.2);
    EXPECT_EQ(world->flow_sales, takings);
}

TEST_F(Carrying, a_zone_takes_its_favourite_first_and_only_what_it_has_room_for) {
    StackCarrier *stack = build()->player->stack;
    const Ref<Zone> bakery = add_zone("give", "bakery", Vector3(2, 0, -6));
    bakery->accepts = D({{"egg", 2}, {"milk", 5}});
    carry("egg", 3);
    carry("milk", 2);
    carry("wool", 1);
    for (int i = 0; i < 3; i++) world->_transfers(bakery->pos);
    EXPECT_EQ(bakery->pile->count_kind("egg"), 2);
    EXPECT_EQ(bakery->pile->count_kind("milk"), 1);

    bakery->active = false;
    world->_transfers(bakery->pos);
    EXPECT_EQ(stack->count(), 3);

    const Ref<Zone> coop = add_zone("take", "coop", Vector3(6, 0, -6));
    stock(coop->pile, "egg", 20);
    put_player(coop->pos);
    play(2);
    EXPECT_EQ(stack->count(), 14);
    EXPECT_EQ(coop->pile->count(), 9);
}

TEST_F(Carrying, the_best_zone_weighs_the_way_against_what_is_there) {
    build();
    carry("egg", 1);
    const auto wants_eggs = [&](const char *group, float away_m, Zone::Holder holder) {
        const Ref<Zone> made = add_zone("give", group, Vector3(away_m, 0, 0));
        made->holder = holder;
        made->accepts = D({{"egg", 5}});
        return made;
    };
    wants_eggs("stall", 1, Zone::STALL);
    const Ref<Zone> truck = wants_eggs("truck", 20, Zone::TRUCK), bakery = wants_eggs("bakery", 1, Zone::STATION);
    EXPECT_EQ(world->_best_give_zone(Vector3()), bakery);
    stock(bakery->pile, "egg", 5);
    EXPECT_EQ(world->_best_give_zone(Vector3()), truck);

    const Ref<Zone> coop = add_zone("take", "coop", Vector3(9, 0, 0)), barn = add_zone("take", "barn", Vector3());
    coop->makes = "egg";
    barn->makes = "milk";
    stock(coop->pile, "egg", 2);
    stock(barn->pile, "milk", 9);
    world->_rebuild_sinks();
    EXPECT_TRUE(world->_best_take_zone(Vector3()).is_null()) << "too few eggs for the way, and nobody wants milk";
    stock(coop->pile, "egg", 1);
    EXPECT_EQ(world->_best_take_zone(Vector3()), coop);
}

TEST_F(Carrying, signs_count_what_cannot_be_seen) {
    StackCarrier *stack = build()->player->stack;
    Pile *pile = Object::cast_to<Pile>(add_zone("take", "coop", Vector3(6, 0, -6))->pile);
    pile->show_max = 12;
    stock(pile, "egg", 12);
    carry("egg", 8);
    carry("hen", 6);
    step();
    EXPECT_EQ(sign_text(pile->sign) + sign_text(stack->sign) + sign_text(stack->herd_sign), "");

    stock(pile, "egg", 1);
    carry("egg", 1);
    carry("hen", 1);
    step();
    EXPECT_EQ(sign_text(pile->sign), "13");
    EXPECT_EQ(sign_text(stack->sign), "9");
    EXPECT_EQ(sign_text(stack->herd_sign), "7");

    const Vector3 here = world->player->get_position();
    put_player(here + Vector3(100, 0, 0));
    step();
    stock(pile, "egg", 1);
    put_player(here);
    step();
    EXPECT_EQ(sign_text(pile->sign), "14");

    while (ItemCore *hen = stack->take("hen")) hen->queue_free(); // all in one frame
    step();
    EXPECT_EQ(sign_text(stack->sign) + sign_text(stack->herd_sign), "9");
    while (ItemCore *item = stack->take()) item->queue_free();
    step();
    EXPECT_EQ(sign_text(stack->sign) + sign_text(stack->herd_sign), "");
}

TEST_F(Carrying, a_high_sign_at_the_edge_of_the_view_counts_on) {
    build();
    Pile *pile = Object::cast_to<Pile>(add_zone("take", "coop", Vector3(23, 0, 0))->pile);
    pile->show_max = 12;
    stock(pile, "egg", 20);
    const auto look_from = [](float x) {
        Mowstead::set_view(Rect2(x, -5, 10, 10));
        Pile::follow_view();
    };
    for (const float x : {1000, 10, 1000, 0}) look_from(x);
    ASSERT_EQ(sign_text(pile->sign), "20");
    pile->take()->queue_free();
    look_from(10); // as the player walks there
    EXPECT_EQ(sign_text(pile->sign), "19");
}

TEST_F(Carrying, calves_walk_on_ropes_and_hens_without) {
    StackCarrier *stack = build()->player->stack;
    const auto ropes = [&] { return std::ranges::count_if(stack->ropes, &Node3D::is_visible); };
    carry("calf", 2);
    carry("hen", 3);
    play(.2);
    EXPECT_EQ(ropes(), 2);
    const Item *calf = Object::cast_to<Item>(stack->items[0]);
    EXPECT_TRUE(calf->rig->is_visible());
    EXPECT_EQ(calf->legs.size(), 4u);

    stack->take("calf")->queue_free();
    play(4);
    EXPECT_EQ(ropes(), 1);
    EXPECT_FALSE(calf->rig->is_visible()) << "it stands, and the batch draws it";

    carry("egg", 1);
    for (const char *kind : {"calf", "hen", "hen", "hen"}) stack->take(kind)->queue_free();
    step();
    EXPECT_EQ(ropes(), 0);
}
