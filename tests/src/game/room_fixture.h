#pragma once

#include "src/game/identity.h"
#include "src/game/net.h"
#include "tests/src/game/farm_fixture.h"

#include <set>

// The real session in a room whose other players are made up (bodies: tests/src/room_fixture.cpp). Their calls go
// through the engine's encoding, but nothing touches a network. They answer pings, so they stay live, and nothing else.
//
//   using Gifts = RoomTest;
//   TEST_F(Gifts, are_confirmed) {
//       build();
//       host_room();                 // or join_room({"BOB"}): then ANN hosts
//       const int bob = admit("BOB");
//       receive(bob, "gift", D({{"id", "g1"}, {"kind", "$"}, {"n", 5}}));
//       EXPECT_EQ(sent(bob, "gift_ok").size(), 1);
//   }
class RoomTest : public virtual FarmTest {
protected:
    static constexpr int HOST = Net::HOST;
    static const char *const ROOM_ID; // of a room that is joined
    static String ROOM_KEY() { return String("k").repeat(64); }

    Net *net = nullptr;
    std::set<int> silent;           // these peers answer no ping
    std::vector<String> dialled;    // the addresses that the session has tried
    std::vector<std::string> notes; // what "note" and "urgent" have said

    void SetUp() override;
    void TearDown() override;
    static String key_of(const String &name) { return "the key of " + name; }
    static String token_of(const String &name) { return identity::token_of(key_of(name)); }

    // As the host. Newcomers get the peer ids 2, 3 and so on, and call from 10.0.0.2, 10.0.0.3 and so on.
    void host_room(const String &mode = "sep");
    int link(int peer = 0, const String &machine = ""); // a new link on which nothing has been sent yet
    // Asks to be let in, and proves to have the player's key. `instead`: other fields; `machine`: the address of the
    // call, if not the player's own.
    int knock(const String &name, const Dictionary &instead = {}, const String &machine = "");
    int admit(const String &name); // asks, is let in, and sends a status
    void unlink(int peer);         // the far end has gone; HOST as a client
    bool is_linked(int peer) const;

    // As a client of ANN. The others get the peer ids 2, 3 and so on, and colours and slots in this order after
    // ANN's and the own. join_room() is join(), pick_up(), "join_ok" and everybody's status.
    void join_room(const std::vector<String> &others = {}, const String &mode = "sep");
    void pick_up(); // the address that is being dialled answers
    // Of a room in which these players (peer id, name) have their colours and slots in this order; "" is oneself.
    Dictionary roster_message(const std::vector<std::pair<int, String>> &players, const String &mode = "sep") const;
    int link_id() const; // this player's peer id on the open link
    void prove_as_host(const String &name, const String &called_at, const String &room_key = "");

    // Handled at once, even gifts, which wait for the frame's end. Another client's messages come through the host. The
    // host in a "join_ok" has already proved to belong to the room.
    void receive(int peer, const String &type, const Dictionary &fields = {});
    void receive_call(int link, const char *method, const Array &arguments);
    void receive_bytes(int link, const std::string &bytes);
    void tell_status(int peer, const Dictionary &status);

    // Since the last question for the same: the fields of each such message, also if it went through the host.
    Array sent(int peer, const String &type);
    Array sent_calls(int link, const String &method); // the arguments of each
    void forget_sent();
    bool noted(const std::string &text) const; // in one of the notes

private:
    class Wire;
    struct Call {
        int link;
        String method;
        Array arguments;
    };
    Ref<MultiplayerPeer> wire;
    Dictionary request; // the last one to join
    std::vector<Call> calls;
    std::map<int, String> machines; // by link
    std::map<String, int> homes;    // name -> last number of the machine's address
    int next_peer = 2, next_own_id = 100;

    Wire &open_wire() const;
    void on_call(const Call &call);
};
