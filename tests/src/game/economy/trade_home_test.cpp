/*
 * Checks that trading with the player's own farm gives the same results whether he is on it or
 * visiting another. At home TradeHome works on the live world. Away it works on what snapshot()
 * kept, which save() writes back before the farm is loaded again. Stakes of open trades are
 * recorded apart, and go back to the owner if the game starts while they are still open. The tests
 * compare money, goods and animals across visits, restarts and half-built worlds, where each
 * change has to count exactly once.
 */
#include "tests/src/game/farm_fixture.h"

#include "src/game/pile.h"
#include "src/game/producer.h"
#include "src/game/sell_counter.h"
#include "src/game/trade_home.h"
#include "src/game/unlock_tile.h"
#include "src/game/zone.h"

#include <random>

namespace {

// With "a:" in front it is the animal that gives the goods, so "a:egg" stands for chickens.
const char *const KINDS[] = {"egg", "corn", "milk", "wool", "a:egg", "a:milk", "a:wool"};

class HomeFarm : public FarmTest {
protected:
    // 17 and 19 chickens in coops that hold 19 each; 3 eggs in the trade box, 4 in a tray and 2 carried.
    void build_stocked() {
        // A coop's first level holds no chicken, so level 18 means 17 of them.
        build(farm_with({{"coop_a", 18}, {"coop_b", 20}, {"stall_egg", 1}}, 1000));
        stock(world->trade_pile, "egg", 3);
        stock(tray(), "egg", 4);
        carry("egg", 2);
        world->pad_of("coop_a")->paid = 5;
        world->save_now();
    }
    PileCore *tray() const { return zone("coop_a", "take")->pile; }
    void go_away() {
        // The snapshot has to be taken before begin_visit() puts the friend's farm into the save.
        TradeHome::snapshot(world);
        save->begin_visit(farm_with({{"coop_a", 5}}, 777));
        World::visit_peer = 2;
    }
    void come_home() {
        // Runs the other way round: the changes are written before the visit ends, and the reload
        // then reads them. A story that stayed at home ends with it too, so that both take the
        // same last steps.
        TradeHome::save();
        save->end_visit();
        World::visit_peer = 0;
        reload_unsaved();
    }
    static Dictionary stake(const char *id, const char *side, const char *kind, int n, int price) {
        // The last key is one that the escrow has no use for.
        return D({{"id", id}, {"side", side}, {"kind", kind}, {"n", n}, {"price", price}, {"tok", "not kept"}});
    }
    // Puts all that TradeHome can tell into one text, so that a single comparison covers each
    // kind's stock and room.
    static std::string answers() {
        Dictionary all = D({{"money", TradeHome::money()}, {"open", TradeHome::in_escrow("t")}});
        for (const char *kind : KINDS) all[kind] = Array::make(TradeHome::have(kind), TradeHome::room(kind));
        return json(all);
    }
    static void random_change(std::mt19937 &random) {
        const char *kind = KINDS[random() % std::size(KINDS)];
        // 0 to 6, so taking or putting nothing is tried too. Money changes by -500 to 399.
        const int n = int(random() % 7);
        switch (random() % 8) {
        case 0: return TradeHome::cash(int64_t(random() % 900) - 500);
        case 1:
            return TradeHome::in_escrow("t") ? TradeHome::escrow_done("t")
                                             : TradeHome::escrow_add(stake("t", "sell", kind, n, 9));
        case 2:
        case 3:
        case 4: return TradeHome::take(kind, n);
        default: return TradeHome::put(kind, n);
        }
    }
    // What answers() says after each of a series of changes, and the farm that is loaded in the end.
    std::vector<std::string> story(int seed, bool away) {
        build_stocked();
        if (away) go_away();
        // The same seed gives the same numbers at home and away. Kind and amount are drawn before
        // the choice of the change, so both stories use up as many numbers per step.
        std::mt19937 random(seed);
        std::vector<std::string> told;
        for (int i = 0; i < 60; i++) {
            random_change(random);
            told.push_back(answers());
        }
        come_home();
        // The last entry also holds the levels and what is paid on the pads, as loaded from the
        // file.
        told.push_back(answers() + json(world->levels) + json(world->paid));
        return told;
    }
};

TEST_F(HomeFarm, answers_and_changes_alike_at_home_and_away) {
    for (int seed = 1; seed <= 8; seed++) {
        const std::vector<std::string> at_home = story(seed, false), away = story(seed, true);
        // Stops at the first difference, as the later steps would differ just because of it.
        for (size_t i = 0; i < at_home.size(); i++) ASSERT_EQ(at_home[i], away[i]) << "seed " << seed << ", step " << i;
    }
}

TEST_F(HomeFarm, gives_from_the_box_first_and_from_the_players_back_last) {
    build_stocked();
    // 3 in the box, 4 in the tray and 2 carried.
    EXPECT_EQ(TradeHome::have("egg"), 9);
    // 3 from the box and 1 from the tray; the next 4 are the tray's last 3 and 1 from the back.
    TradeHome::take("egg", 4);
    EXPECT_EQ(world->trade_pile->count(), 0);
    EXPECT_EQ(tray()->count(), 3);
    TradeHome::take("egg", 4);
    EXPECT_EQ(goods_on_farm("egg"), 1);
    EXPECT_EQ(tray()->count(), 0);
    EXPECT_GT(TradeHome::room("egg"), 50);
    EXPECT_EQ(TradeHome::room("wool"), 0);
}

TEST_F(HomeFarm, animals_leave_the_fullest_yard_and_come_to_the_emptiest) {
    build_stocked();
    EXPECT_EQ(TradeHome::have("a:egg"), 36);
    // Two coops with 19 places each hold 38, and 36 are taken.
    EXPECT_EQ(TradeHome::room("a:egg"), 2);
    TradeHome::take("a:egg", 1);
    EXPECT_EQ(world->station<Producer>("coop_b")->level, 19);
    TradeHome::put("a:egg", 1);
    EXPECT_EQ(world->station<Producer>("coop_a")->level, 19);
    EXPECT_EQ(world->pad_of("coop_a")->cost, world->next_cost(FarmData::node("coop_a")));
    // The 5 that were paid for the next chicken are no longer on the pad once one comes by trade.
    EXPECT_EQ(world->pad_of("coop_a")->paid, 0);
    EXPECT_GT(double(SellCounter::level_bonus()["egg"]), 1);
    TradeHome::take("a:egg", 30);
    EXPECT_EQ(double(SellCounter::level_bonus()["egg"]), 1) << "the better eggs came from them";
}

TEST_F(HomeFarm, gives_back_what_was_paid_for_the_next_animal_when_one_comes_or_goes) {
    const struct {
        const char *what;
        int chickens, bought;
    } cases[] = {{"the pad asks less", 5, -3}, {"it asks more", 5, 3}, {"it goes", 18, 1}, {"the last one", 1, -1}};
    for (const auto &[what, chickens, bought] : cases)
        for (const bool away : {false, true}) {
            SCOPED_TRACE(std::string(what) + (away ? ", away" : ", at home"));
            build(farm_with({{"coop_a", chickens + 1}, {"stall_egg", 1}}, 1000));
            UnlockTile *pad = world->pad_of("coop_a");
            // One coin short of the next chicken, the most that a pad can hold without buying it.
            const int64_t paid = pad->paid = pad->cost - 1;
            world->save_now();
            if (away) go_away();
            // One of the two amounts is negative and must do nothing, so a single pair of calls
            // serves for coming and going: -3 takes three and puts none.
            TradeHome::take("a:egg", -bought);
            TradeHome::put("a:egg", bought);
            const int64_t told = TradeHome::money();
            come_home();
            EXPECT_EQ(world->level_of("coop_a"), chickens + 1 + bought);
            pad = world->pad_of("coop_a");
            EXPECT_EQ(world->money, 1000 + paid);
            EXPECT_EQ(world->money, told);
            // A full coop has no pad: 18 chickens and one more reach level 20.
            EXPECT_EQ(pad ? pad->paid : 0, 0);
        }
}

TEST_F(HomeFarm, animals_without_a_place_wait_for_one) {
    build_stocked();
    TradeHome::put("a:egg", 5);
    reload();
    // 36 + 5 = 41, but the coops hold 38, so 3 are waiting and still count as owned.
    EXPECT_EQ(TradeHome::have("a:egg"), 41);
    Producer *coop = world->station<Producer>("coop_a");
    // One chicken is lost and one of those waiting takes its place, so the coop is full again
    // while the total falls to 40.
    coop->lose_level();
    world->level_lost(coop);
    play(1);
    EXPECT_EQ(coop->level, 20);
    EXPECT_EQ(TradeHome::have("a:egg"), 40);
}

TEST_F(HomeFarm, stakes_of_forgotten_offers_come_back_once) {
    build_stocked();
    // A buyer's stake is money and a seller's is goods, so 90 coins and 5 wool come back. The
    // third is of a kind that doesn't exist and must bring nothing.
    TradeHome::escrow_add(stake("a", "buy", "egg", 2, 90));
    TradeHome::escrow_add(stake("b", "sell", "wool", 5, 40));
    TradeHome::escrow_add(stake("c", "sell", "moon rock", 5, 40));
    // 1000 and the 90 of the first stake. It must not become 1180 at the second start, though the
    // first one was ended before it saved.
    int64_t expected_money = 1090;
    for (int start = 0; start < 3; start++) { // killed at once, then after the news
        reload_unsaved();
        EXPECT_EQ(world->money, expected_money);
        EXPECT_EQ(TradeHome::have("wool"), 5);
        if (start != 1) continue;
        EXPECT_TRUE(play_until([&] { return shows("OPEN TRADES CANCELLED, ITEMS RETURNED"); }));
        EXPECT_EQ(json(save->data["escrow"]), "[]");
        expected_money = save->data["money"]; // with the farm's first star
    }
}

TEST_F(HomeFarm, what_happens_while_it_is_being_built_counts_once) {
    // Each round lets the building go one stage further before the trades come in, until the world
    // is complete without them.
    for (int stages = 0, is_built = false; !is_built; stages++) {
        SCOPED_TRACE(stages);
        build_stocked();
        TradeHome::escrow_add(stake("a", "buy", "egg", 2, 90));
        // Has to come before the world is deleted, as the changes go to the snapshot while the new
        // one is being built.
        TradeHome::snapshot(world);
        memdelete(world);
        world = add<World>("World");
        for (int i = 0; i < stages && !is_built; i++) is_built = world->build_step();
        if (is_built) break;

        TradeHome::cash(-300);
        TradeHome::take("egg", 8);
        TradeHome::put("corn", 4);
        TradeHome::take("a:egg", 3);
        // Closes the stake as traded, so its 90 coins don't come back.
        TradeHome::escrow_done("a");
        TradeHome::save();
        while (!world->build_step()) {
        }
        // 1000 - 300 + 5. The 5 may lie on the pad or be paid back already, so the sum is
        // compared.
        EXPECT_EQ(world->money + world->pad_of("coop_a")->paid, 705);
        EXPECT_EQ(goods_on_farm("egg"), 1);
        EXPECT_EQ(world->trade_pile->count_kind("corn"), 4);
        // 36 - 3.
        EXPECT_EQ(world->have("a:egg"), 33);
        reload_unsaved();
        EXPECT_EQ(world->money + world->pad_of("coop_a")->paid, 705);
    }
}

TEST_F(HomeFarm, a_deal_reaches_the_file_whole_or_not_at_all) {
    build_stocked();
    const std::string before = read("user/save.json");
    {
        // As long as this lives nothing reaches the file, not even by save_now(). The end of the
        // block writes the money, the gift and the stake together.
        const TradeHome::Deal deal;
        TradeHome::cash(-100);
        world->save_now(); // as a level's gift box would
        save->net_gift["g"] = D({{"n", 100}});
        // At a price of 0 its return at the next start adds nothing to the 900.
        TradeHome::escrow_add(stake("a", "buy", "egg", 2, 0));
        EXPECT_EQ(read("user/save.json"), before);
    }
    reload_unsaved();
    EXPECT_EQ(world->money, 900);
    EXPECT_TRUE(save->net_gift.has("g"));
}

} // namespace
