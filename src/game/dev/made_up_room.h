#pragma once

#include "src/game/net.h"

// Made-up games and players, for looking at the multiplayer screens. Nothing touches the network: the session is paused
// from open() until close(). Names are Arabic if the game is.
class MadeUpRoom {
public:
    static constexpr const char *OPEN_MAP_AT = "192.168.1.21"; // address of the second game in the list
    static constexpr int FRIEND = 2, TRAVELLER = 3, LOST = 4;  // peers; TRAVELLER is on a visit, LOST is disconnected

    static void list_games();                                            // lists three games; the last one is full
    static void open(Net::State state, const String &mode, int players); // up to four players, including this one
    static void add_request();
    static void add_offer();
    static void add_news(); // news of what FRIEND has done
    static void add_chat(); // messages to the team, and a private one from FRIEND
    static void close();

private:
    static void _add_member(int peer, int place, bool own);
};
