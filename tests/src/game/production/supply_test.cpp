#include "src/game/conveyor.h"
#include "src/game/crop_field.h"
#include "src/game/harvester.h"
#include "src/game/pile.h"
#include "src/game/sky.h"
#include "src/game/supply.h"
#include "tests/src/game/production/station_fixture.h"

class Supply : public StationTest {
protected:
    template <typename T> T *stand(T *node) {
        world->add_child(node);
        return node;
    }
    Pile *pile_at(const Vector3 &at) {
        Pile *pile = memnew(Pile);
        pile->set_position(at);
        return stand(pile);
    }
    Ref<Zone> store_at(const Vector3 &at) {
        Ref<Zone> store(memnew(Zone));
        store->mode = "give";
        store->pos = at;
        store->pile = pile_at(at);
        return store;
    }
    SupplyVan *van_at(const Vector3 &at) {
        SupplyVan *van = memnew(SupplyVan);
        van->zone = store_at(at);
        van->pile = Object::cast_to<Pile>(van->zone->pile);
        van->kinds = Array::make("flour", "egg");
        van->set_position(at);
        stand(van)->grow();
        return van;
    }
    Harvester *harvester(const Vector3 &at, int level) {
        Harvester *made = memnew(Harvester);
        made->field = stand(memnew(CropField));
        made->field->setup("wheat", Rect2(at.x - 4, at.z - 4, 8, 6));
        made->pile = pile_at(at);
        made->kind = "wheat";
        stand(made)->set_level(level);
        return made;
    }
};

TEST_F(Supply, a_harvester_keeps_to_its_field_and_reaps_the_same_however_it_is_watched) {
    for (int level : {1, 20}) {
        int watched = 0;
        for (const Viewing &viewing : VIEWINGS) {
            SCOPED_TRACE(std::string(viewing.name) + " " + std::to_string(level));
            Harvester *tractor = harvester(viewing.at, level);
            int reaped = 0;
            for (int i = 0; i < 60; i++) {
                play(0.6, viewing.frame_s);
                reaped += empty(tractor->pile);
                ASSERT_TRUE(i < 5 || tractor->field->contains(tractor->get_position(), 0.6f));
            }
            if (!watched) watched = reaped;
            EXPECT_GT(reaped, 100);
            EXPECT_NEAR(reaped, watched, watched * 0.15);
            memdelete(tractor);
        }
    }
}

TEST_F(Supply, a_better_harvester_gets_more_from_each_plant) {
    Harvester *plain = harvester(WATCHED, 1), *better = harvester(WATCHED, 1);
    better->level = 6; // only its yield: it drives as fast as the other
    for (const Harvester *tractor : {plain, better}) tractor->pile->max_items = 999;
    play(8);
    const auto reaped = [](const Harvester *tractor) {
        return double((tractor->pile->count() + tractor->loads) * PLANTS_A_GOOD + tractor->carry);
    };
    EXPECT_NEAR(reaped(better) / reaped(plain), 1.6, 0.25);
}

TEST_F(Supply, a_harvester_cuts_nothing_for_a_full_pallet_and_loses_no_load) {
    Harvester *tractor = harvester(WATCHED, 1);
    play(20);
    tractor->loads = 7;
    play(20); // all has grown again
    EXPECT_EQ(tractor->loads, 7);
    EXPECT_EQ(tractor->field->alive_ratio(), 1);
    EXPECT_EQ(empty(tractor->pile), 45);
    tractor->field->grow_mult = 0;
    const int standing = tractor->field->alive_n;
    play(2);
    const int cut = standing - tractor->field->alive_n;
    EXPECT_EQ((tractor->pile->count() + tractor->loads - 7) * PLANTS_A_GOOD + tractor->carry, cut);
}

TEST_F(Supply, a_van_comes_at_its_interval_and_brings_only_what_has_room) {
    for (const Viewing &viewing : VIEWINGS) {
        SCOPED_TRACE(viewing.name);
        SupplyVan *van = van_at(viewing.at);
        stock(van->pile, "egg", 21);
        play(6, viewing.frame_s);
        EXPECT_EQ(van->pile->count_kind("flour"), 8);
        EXPECT_EQ(van->pile->count_kind("egg"), 24);
        play(19.5, viewing.frame_s);
        EXPECT_EQ(van->pile->count_kind("flour"), 8);
        play(3, viewing.frame_s);
        EXPECT_EQ(van->pile->count_kind("flour"), 16);

        stock(van->pile, "flour", 8);
        play(3, viewing.frame_s);
        EXPECT_FALSE(play_until([&] { return van->busy; }, 22));
        memdelete(van);
    }
}

TEST_F(Supply, a_van_comes_half_as_often_at_night) {
    world->sky->t = 380;
    const SupplyVan *van = van_at(WATCHED);
    play(46, 0.1);
    EXPECT_EQ(van->pile->count_kind("flour"), 8);
    play(5, 0.1);
    EXPECT_EQ(van->pile->count_kind("flour"), 16);
}

TEST_F(Supply, a_belt_carries_the_same_however_it_is_watched_and_nothing_when_disabled) {
    for (const Viewing &viewing : VIEWINGS) {
        SCOPED_TRACE(viewing.name);
        Conveyor *belt = memnew(Conveyor);
        belt->points = Array::make(viewing.at, viewing.at + Vector3(3, 0, 0), viewing.at + Vector3(3, 0, 1));
        belt->src = pile_at(viewing.at);
        belt->dst = store_at(belt->points.back());
        belt->dst->accepts["egg"] = 99;
        belt->kinds = Array::make("egg");
        stock(belt->src, "egg", 60);
        stand(belt);
        play(12, viewing.frame_s);
        const int carried = belt->dst->pile->count();
        EXPECT_NEAR(carried, 26, 2);
        belt->set_process_mode(Node::PROCESS_MODE_DISABLED);
        play(3, viewing.frame_s);
        EXPECT_EQ(belt->dst->pile->count(), carried);
        memdelete(belt);
    }
}
