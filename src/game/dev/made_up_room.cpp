#include "src/game/dev/made_up_room.h"

#include "src/game/clocks.h"
#include "src/game/farm_data.h"
#include "src/game/lang.h"
#include "src/game/save.h"

// clang-format off
static constexpr struct {
    const char32_t *english, *arabic;
    const char *doing;
    int64_t money;
    int built_pct, ping_ms;
} PLAYERS[] = {
    { U"OMAR",             U"عمر",              "",                  2'350,      12, 18  },
    { U"MOHAMMED ABDALLA", U"عبد الرحمن محمود", "EARNED A TEAM BOX", 12'345'678, 64, 35  },
    { U"SARA",             U"سارة",             "",                  870,        3,  180 },
    { U"LINA",             U"لينا",             "",                  0,          0,  0   },
};

static constexpr struct {
    int peer;
    const char32_t *english, *arabic; // an empty text stands for the first chat preset
    bool in_private = false;
} CHAT[] = {
    { MadeUpRoom::TRAVELLER, U"",                                                    U"" },
    { MadeUpRoom::FRIEND,    U"My bakery has run out of flour. Who has 20 to spare?", U"الدقيق خلص من المخبز. مين عنده 20 زيادة؟" },
    { Net::HOST,             U"The truck is on its way",                             U"العربية في الطريق" },
    { MadeUpRoom::FRIEND,    U"Thank you! The first cake is yours",                  U"شكرا! أول كيكة ليك", true },
};
// clang-format on

static String name_at(int place) { return Lang::arabic() ? PLAYERS[place].arabic : PLAYERS[place].english; }

// "t" is the time when a game was last heard from: infinity keeps these games in the list for good.
void MadeUpRoom::list_games() {
    for (int i = 0; i < 3; i++)
        Net::inst->found[vformat("192.168.1.%d", 20 + i)] =
            D({{"n", name_at(i)},
               {"c", 2 + i},
               {"s", vformat("t%d", i + 1)},
               {"t", INFINITY},
               {"mode", i == 0 ? Net::MODE_SEPARATE() : Net::MODE_SHARED()},
               {"theme", "desert"}});
}

void MadeUpRoom::_add_member(int peer, int place, bool own) {
    Net &net = *Net::inst;
    const auto &player = PLAYERS[place];
    Dictionary member = Net::_base_entry(own ? Save::inst->token() : vformat("made_up_%d", peer), place);
    member.merge(D({{"n", name_at(place)},
                    {"m", player.money},
                    {"p", player.built_pct},
                    {"act", player.doing},
                    {"ip", vformat("192.168.1.%d", 20 + place)},
                    {"slot", place},
                    {"bd", int(peer == FRIEND)},
                    {"v", peer == TRAVELLER},
                    {"away", peer == LOST}}),
                 true);
    net.roster[peer] = member;
    net.hold_until[peer] = INFINITY; // the member always counts as just heard from
    net.rtt[peer] = player.ping_ms;
}

void MadeUpRoom::open(Net::State state, const String &mode, int players) {
    Net &net = *Net::inst;
    net.set_process(false);
    net.state = state;
    net.mode = mode;
    net.host_ip = OPEN_MAP_AT;
    net.self_id = state == Net::HOSTING ? Net::HOST : FRIEND;
    for (int place = 0; place < players; place++) _add_member(place + 1, place, place + 1 == net.self_id);
    if (players > 1) net.feed = Array::make(name_at(1) + ": EARNED A TEAM BOX", name_at(1) + " JOINED");
    net._changed();
}

void MadeUpRoom::add_request() { Net::inst->pending[9] = D({{"n", name_at(1)}, {"tok", "made_up"}}); }

void MadeUpRoom::add_offer() {
    Net::inst->offers_out["made_up"] =
        D({{"peer", FRIEND}, {"side", "sell"}, {"kind", "orange_juice"}, {"n", 12}, {"price", 340}});
}

void MadeUpRoom::add_news() {
    Net::inst->_got_event(FRIEND, "WEEKLY TEAM GOAL DONE!", 1, "");
    for (int i = 0; i < 4; i++) Net::inst->_got_event(FRIEND, PLAYERS[1].doing, 1, "");
}

void MadeUpRoom::add_chat() {
    Net &net = *Net::inst;
    for (const auto &line : CHAT) {
        const String text = Lang::arabic() ? line.arabic : line.english;
        net._add_chat(D({{"id", itos(net.chat_log.size())},
                         {"k", net.tok_of(line.peer)},
                         {"n", net.name_of(line.peer)},
                         {"t", text},
                         {"p", text.is_empty() ? String(Net::CHAT_PRESETS().keys().front()) : String()},
                         {"at", clocks::whole_date_s()},
                         {"av", net.avatar_of(line.peer)},
                         {"to", line.in_private ? Save::inst->token() : String()}}),
                      line.peer != net.my_id());
    }
}

void MadeUpRoom::close() {
    Net &net = *Net::inst;
    net.offers_out.erase("made_up");
    net._reset();
    net.found.clear();
    net.feed.clear();
    net.error = String();
    net.set_process(true);
}
