#include "src/game/grill_cook.h"
#include "src/game/machine.h"
#include "tests/src/game/farm_fixture.h"

class Grills : public FarmTest {
protected:
    Machine *grill = nullptr;
    GrillCook *cook = nullptr;

    void open() {
        Dictionary farm = farm_with();
        farm["levels"] = D({{"land_court", 1}, {"fish_rest", 1}});
        build(farm);
        for (const Variant &child : world->get_children())
            if (Machine *machine = Object::cast_to<Machine>(child)) grill = machine;
        cook = Object::cast_to<GrillCook>(grill->worker);
    }
    bool await(GrillCook::State state) {
        return play_until([&] { return cook->state == state; }, 15);
    }
};

TEST_F(Grills, have_a_cook_who_shows_one_or_two_pieces_and_hands_over_all_that_is_pending) {
    open();
    put_player(grill->get_position() + Vector3(0, 0, 5));
    play(2);
    EXPECT_EQ(cook->state, GrillCook::RESTING);
    Vector3 first_place;
    for (int pending : {5, 1}) {
        const int64_t made = world->stat_total("made:grilled_fish");
        const GrillCook::Piece &left = cook->pieces[0], &right = cook->pieces[1];
        grill->meat_pending = pending;
        ASSERT_TRUE(await(GrillCook::SIDE_ONE));
        EXPECT_TRUE(left.raw->is_visible_in_tree() && !left.done->is_visible() && cook->smoke->is_emitting());
        EXPECT_EQ(right.slot->is_visible(), pending > 1);
        if (pending > 1) first_place = left.slot->get_position();
        EXPECT_EQ(left.slot->get_position(), first_place) << "the last batch's hop is undone";

        ASSERT_TRUE(await(GrillCook::SIDE_TWO));
        EXPECT_TRUE(left.done->is_visible_in_tree() && !left.raw->is_visible());
        ASSERT_TRUE(await(GrillCook::DELIVERING));
        EXPECT_NEAR(left.slot->get_position().z, first_place.z - 0.35f, 0.01f) << "one hop";
        EXPECT_EQ(right.plated->is_visible_in_tree(), pending > 1);
        EXPECT_FALSE(cook->smoke->is_emitting());
        ASSERT_TRUE(await(GrillCook::RESTING));
        EXPECT_EQ(world->stat_total("made:grilled_fish") - made, pending);
        EXPECT_EQ(grill->meat_pending, 0);
    }
}

TEST_F(Grills, are_worked_out_of_view_too) {
    open();
    put_player(Vector3(0, 0, 2));
    grill->meat_pending = 3;
    EXPECT_TRUE(play_until([&] { return grill->meat_pending == 0; }, 15));
    EXPECT_EQ(grill->output->count(), 3);
}
