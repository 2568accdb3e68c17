#include "src/game/net/dealing.h"

#include "src/game/clocks.h"
#include "src/game/farm_data.h"
#include "src/game/net.h"
#include "src/game/save.h"
#include "src/game/trade_home.h"
#include "src/game/world.h"
#include "src/texts.h"

#include <godot_cpp/classes/time.hpp>

static constexpr int TOKEN_IN_ID = 6, RESULTS_NOTED = 64;
static constexpr int CHORES_A_SECOND = 10;
static constexpr int64_t WAIT_NOTED_EVERY_S = 60;

namespace dealing {

Cargo Cargo::in(const Dictionary &fields) {
    return {record::text(fields, "kind"), record::count(fields, "n"), record::whole(fields, "money"),
            record::text(fields, "farm"), record::dictionary(fields, "yards")};
}

Dictionary Cargo::fields() const {
    return D({{"kind", kind}, {"n", n}, {"money", money}, {"farm", farm}, {"yards", yards}});
}

bool Cargo::is_at_home() const {
    if (TradeHome::is_resting(farm)) return false;
    return TradeHome::money() >= money && (n == 0 || TradeHome::have(kind) >= n);
}

void Cargo::leave_home() const {
    if (!kind.is_empty()) TradeHome::take(kind, n);
    if (money != 0) TradeHome::cash(-money);
}

void Cargo::come_home() const {
    if (World::tradeable(kind)) TradeHome::put(kind, n, farm, yards);
    if (money != 0) TradeHome::cash(money, farm);
}

int64_t unix_now() { return clocks::whole_date_s(); }

String home_id() { return Save::inst->farm_id(-1); }

static int64_t age_s(const Dictionary &of) { return unix_now() - record::whole(of, "at", unix_now()); }

int64_t waited_s(Dictionary open) {
    if (age_s(open) <= 0) open["at"] = unix_now();
    return age_s(open);
}

bool may_ask_again(Dictionary open) {
    if (waited_s(open) >= WAIT_NOTED_EVERY_S) {
        open["at"] = unix_now();
        TradeHome::save();
    }
    return may_repeat_answer();
}

String with_truck(const String &news, float truck_s) { return truck_s > 0 ? news + "\nA TRUCK IS ON THE WAY" : news; }

Dictionary open_with(const Dictionary &table, const String &id, const String &token) {
    const Dictionary open = record::dictionary(table, id);
    return !token.is_empty() && record::text(open, "tok") == token ? open : Dictionary();
}

String with_farm(const String &news, const String &farm) {
    if (!TradeHome::is_resting(farm)) return news;
    const Dictionary slot = Save::inst->farms[Save::inst->farm_index(farm)];
    return news + "\n" + vformat("IT WAITS ON %s", record::text(slot, "name"));
}

bool may_repeat_answer() { return TradeHome::is_saved() || TradeHome::save(); }

void keep_in_doubt(const Dictionary &open, const Cargo &stake, const char *question) {
    Dictionary doubt = stake.fields(), deal = open.duplicate();
    deal["at"] = unix_now();
    doubt.merge(D({{"tok", record::text(open, "tok")}, {"question", question}, {"deal", deal}}));
    Save::inst->net_doubt[record::text(open, "id")] = doubt;
}

void end_doubt(const String &id, const String &token) {
    if (!open_with(Save::inst->net_doubt, id, token).is_empty()) Save::inst->net_doubt.erase(id);
}

void reopen(Dictionary table, const String &id, const String &token, const char *question) {
    const Dictionary doubt = open_with(Save::inst->net_doubt, id, token);
    if (record::text(doubt, "question") != question || !Cargo::in(doubt).is_at_home()) return;
    const TradeHome::Deal deal;
    Cargo::in(doubt).leave_home();
    table[id] = record::dictionary(doubt, "deal");
    Save::inst->net_doubt.erase(id);
}

} // namespace dealing

// Asks the partners about deals in doubt. The question about a gift has no amount, so the recipient can't book the gift
// now: they confirm one that they have booked before, and refuse any other.
void Net::_ask_about_doubts() {
    for (const String id : Save::inst->net_doubt.keys()) {
        const Dictionary doubt = record::dictionary(Save::inst->net_doubt, id);
        if (Save::inst->net_doubt.size() > dealing::KEPT_AT_ANY_AGE &&
            dealing::age_s(record::dictionary(doubt, "deal")) > dealing::DOUBT_LASTS_S)
            Save::inst->net_doubt.erase(id);
        else if (const int peer = _present(doubt); peer && dealing::Cargo::in(doubt).is_at_home())
            _send(peer, record::text(doubt, "question"), D({{"id", id}}));
    }
}

// The id contains the date. With the uptime, which starts again with each run, an id could repeat an older one whose
// answer is still kept.
String Net::_new_id() {
    const auto unix_ms = int64_t(Time::get_singleton()->get_unix_time_from_system() * 1000);
    return vformat("%s_%d_%d", Save::inst->token().left(TOKEN_IN_ID), unix_ms, ++trade_seq);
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
