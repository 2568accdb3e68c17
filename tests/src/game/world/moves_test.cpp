#include "tests/src/game/farm_fixture.h"

#include "src/game/callable_helpers.h"
#include "src/game/machine.h"
#include "src/game/player.h"
#include "src/game/producer.h"
#include "src/game/unlock_tile.h"
#include "src/game/zone.h"
#include "src/texts.h"

#include <godot_cpp/classes/camera3d.hpp>

class Moves : public FarmTest {
protected:
    // The old world lives on under the loading screen, and saves there as whenever a farm is left.
    void move(const String &id, const String &area, int slot) {
        const uint64_t old = world->get_instance_id();
        world->move_building(id, area, slot);
        world->save_now();
        ASSERT_TRUE(play_until([&] { return world && world->get_instance_id() != old && !world->loading; }));
    }
    PileCore *output(const String &id) const {
        if (const Producer *yard = world->station<Producer>(id)) return yard->take_zone->pile;
        if (const Machine *machine = world->station<Machine>(id)) return machine->output;
        return zone(id, "take")->pile;
    }
    Vector3 place_of(const String &id) const { return world->station<Node3D>(id)->get_position(); }
};

TEST_F(Moves, a_building_takes_its_goods_along_and_back_home) {
    build(farm_with({{"coop_b", 1}, {"flour_mill", 1}}));
    const Vector3 home = place_of("flour_mill");
    stock(output("coop_a"), "egg", 7);
    stock(output("flour_mill"), "flour", 5);
    stock(world->station<Machine>("flour_mill")->input, "wheat", 9);
    const auto milled = [&] {
        return output("flour_mill")->count() + world->station<Machine>("flour_mill")->input->count();
    };

    move("flour_mill", "dairy", 1);
    EXPECT_EQ(place_of("flour_mill"), Vector3(-18, 0, -26));
    EXPECT_EQ(world->pad_of("flour_mill")->get_position(), Vector3(-18, 0, -20.2f));
    EXPECT_EQ(milled(), 14);
    EXPECT_GE(output("coop_a")->count(), 7);
    EXPECT_FALSE(world->move_lots("coop_a").has("dairy")) << "the hay field blocks its other slot";

    reload_unsaved();
    EXPECT_EQ(milled(), 14);
    move("flour_mill", "mill", -1);
    EXPECT_EQ(place_of("flour_mill"), home);
    EXPECT_EQ(milled(), 14);
    EXPECT_TRUE(world->moves.is_empty());
}

TEST_F(Moves, no_kind_of_building_loses_goods_or_shifts_those_of_another) {
    Dictionary farm = farm_with();
    Dictionary levels = farm["levels"];
    for (const Dictionary node : FarmData::nodes())
        if (World::MOVABLE_KINDS().has(node["kind"]) || node["kind"] == "land") levels[node["id"]] = 1;
    build(farm);
    ASSERT_TRUE(world->build_extra("wheat"));
    for (const Ref<Zone> zone : world->zones)
        if (zone->pile && zone->holder != Zone::TRUCK && !zone->pile->is_full()) stock(zone->pile, "egg", 1);
    const int eggs = goods_on_farm("egg");

    Dictionary moves; // to save thirty builds, all buildings move at once, and several onto the same lot
    for (const String id : world->stations.keys()) {
        if (world->move_home(id).is_empty()) continue;
        world->move_building(id, moves.size() % 2 ? "oil" : "ext3", 1);
        world->loading = false;
        moves.merge(std::exchange(world->moves, Dictionary())); // the lot is free for the next one
    }
    ASSERT_GT(moves.size(), 25);
    save->data["moves"] = moves;
    build(save->data.duplicate(true));
    EXPECT_EQ(goods_on_farm("egg"), eggs);
}

TEST_F(Moves, free_slots_are_the_nearest_that_nothing_covers) {
    build(farm_with({{"land_oil", 1}, {"land_mill", 1}}));
    std::vector<std::string> taken;
    for (Array slot; !(slot = world->free_slot("oil")).is_empty(); world->moves[itos(int64_t(taken.size()))] = slot) {
        taken.push_back(text_of(vformat("%s:%d", slot[0], slot[1])));
        EXPECT_FALSE(FarmData::slot_blocked(slot[0], slot[1]));
    }
    world->moves.clear();
    ASSERT_GE(taken.size(), 3u);
    EXPECT_EQ(std::vector(taken.begin(), taken.begin() + 3), (std::vector<std::string>{"oil:0", "oil:1", "dairy:1"}));
}

TEST_F(Moves, a_lot_is_asked_for_again_when_it_is_taken) {
    build(farm_with({{"land_oil", 1}, {"coop_b", 1}}));
    const int chosen = world->move_lots("coop_b")["oil"];
    ASSERT_TRUE(world->_add_extra_nodes(D({{"type", "homes"}, {"n", 1}, {"region", "oil"}, {"slot", chosen}})).size());
    move("coop_b", "oil", chosen);
    EXPECT_EQ(json(world->moves["coop_b"]), json(Array::make("oil", 1 - chosen)));

    world->move_building("coop_a", "oil", chosen); // which is full
    EXPECT_FALSE(world->loading || world->moves.has("coop_a"));
    EXPECT_TRUE(play_until([&] { return shows("IT CAN'T MOVE THERE NOW"); }));
}

TEST_F(Moves, an_old_farm_with_four_slots_an_area_finds_room_for_everything) {
    Dictionary farm = farm_with({{"land_oil", 1}});
    const auto coop = [](int n, int slot) {
        return D({{"type", "coop"}, {"n", n}, {"region", "oil"}, {"slot", slot}});
    };
    farm["lots"] = 1;
    farm["extras"] = Array::make(coop(1, 3), coop(2, 2));
    farm["moves"] = D({{"coop_a", Array::make("oil", 0)}});
    build(farm);
    EXPECT_EQ(place_of("x_coop_1"), Vector3(-42, 0, -26));
    EXPECT_EQ(place_of("x_coop_2"), Vector3(-54, 0, -26));
    EXPECT_EQ(place_of("coop_a"), Vector3(-18, 0, -26));

    farm["bank"] =
        D({{"loan", D({{"region", "dairy"}, {"installment", 9}, {"missed_n", 1}, {"frozen", true}, {"real", true}})}});
    build(farm);
    EXPECT_TRUE(world->is_frozen("dairy"));
    EXPECT_NE(FarmData::node("coop_a")["region"], Variant("dairy"));
}

TEST_F(Moves, a_tap_picks_a_building_for_a_while) {
    build(farm_with({{"coop_a", 1}}));
    put_player(Vector3(-7, 0, 0));
    const auto tap = [&](const Vector3 &at) {
        world->_on_tap(world->camera->unproject_position(at));
        return text_of(world->move_pick);
    };
    EXPECT_EQ(tap(place_of("coop_a") + Vector3(3.7f, 0, 0)), "");
    EXPECT_EQ(tap(place_of("stall_egg")), "");
    EXPECT_EQ(tap(place_of("coop_a") + Vector3(3.5f, 0, 0)), "coop_a");
    play(5.8);
    EXPECT_TRUE(shows("MOVE COOP"));
    play(.4);
    EXPECT_FALSE(shows("MOVE COOP"));
}
