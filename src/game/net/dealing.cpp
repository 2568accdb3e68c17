#include "src/game/net/dealing.h"

#include "src/game/net.h"
#include "src/game/save.h"
#include "src/game/trade_home.h"
#include "src/game/world.h"

#include <godot_cpp/classes/time.hpp>

static constexpr int TOKEN_IN_ID = 6, RESULTS_NOTED = 64;
static constexpr int CHORES_A_SECOND = 10;

namespace dealing {

void Cargo::leave_home() const {
    if (!kind.is_empty()) TradeHome::take(kind, n);
    if (money != 0) TradeHome::cash(-money);
}

void Cargo::come_home() const {
    if (World::tradeable(kind)) TradeHome::put(kind, n);
    if (money != 0) TradeHome::cash(money);
}

int64_t unix_now() { return int64_t(Time::get_singleton()->get_unix_time_from_system()); }

int64_t age_s(const Dictionary &of) { return unix_now() - record::whole(of, "at", unix_now()); }

String with_truck(const String &news, float truck_s) { return truck_s > 0 ? news + "\nA TRUCK IS ON THE WAY" : news; }

Dictionary open_with(const Dictionary &table, const String &id, const String &token) {
    const Dictionary open = record::dictionary(table, id);
    return !token.is_empty() && record::text(open, "tok") == token ? open : Dictionary();
}

} // namespace dealing

String Net::_new_id() {
    return vformat("%s_%d_%d", Save::inst->token().left(TOKEN_IN_ID), int64_t(Time::get_singleton()->get_ticks_msec()),
                   ++trade_seq);
}

int Net::_present(const Dictionary &open) const {
    const int peer = _key_of_tok(record::text(open, "tok"));
    return peer == 0 || peer == my_id() || lost(peer) ? 0 : peer;
}

void Net::_trade_note(const String &id, const String &text) {
    if (noted.has(id)) return;
    noted[id] = now();
    if (noted.size() > RESULTS_NOTED) noted.erase(noted.keys()[0]);
    emit_signal("urgent", text);
}

bool Net::_take_chore(int peer) {
    if (now() - chores_since >= 1) {
        chores.clear();
        chores_since = now();
    }
    const int done = chores.get(peer, 0);
    chores[peer] = done + 1;
    return done < CHORES_A_SECOND;
}
