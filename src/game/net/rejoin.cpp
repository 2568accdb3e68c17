#include "src/game/net.h"

#include "src/game/callable_helpers.h"
#include "src/game/clocks.h"
#include "src/game/farm_data.h"
#include "src/game/hotspot.h"
#include "src/game/hud.h"
#include "src/game/identity.h"
#include "src/game/record.h"
#include "src/game/save.h"
#include "src/game/world.h"

// How old the record of the last room (Save::net_last) may be. Up to the first limit, the game rejoins without asking;
// up to the second, it keeps listening for a lost room; up to the third, it offers to rejoin.
static constexpr int64_t UNASKED_WITHIN_S = 300, LISTENS_FOR_S = 3600, FORGOTTEN_AFTER_S = 7200;
static constexpr float FIRST_TRY_S = 0.2f, GIVE_UP_AFTER_S = 60, ALL_ARRIVE_WITHIN_S = 12;

// ---- The record

// Usually the farm's next regular save writes this record to the file. A new room, a new host or a change of who is let
// in is saved at once.
void Net::_remember() {
    if (!online()) return;
    Save *save = Save::inst;
    const String ip = is_host() ? local_ip() : host_ip;
    const Dictionary last = record::text(save->net_last, "sess") == sess ? save->net_last : Dictionary();
    const bool is_new = record::text(last, "ip") != ip || record::dictionary(last, "in") != let_in;
    Dictionary friends; // address -> true; once this player is alone, those who were here last stay in the record
    for (const int peer : room()) friends[record::text(member(peer), "ip")] = true;
    if (!is_host()) friends[host_ip] = true; // others may reach the host at another address
    save->net_last = D({{"ip", ip},
                        {"n", is_host() ? save->name : host_name},
                        {"sess", sess},
                        {"keys", keys},
                        {"in", let_in.duplicate()},
                        {"from", given_by},
                        {"friends", is_alone() ? record::dictionary(last, "friends") : friends},
                        {"at", clocks::whole_date_s()},
                        {"host", is_host()},
                        {"sip", sip},
                        {"mode", mode},
                        {"theme", theme},
                        {"farm", save->farm_id(-1)},
                        {"phone", Hotspot::inst && Hotspot::inst->busy()}});
    if (is_new) save->save_data();
}

void Net::_forget_last() {
    Save::inst->net_last = Dictionary();
    Save::inst->save_data();
}

// ---- The next start

// Index of the farm that the player had in the room; negative: it has been deleted.
static int farm_of(const Dictionary &room) {
    const String id = record::text(room, "farm");
    return id.is_empty() ? Save::inst->active : Save::inst->farm_index(id);
}

// Called whenever a farm is ready, so a player who went to the menu is asked again whether to rejoin.
void Net::_launch_rejoin() {
    const Dictionary last = Save::inst->net_last;
    if (last.is_empty() || state != OFF || _seeks_own_room() || !net_arg.is_empty()) return;
    const int64_t age = clocks::whole_date_s() - record::whole(last, "at");
    // If this phone provided the room's network, that network ended with the last run.
    if (age < 0 || age > FORGOTTEN_AFTER_S || record::flag(last, "phone") || farm_of(last) < 0) return _forget_last();

    if (age >= UNASKED_WITHIN_S || farm_of(last) != Save::inst->active) return _offer_rejoin();
    rejoin_last();
    if (is_host()) _note("HOSTING YOUR GAME AGAIN");
}

// If the player had another farm in the room, the question names it, because rejoining switches to that farm.
void Net::_offer_rejoin() {
    const Dictionary last = Save::inst->net_last;
    const int farm = farm_of(last);
    if (farm < 0 || !world || !world->hud) return;
    // End the search, or the question would come again and again; FRIENDS still lists the room.
    if (_seeks_own_room()) leave();
    const bool as_host = record::flag(last, "host");
    const String question =
        as_host ? String("HOST YOUR GAME AGAIN") : vformat("REJOIN %s'S GAME", record::text(last, "n", "?"));
    const String with =
        farm == Save::inst->active ? String() : " WITH " + record::text(Save::inst->farms[farm], "name");
    const auto yes = [this, farm] {
        if (state == OFF) play_farm(farm, callable_mp(this, &Net::rejoin_last));
    };
    const auto no = [this] {
        if (state == OFF) _forget_last();
    };
    world->hud->ask("rejoin", question + with + "?", as_host ? "HOST AGAIN" : "REJOIN", fn(this, yes), fn(this, no));
}

void Net::rejoin_last() {
    const Dictionary last = Save::inst->net_last;
    if (last.is_empty() || state != OFF) return;
    const String room_mode = record::text(last, "mode"), room_theme = record::text(last, "theme");
    if (record::flag(last, "host")) return void(host(record::text(last, "sess"), room_mode, room_theme));
    _set_room(room_mode, room_theme);
    sip = record::text(last, "sip");
    _listen_for_last();
    _rejoin(record::text(last, "ip"), record::text(last, "n"));
}

void Net::_rejoin(const String &address, const String &name) {
    host_ip = address;
    host_name = name;
    _start_reconnecting(FIRST_TRY_S, GIVE_UP_AFTER_S);
    _note(vformat("REJOINING %s'S GAME...", host_name));
    _changed();
}

// ---- Where the room goes on

void Net::_seek_own_room() {
    sought_since = now();
    question = identity::secret();
    found.clear(); // old announcements may be out of date
    search(true);
}

// Searches for the room that this player has lost, to return when it turns up again.
void Net::_listen_for_last() {
    sess = record::text(Save::inst->net_last, "sess");
    _read_lists(Save::inst->net_last);
    given_by = record::text(Save::inst->net_last, "from");
    if (!sess.is_empty()) _seek_own_room();
}

Array Net::_own_rooms() const {
    Array addresses;
    for (const String address : found.keys())
        if (const Dictionary room = found[address]; room.has("ahead") && room["s"] == Variant(sess))
            addresses.push_back(address);
    return addresses;
}

void Net::_look_for_own_room() {
    const Dictionary last = Save::inst->net_last;
    const bool is_lost = state == OFF && !sess.is_empty();
    if (is_lost && clocks::whole_date_s() - record::whole(last, "at") > LISTENS_FOR_S) return leave();
    for (const String address : _own_rooms()) {
        const String host = record::text(found[address], "n");
        if (is_host() && _gives_way_to(address)) {
            UtilityFunctions::print("NET the room goes on at ", address);
            return _lead_to(address, host, 0);
        }
        const bool is_full = record::count(found[address], "c") >= most_players(record::text(found[address], "mode"));
        if (!is_lost || !world || is_full) continue;
        return farm_of(last) == Save::inst->active ? _rejoin(record::text(last, "ip"), host) : _offer_rejoin();
    }
}

// The host with fewer players gives way, but not at once, since players need time to arrive. With equal numbers, the
// host with the lower token does. Addresses decide only between copies of one save, which share a token: a laptop on
// cable and Wi-Fi has two addresses.
bool Net::_gives_way_to(const String &address) const {
    const Dictionary other = found[address];
    const int here = _live_count(), there = other["c"], ahead = other["ahead"];
    if (here + there > most_players(mode)) return false;
    if (ahead != 0) return ahead > 0;
    return now() - sought_since > ALL_ARRIVE_WITHIN_S &&
           std::tuple(here, Save::inst->token(), local_ip(address)) < std::tuple(there, String(other["tok"]), address);
}
