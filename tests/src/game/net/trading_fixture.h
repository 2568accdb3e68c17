#pragma once

#include "src/game/coop.h"
#include "src/game/pile.h"
#include "src/game/trade_home.h"
#include "src/game/zone.h"
#include "tests/src/game/room_fixture.h"

// A host with $1000 and 20 jars of honey, which the farm neither makes nor sells, and two members. The farm stands
// still, so whatever changes is the session's doing.
class TradingTest : public RoomTest {
protected:
    int bob = 0, cat = 0;

    void open(const String &mode = "sep") {
        build(farm_with({{"coop_a", 3}, {"stall_egg", 1}}, 1000));
        stock(world->trade_pile, "honey", 20);
        net->coop->set_process(false); // no reward for the time together
        net->coop->can_gift();         // starts the day,
        save->coop["trades"] = 99;     // whose bonuses are all paid
        world->save_now();
        world->set_process_mode(Node::PROCESS_MODE_DISABLED);
        host_room(mode);
        bob = admit("BOB");
        cat = admit("CAT");
    }
    // The program is killed and started again: only the file is left.
    void restart() {
        const std::string file = read("user/save.json");
        net->leave();
        write("user/save.json", file);
        reload_unsaved()->set_process_mode(Node::PROCESS_MODE_DISABLED);
        forget_sent();
        host_room();
        bob = admit("BOB");
        cat = admit("CAT");
    }
    static Dictionary with_id(const String &id) { return D({{"id", id}}); }
    Dictionary only_sent(int peer, const String &type) {
        const Array all = sent(peer, type);
        EXPECT_EQ(all.size(), 1) << text_of(type);
        return all.is_empty() ? Dictionary() : Dictionary(all[0]);
    }
    // Money, honey and eggs.
    static std::string owned() {
        return text_of(vformat("$%d %dh %de", TradeHome::money(), TradeHome::have("honey"), TradeHome::have("egg")));
    }
};
