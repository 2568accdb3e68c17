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

static constexpr int64_t UNASKED_WITHIN_S = 300, FORGOTTEN_AFTER_S = 7200; // since the record was written
static constexpr float FIRST_TRY_S = 0.2f, GIVE_UP_AFTER_S = 60;

// ---- The record

// The farm's regular saving keeps it fresh in the file. Only a new room or guest can't wait for that.
void Net::_remember() {
    if (!online()) return;
    Save *save = Save::inst;
    Array others; // for his return as host or guest
    for (const Variant &token : insiders.keys())
        if (insiders[token]) others.push_back(token);
    const bool is_new = record::text(save->net_last, "sess") != sess ||
                        record::flag(save->net_last, "host") != is_host() ||
                        (is_host() && record::array(save->net_last, "toks") != others);
    save->net_last = D({{"ip", is_host() ? local_ip() : host_ip},
                        {"n", is_host() ? save->name : host_name},
                        {"sess", sess},
                        {"toks", others},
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

// The farm that he played in the room; negative: it has been deleted.
static int farm_of(const Dictionary &room) {
    const String id = record::text(room, "farm");
    return id.is_empty() ? Save::inst->active : Save::inst->farm_index(id);
}

void Net::_launch_rejoin() {
    const Dictionary last = Save::inst->net_last;
    if (last.is_empty() || state != OFF || !net_arg.is_empty()) return;
    const int64_t age = clocks::whole_date_s() - record::whole(last, "at");
    // A phone's network has ended with its game.
    if (age < 0 || age > FORGOTTEN_AFTER_S || record::flag(last, "phone") || farm_of(last) < 0) return _forget_last();

    if (age >= UNASKED_WITHIN_S || farm_of(last) != Save::inst->active) return _offer_rejoin();
    if (!record::flag(last, "host")) return rejoin_last();
    _host_again();
    if (is_host()) _note("HOSTING YOUR GAME AGAIN");
}

// He has chosen the farm that he plays now, so he is told when the room needs another one.
void Net::_offer_rejoin() {
    const Dictionary last = Save::inst->net_last;
    const int farm = farm_of(last);
    if (!world || !world->hud || farm < 0) return;
    rejoin_asked = true;
    const auto on_answer = [this](const std::function<void()> &act) {
        return fn(this, [this, act] {
            rejoin_asked = false;
            if (state == OFF) act();
        });
    };
    const auto on_its_farm = [&](void (Net::*act)()) {
        return on_answer([this, farm, act] { play_farm(farm, callable_mp(this, act)); });
    };
    const Callable no = on_answer([this] { _forget_last(); });
    const String with =
        farm == Save::inst->active ? String() : " WITH " + record::text(Save::inst->farms[farm], "name");
    if (record::flag(last, "host"))
        world->hud->ask("rejoin", "HOST YOUR GAME AGAIN" + with + "?", "HOST AGAIN", on_its_farm(&Net::_host_again),
                        no);
    else
        world->hud->ask("rejoin", vformat("REJOIN %s'S GAME%s?", record::text(last, "n", "?"), with), "REJOIN",
                        on_its_farm(&Net::rejoin_last), no);
}

void Net::rejoin_last() {
    const Dictionary last = Save::inst->net_last;
    if (last.is_empty() || state != OFF) return;
    _set_room(record::text(last, "mode"), record::text(last, "theme"));
    sip = record::text(last, "sip");
    // He knows them again. But some may have been removed since, so they come in unasked only if the room lists them.
    for (const Variant &token : record::array(last, "toks")) insiders[token] = false;
    _rejoin(record::text(last, "sess"), record::text(last, "ip"), record::text(last, "n"));
}

void Net::_rejoin(const String &room_id, const String &address, const String &name) {
    sess = room_id;
    host_ip = address;
    host_name = name;
    _start_reconnecting(FIRST_TRY_S, GIVE_UP_AFTER_S);
    _note(vformat("REJOINING %s'S GAME...", host_name));
    _changed();
}

void Net::_host_again() {
    const Dictionary last = Save::inst->net_last;
    if (last.is_empty() || state != OFF) return;
    if (host(record::text(last, "sess"), record::text(last, "mode"), record::text(last, "theme")).is_empty())
        _listen(GIVE_UP_AFTER_S, 1); // while he was gone the room may have got another host
}

// ---- One room, two hosts

void Net::_listen(float seconds, int least_players) {
    listen_until = now() + seconds;
    listen_for = least_players;
    _seek_own_room();
}

void Net::_seek_own_room() {
    place_nonce = identity::secret();
    place_asked_at = 0;
    proven.clear();
    found.clear(); // who announced it before may have given it up since
    search(true);
}

// Anybody can announce the room's id.
Array Net::_own_rooms() const {
    Array addresses;
    for (const String address : proven.keys())
        if (record::text(record::dictionary(found, address), "s") == sess) addresses.push_back(address);
    return addresses;
}

// Who is alone joins the other one. Of two with company it is he who has less, or the lower address, and he leads his
// players there.
void Net::_look_for_own_room() {
    if (listen_until <= 0) return;
    if (now() > listen_until) {
        listen_until = 0;
        return search(false);
    }
    const Array rooms = _own_rooms();
    if (rooms.is_empty()) return;
    // Only those can be there who are missing here, whatever their host says. After a new start nobody else is known.
    Array missing;
    for (const String token : insiders.keys())
        if (const int peer = _key_of_tok(token); peer ? lost(peer) : lost_until.is_empty()) missing.push_back(token);
    for (const String address : rooms) {
        const String host = proven[address];
        if (!host.is_empty() && !missing.has(host)) continue;
        const Dictionary room = found[address];
        const int told = record::count(room, "c"), players = std::min(told, int(missing.size())), mine = _live_count();
        const bool is_larger = std::pair(players, address) > std::pair(mine, own_address());
        if (accepted.is_empty() ? players < listen_for : !is_larger) continue;
        if (told + mine > most_players(mode)) continue;
        UtilityFunctions::print("NET the room goes on at ", address);
        _to_all("migrate", D({{"ip", address}, {"n", room["n"]}}));
        _stop_hosting();
        return _rejoin(room["s"], address, room["n"]);
    }
}
