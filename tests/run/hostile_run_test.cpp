// A member who is no copy of the game at all.

#include "tests/run/room_run.h"
#include "tests/src/game/garbage.h"

#include <godot_cpp/classes/e_net_multiplayer_peer.hpp>
#include <godot_cpp/classes/json.hpp>

#include <sstream>
#include <thread>

namespace {

using namespace std::chrono_literals;

constexpr int PORT = 47820, CHANNELS = 4, HOST = 1;
constexpr int CALLS = 20'000, CALLS_A_BURST = 200; // a hundred bursts a second

class Intruder {
    Ref<ENetMultiplayerPeer> link = memnew(ENetMultiplayerPeer);

    void say(const std::string &bytes) {
        link->_send(HOST, 0, MultiplayerPeer::TRANSFER_MODE_RELIABLE, bytes.data(), bytes.size());
    }
    void say(const char *type, std::initializer_list<std::pair<const char *, Variant>> values) {
        Dictionary fields;
        for (const auto &[key, value] : values) fields[key] = value;
        say(Garbage::call("_m", Array::make(type, fields)));
    }
    bool hears_anything() {
        std::this_thread::sleep_for(10ms);
        link->_begin_poll();
        bool heard = false;
        for (MultiplayerPeer::_Event event; link->_take_event(event);) heard = true;
        return heard;
    }
    void wait_for_news() {
        while (!hears_anything()) {
        }
    }

public:
    // His last word is a new name.
    void run(const std::string &address, int bob) {
        link->create_client(address.c_str(), PORT, CHANNELS);
        wait_for_news();
        link->get_peer(HOST)->set_timeout(32, 60'000, 60'000);
        say("join_req", {{"n", "EVE"}, {"proto", 6}, {"tok", "eve"}});
        wait_for_news();
        Garbage garbage;
        garbage.peers = {HOST, bob, int(link->get_unique_id())};
        for (int i = 0; i < Garbage::wanted(CALLS); i++) {
            say(garbage.next());
            if (i % CALLS_A_BURST == 0) hears_anything();
        }
        say("st", {{"n", "DONE"}});
        while (true) hears_anything();
    }
};

// What stars and playing together have paid him up to his last answer.
double rewards_of(const Copy &player) {
    const std::string log = player.log();
    std::istringstream lines(log.substr(0, log.rfind("ANSWER")));
    double sum = 0;
    for (std::string line; std::getline(lines, line);)
        for (const char *reward : {"SOWBROOK achievement", "SOWBROOK coop milestone", "SOWBROOK coop daily"})
            if (line.starts_with(reward)) sum += std::atof(line.c_str() + line.find('+') + 1);
    return sum;
}

std::string belongings_of(Copy &player) {
    Array kept = Array::make(player.state()["visiting"]);
    const Dictionary farm = player.order("farm");
    kept.push_back(double(farm["money"]) - rewards_of(player));
    for (const char *key : {"levels", "extras", "tools", "trade_in", "escrow"})
        kept.push_back(farm.get(key, Variant()));
    return JSON::stringify(kept).utf8().get_data();
}

TEST_F(RoomRun, a_member_who_talks_garbage_stops_nobody_and_changes_no_farm) {
    ASSERT_TRUE(open_room({"ANN", "BOB"}, "--money=500", "map"));
    Copy &ann = copies[0], &bob = copies[1];
    const std::string before = belongings_of(ann) + belongings_of(bob);

    const int bobs_id = bob.state()["id"];
    run_on(add("EVE"), [&] { Intruder().run(ann.address, bobs_id); });
    const auto is_over = [&] {
        return !ann.runs() || !bob.runs() || bob.count("NET lost") || !bob.member("DONE").is_empty();
    };
    ASSERT_TRUE(wait_until(is_over, 60 + Garbage::wanted(CALLS) / 500));

    EXPECT_EQ(bob.count("NET lost") + ann.count("NET peer left"), 0);
    EXPECT_TRUE(come_together({&ann, &bob}));
    EXPECT_EQ(belongings_of(ann) + belongings_of(bob), before);
}

} // namespace
