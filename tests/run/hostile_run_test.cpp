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
constexpr int CALLS = 20'000, CALLS_A_BURST = 200;
constexpr int CALLS_AHEAD = 2000;           // of what the host has read: enough that he never has a break
constexpr int64_t COUNTED = 77'000'000'000; // a ping of this and the number of calls so far

class Intruder {
    Ref<ENetMultiplayerPeer> link = memnew(ENetMultiplayerPeer);
    int64_t read_by_host = 0; // calls

    void say(const std::string &bytes) {
        link->_send(HOST, 0, MultiplayerPeer::TRANSFER_MODE_RELIABLE, bytes.data(), bytes.size());
    }
    void say(const char *type, std::initializer_list<std::pair<const char *, Variant>> values) {
        Dictionary fields;
        for (const auto &[key, value] : values) fields[key] = value;
        say(Garbage::call("_m", Array::make(type, fields)));
    }
    void take_count(const MultiplayerPeer::_Event &event) {
        engine::RemoteCall call;
        std::vector<Variant> values;
        if (!call.read(event.data, event.size) || call.method != "_po" || !call.read_arguments(values)) return;
        const int64_t echo = values.front();
        if (echo > COUNTED && echo <= COUNTED + Garbage::wanted(CALLS)) read_by_host = echo - COUNTED;
    }
    bool hears_anything() {
        std::this_thread::sleep_for(5ms);
        link->_begin_poll();
        bool heard = false;
        for (MultiplayerPeer::_Event event; link->_take_event(event); heard = true) take_count(event);
        return heard;
    }
    // The ping follows the calls on their channel. Its answer may get lost, so he asks again and again.
    void wait_for_host(int said, int ahead) {
        for (int round = 0; round == 0 || said - read_by_host > ahead; round++) {
            if (round % 100 == 0) say(Garbage::call("_pi", Array::make(COUNTED + said)));
            hears_anything();
        }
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
        for (int said = 1; said <= Garbage::wanted(CALLS); said++) {
            say(garbage.next());
            if (said % CALLS_A_BURST == 0) wait_for_host(said, CALLS_AHEAD);
        }
        wait_for_host(Garbage::wanted(CALLS), 0);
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
    for (Copy &player : copies) player.longest_frame();
    run_on(add("EVE"), [&] { Intruder().run(ann.address, bobs_id); });
    const auto is_over = [&] {
        return !ann.runs() || !bob.runs() || bob.count("NET lost") || !bob.member("DONE").is_empty();
    };
    ASSERT_TRUE(wait_until(is_over, 120 + Garbage::wanted(CALLS) / 500));
    std::cout << "longest frames: host " << ann.longest_frame() << " s, member " << bob.longest_frame() << " s\n";

    EXPECT_EQ(bob.count("NET lost") + ann.count("NET peer left"), 0);
    EXPECT_TRUE(come_together({&ann, &bob}));
    EXPECT_EQ(belongings_of(ann) + belongings_of(bob), before);
}

} // namespace
