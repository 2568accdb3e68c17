// The truck on the map is only an animation with a time of arrival. The cargo that it brings this player is in the save
// file from the start. The farm gets the cargo when the truck arrives, when the partner leaves, when the session ends
// or when a farm is next loaded, whichever comes first.

#include "src/game/net.h"

#include "src/game/farm_data.h"
#include "src/game/net/dealing.h"
#include "src/game/save.h"
#include "src/game/shared_map.h"
#include "src/game/trade_home.h"

using namespace dealing;

static constexpr float SHORTEST_TRIP_S = 1, LONGEST_TRIP_S = 40;
static constexpr int MOST_TRUCKS = 32; // on the road; beyond that, cargo arrives at once

static float arrival_of(const Dictionary &truck) { return float(truck["t0"]) + float(truck["dur"]); }

bool Net::_has_road(int peer) const {
    const int own = slot_of(my_id()), his = slot_of(peer);
    return shared_map() && own >= 0 && his >= 0 && own != his;
}

float Net::_start_truck(const String &id, int from, int to, float seconds, bool is_ours) {
    const float trip_s = CLAMP(seconds, SHORTEST_TRIP_S, LONGEST_TRIP_S);
    if (trucks.erase(id)) emit_signal("ship_ended", id);
    const Dictionary truck = D({{"id", id}, {"from", from}, {"to", to}, {"t0", now()}, {"dur", trip_s}});
    trucks[id] = truck;
    emit_signal("ship_started", truck);
    if (is_ours) _tell_ship(id);
    return trip_s;
}

float Net::_ship(const String &id, int peer, bool outgoing, const Cargo &cargo, float seconds) {
    // The sender chooses the id: if it is already in use, the new cargo must not replace the cargo stored under it.
    if (!_has_road(peer) || lost(peer) || Save::inst->net_ship.has(id) || trucks.size() >= MOST_TRUCKS) return NO_TRUCK;
    const int from = slot_of(outgoing ? my_id() : peer), to = slot_of(outgoing ? peer : my_id());
    Dictionary load = cargo.fields();
    load.merge(D({{"id", id}, {"tok", tok_of(peer)}, {"who", name_of(peer)}, {"at", unix_now()}}));
    Save::inst->net_ship[id] = load;
    const float trip_s = _start_truck(id, from, to, seconds > 0 ? seconds : SharedMap::route_time(from, to));
    UtilityFunctions::print("NET ship ", id, " ", from, "->", to, " ", String::num(trip_s, 1), "s ", cargo.kind, " x",
                            cargo.n, " $", cargo.money);
    return trip_s;
}

float Net::_ship_left(const String &id) const {
    return trucks.has(id) ? MAX(arrival_of(trucks[id]) - now(), SHORTEST_TRIP_S) : NO_TRUCK;
}

// ---- Those who only watch

void Net::_tell_ship(const String &id) {
    if (!shared_map() || !trucks.has(id)) return;
    const Dictionary truck = trucks[id];
    const int from = truck["from"], to = truck["to"];
    const Dictionary seen = D({{"id", id}, {"from", from}, {"to", to}, {"left", _ship_left(id)}});
    for (const int peer : roster.keys()) {
        const bool is_an_end = slot_of(peer) == from || slot_of(peer) == to;
        if (peer != my_id() && !is_an_end && !record::flag(roster[peer], "away")) _send(peer, "ship_seen", seen);
    }
}

void Net::_tell_ships() {
    for (const String id : trucks.keys()) _tell_ship(id);
}

void Net::_got_ship_seen(const Dictionary &message) {
    const String id = record::text(message, "id").left(LONGEST_ID);
    const int from = record::count(message, "from", -1, -1), to = record::count(message, "to", -1, -1);
    const bool is_a_road = from != to && MIN(from, to) >= 0 && MAX(from, to) < SharedMap::SLOTS;
    if (id.is_empty() || trucks.has(id) || !shared_map() || !is_a_road || trucks.size() >= MOST_TRUCKS) return;
    _start_truck(id, from, to, float(record::number(message, "left")), false);
}

// ---- Arriving

void Net::_ship_tick() {
    if (trucks.is_empty()) return;
    for (const Dictionary truck : trucks.values())
        if (now() >= arrival_of(truck)) _deliver(truck["id"]);
}

void Net::_deliver(const String &id) {
    trucks.erase(id);
    emit_signal("ship_ended", id);
    if (!Save::inst->net_ship.has(id)) return;

    const Cargo cargo = Cargo::in(record::dictionary(Save::inst->net_ship, id));
    {
        const TradeHome::Deal deal;
        Save::inst->net_ship.erase(id);
        cargo.come_home();
    }
    const String what = cargo.kind.is_empty() ? gift_what(GIFT_CASH(), cargo.money) : gift_what(cargo.kind, cargo.n);
    emit_signal("urgent", with_farm(vformat("THE TRUCK BROUGHT %s", what), cargo.farm));
    _test_log(vformat("ship delivered %s %s money=%d", id, what, TradeHome::money()));
}

void Net::_settle_ships(const String &token) {
    for (const String id : Save::inst->net_ship.keys())
        if (!open_with(Save::inst->net_ship, id, token).is_empty()) _deliver(id);
}

void Net::_deliver_stranded() {
    for (const String id : Save::inst->net_ship.keys())
        if (!trucks.has(id)) _deliver(id);
}

void Net::_deliver_all() {
    for (const String id : Save::inst->net_ship.keys()) _deliver(id);
}
