#include "src/game/net.h"

#include "src/game/callable_helpers.h"
#include "src/game/farm_data.h"
#include "src/game/record.h"
#include "src/game/save.h"

static constexpr float RC_STEPS[] = {0.5f, 1, 2, 4, 5};                // seconds to the next try, by the tries made
static constexpr float FIRST_TRY_S = 0.3f, FIRST_PLANNED_TRY_S = 1.2f; // the new host needs a moment
static constexpr float NO_ADDRESS_WAIT_S = 1, GIVE_UP_AFTER_S = 120;
static constexpr float SUCCESSOR_AFTER_S = 10; // so long the old host may still turn up
static constexpr float OLD_HOST_AFTER_S = 20;  // of a planned change that does not come off
static constexpr float OTHERS_AFTER_S = 12, OTHERS_AFTER_PLANNED_S = 2;
static constexpr float STEP_DOWN_AFTER_S = 0.6f; // the news must be out first
static constexpr float KEEP_PLACE_S = 60;        // of a member whose link is lost
static constexpr int FORMER_HOST_IDS = 100000;
static const char *const NOT_CONNECTED = "THIS PLAYER IS NOT CONNECTED";

// ---- A member without his host

void Net::_start_reconnecting(float wait_s, float limit_s) {
    state = RECONNECTING;
    rc_tries = 0;
    rc_busy = false;
    rc_wait = wait_s;
    rc_limit = limit_s;
    _seek_own_room(); // it may turn up at another address
}

void Net::_lost_host(bool by_plan) {
    if (state != JOINED) return;
    _close_peer(false);
    planned = by_plan;
    _start_reconnecting(planned ? FIRST_PLANNED_TRY_S : FIRST_TRY_S, GIVE_UP_AFTER_S);
    UtilityFunctions::print("NET lost the host, reconnecting (planned=", planned, ")");
    _test_log(vformat("lost host planned=%s", planned));
    if (!planned) _note("RECONNECTING...");
    _changed();
}

void Net::_rc_tick(float dt) {
    const float elapsed = now() - sought_since;
    if (elapsed > rc_limit) {
        _end(host_name.is_empty() ? String("LOST THE GAME") : vformat("LOST THE GAME WITH %s", host_name));
        _note(error);
        _test_log("gave up reconnecting");
    } else if (self_id == HOST ? elapsed > OLD_HOST_AFTER_S // he has left his room to somebody who isn't there
                               : elapsed > SUCCESSOR_AFTER_S && !planned && _is_successor()) {
        _take_over();
    } else if (rc_busy) {
        if (now() > rc_deadline) _rc_fail();
    } else if (_is_due(rc_wait, dt, NO_ADDRESS_WAIT_S)) {
        _rc_try();
    }
}

// Any member can say that he has taken over. So the old host is called first, then his successor, then anybody else who
// belongs to the room. A room that is handed over is the next host's, and he may have passed it on.
bool Net::_is_his_turn(const String &address) const {
    const float elapsed = now() - sought_since;
    if (address == host_ip) return !planned || elapsed > OLD_HOST_AFTER_S;
    if (address == sip) return planned || elapsed > SUCCESSOR_AFTER_S;
    return elapsed > (planned ? OTHERS_AFTER_PLANNED_S : OTHERS_AFTER_S);
}

Array Net::_rc_targets() const {
    Array targets = _own_rooms();
    for (const String &address : {planned ? sip : host_ip, planned ? host_ip : sip})
        if (!address.is_empty() && !targets.has(address) && _is_his_turn(address)) targets.push_back(address);
    return targets;
}

void Net::_rc_try() {
    const Array targets = _rc_targets();
    if (targets.is_empty()) return;
    rc_addr = targets[rc_tries++ % targets.size()];
    if (!_open_client(rc_addr)) return _rc_fail();
    rc_busy = true;
    rc_deadline = now() + RC_ANSWER_WITHIN_S;
    UtilityFunctions::print("NET reconnect try ", rc_tries, " -> ", rc_addr);
}

void Net::_rc_fail() {
    rc_busy = false;
    _close_peer(false);
    rc_wait = RC_STEPS[std::min(rc_tries, int(std::size(RC_STEPS)) - 1)];
}

// ---- The successor

void Net::_pick_successor() {
    succ = 0;
    sip = "";
    for (const int peer : room()) { // the lowest colour has been here longest
        if (_is_away(peer) || record::text(member(peer), "ip").is_empty()) continue;
        succ = peer;
        sip = member(peer)["ip"];
        return;
    }
}

// The room keeps its id, mode and theme. Everybody else is away until he has found the new address.
void Net::_take_over() {
    UtilityFunctions::print("NET taking over as host");
    _test_log("became host");
    _close_peer(false);
    if (!_open_server()) return _end(error);
    rc_busy = planned = false;
    rc_addr = "";

    Dictionary new_ids = D({{self_id, HOST}});
    while (self_id != HOST && roster.has(HOST) && roster.has(new_ids.get(HOST, HOST)))
        new_ids[HOST] = -1 - UtilityFunctions::randi() % FORMER_HOST_IDS;
    _rekey(new_ids);
    _merge_mine();
    member(HOST)["mu"] = false; // nobody could let him talk again
    for (const int peer : roster.keys()) {
        member(peer)["away"] = peer != HOST;
        heard[peer] = now();
    }
    if (shared_map()) _take_first_slot();

    _note("YOU ARE THE HOST NOW");
    _roster_all();
    _remember();
    _changed();
}

void Net::_take_first_slot() {
    const int mine = slot_of(HOST), left_over = mine > 0 ? mine : _free_slot();
    for (const int peer : room())
        if (slot_of(peer) == 0) member(peer)["slot"] = left_over;
    member(HOST)["slot"] = 0;
}

// ---- Handing the room over

String Net::hand_over(int peer, bool stay) {
    if (!is_host() || planned || peer == HOST || lost(peer)) return NOT_CONNECTED;
    if (!Save::inst->net_await.is_empty()) return "FINISH YOUR TRADE FIRST";
    const String name = name_of(peer), address = record::text(member(peer), "ip");
    if (address.is_empty()) return NOT_CONNECTED;

    planned = true;
    succ = peer;
    sip = address;
    _to_all("migrate", D({{"peer", peer}, {"ip", address}, {"n", name}, {"sess", sess}}));
    _flush();
    _note(vformat("%s IS THE NEW HOST", name));
    _test_log(vformat("hand over to %s at %s stay=%s", name, address, stay));
    after(this, STEP_DOWN_AFTER_S, [this, stay] { _step_down(stay); });
    return "";
}

// He is a member like the others now, with all that he knows of them, but without a link.
void Net::_stop_hosting() {
    _close_peer(true);
    for (Dictionary *table : {&accepted, &pending}) table->clear();
    callers.clear();
    state = JOINED;
}

void Net::_step_down(bool stay) {
    if (!is_host() || !planned) return;
    if (!stay) return leave();
    _stop_hosting();
    _lost_host(true);
}

void Net::_got_migrate(const Dictionary &message) {
    const String name = record::text(message, "n", "?").left(NAME_LENGTH);
    succ = record::count(message, "peer", 0, 0, INT32_MAX);
    sip = record::text(message, "ip").left(ADDRESS_LENGTH);
    planned = true;
    _test_log(vformat("migrate to %s at %s", name, sip));
    _note(_is_successor() ? String("YOU ARE THE NEW HOST") : vformat("%s IS THE NEW HOST", name));
    // Either closes the link that is delivering this.
    fn(this, [this] {
        if (state == JOINED && planned && _is_successor())
            _take_over();
        else if (planned)
            _lost_host(true);
    }).call_deferred();
}

// ---- Members go

void Net::_got_bye(int from) {
    if (is_host()) {
        if (insiders.has(tok_of(from))) insiders[tok_of(from)] = false;
    } else if (!planned) { // a host who has handed the room over ends nothing
        const String name = name_of(HOST);
        _end("THE HOST LEFT THE GAME");
        _note(vformat("%s ENDED THE GAME", name));
    }
}

void Net::_member_dropped(int peer) {
    if (planned) return; // they are all on their way to the new host
    if (!insiders.get(tok_of(peer), false)) return _remove_member(peer);
    member(peer)["away"] = true;
    heard[peer] = now(); // his place is kept from now on
    _note(vformat("%s LOST CONNECTION", name_of(peer)));
    _roster_all();
}

void Net::_tend_members() {
    if (planned) return;
    for (const int peer : room())
        if (_is_away(peer) && _silent(peer) > KEEP_PLACE_S) _remove_member(peer);
    const std::pair before(succ, sip);
    _pick_successor();
    if (before != std::pair(succ, sip)) _roster_all();
}

void Net::_remove_member(int peer) {
    const String name = name_of(peer);
    _forget(peer);
    _note(vformat("%s LEFT", name));
    _roster_all();
    _changed();
}

void Net::_forget(int peer) {
    _drop_trades_with(peer);
    _settle_ships(tok_of(peer));
    _forget_visits_of(peer);
    _feed(vformat("%s LEFT", name_of(peer)));
    for (Dictionary *table : _peer_tables()) table->erase(peer);
}
