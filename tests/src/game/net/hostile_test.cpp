#include "tests/src/game/garbage.h"
#include "tests/src/game/room_fixture.h"

#include "src/game/coop.h"
#include "src/game/sky.h"

namespace {

class Hostile : public RoomTest {
protected:
    static constexpr int CALLS = 20'000, CALLS_A_FRAME = 50;
    Garbage garbage;
    std::string farm_before;

    void SetUp() override {
        RoomTest::SetUp();
        build(farm_with({}, 500));
        play(3);                       // the first star
        net->coop->set_process(false); // company has its rewards
        garbage.week = FarmCoop::week_id();
        garbage.tokens = {save->token(), token_of("ANN"), token_of("BOB"), token_of("NEW")};
        farm_before = farm();
    }
    std::string farm() {
        world->save_now();
        Array kept =
            Array::make(World::visit_peer, world->following, goods_on_farm("egg"), save->net_await, save->net_ship);
        for (const char *key : {"money", "levels", "extras", "tools", "trade_in", "escrow", "outfits", "pets"})
            kept.push_back(save->own_farm().get(key, Variant()));
        return json(kept);
    }
    // `each_frame` may put right what has been lost.
    void listen_to(const std::vector<int> &links, const std::function<void()> &each_frame) {
        for (int i = 0; i < Garbage::wanted(CALLS); i++) {
            receive_bytes(links[i % links.size()], garbage.next());
            if (i % CALLS_A_FRAME) continue;
            world->sky->t = FarmSky::MORNING_S; // the first night earns a star
            step();
            forget_sent();
            notes.clear();
            each_frame();
        }
#ifdef GDEXTENSION
        take_errors(); // Godot reports every broken packet
#endif
    }
};

TEST_F(Hostile, a_member_and_a_stranger_change_nothing_for_the_host_or_the_others) {
    host_room("map");
    const int bob = admit("BOB"), eve = admit("EVE"), stranger = link();
    garbage.peers = {HOST, bob, eve, stranger};
    const std::string bob_before = json(net->member(bob));
    listen_to({eve, eve, eve, stranger}, [&] {
        if (!is_linked(stranger)) link(stranger);
    });
    EXPECT_EQ(net->room(), Array::make(bob, eve));
    EXPECT_EQ(json(net->member(bob)), bob_before);
    EXPECT_EQ(net->slot_of(eve), 2);
    EXPECT_TRUE(net->live(bob));
    EXPECT_EQ(farm(), farm_before);
}

TEST_F(Hostile, a_host_changes_nothing_on_a_members_farm) {
    const auto join = [&] {
        if (net->state == Net::JOINED && net->roster.size() > 2) return;
        join_room({"BOB"}, "map");
        garbage.peers = {HOST, net->my_id(), net->room().back()};
    };
    join();
    listen_to({HOST}, join);
    EXPECT_EQ(farm(), farm_before);
}

} // namespace
