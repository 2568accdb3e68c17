#include "src/game/net.h"

#include "src/game/callable_helpers.h"
#include "src/game/farm_data.h"
#include "src/game/identity.h"
#include "src/game/record.h"
#include "src/game/save.h"

#include <godot_cpp/classes/ip.hpp>

static constexpr int HOST_PORT = 47821;
static constexpr int FIRST_SEARCH_PORT = 47822, LAST_SEARCH_PORT = 47832; // several copies may search on one machine
static constexpr int LAST_ANNOUNCED_PORT = 47824;
static constexpr float ASK_EVERY_S = 1, ANNOUNCE_EVERY_S = 2, FORGET_AFTER_S = 6, ASK_FOR_PLACE_EVERY_S = 0.5f;
static constexpr float ALONE_AFTER_S = 15;    // that long a host's friends have had time to vouch for him
static constexpr int DATAGRAMS_A_FRAME = 256; // a flood must not hold up the game
static constexpr int LONGEST_DATAGRAM = 1500; // one of 60,000 separators would be as many texts
static constexpr int MOST_ROOMS = 32;         // in the list, whoever makes up more of them
static constexpr int WORD_LENGTH = 16;
static const char *const QUESTION = "SB_FIND", *const ANSWER = "SB_HOST", *const LOOPBACK = "127.0.0.1";
static const char *const PLACE_QUESTION = "SB_MINE", *const PLACE_ANSWER = "SB_OATH";
static constexpr int LONGEST_QUESTION = 200, PROOFS_A_FRAME = 8; // each costs up to 0.2 ms

// ---- Addresses

Array Net::local_ips() {
    const PackedStringArray all = IP::get_singleton()->get_local_addresses();
    Array kept;
    for (const String &address : all)
        for (const char *range : {"192.168.", "10.", "172."})
            if (address.begins_with(range) && address.count(".") == 3 && !kept.has(address)) kept.push_back(address);
    return kept;
}

static uint32_t number_of(const String &address) {
    uint32_t number = 0;
    for (const String &part : address.split(".")) number = number << 8 | (uint32_t(part.to_int()) & 0xff);
    return number;
}

// A machine may have an address for its virtual ones, too. In one network the leading bits are the same.
String Net::local_ip(const String &towards) {
    const Array addresses = local_ips();
    String best = addresses.is_empty() ? String(LOOPBACK) : String(addresses.front());
    const auto distance = [&](const String &address) { return number_of(address) ^ number_of(towards); };
    for (const String address : addresses)
        if (!towards.is_empty() && distance(address) < distance(best)) best = address;
    return best;
}

String Net::own_address() const {
    if (!is_host()) return local_ip(host_ip);
    return local_ip(accepted.is_empty() ? String() : transport.address_of(accepted.keys().front()));
}

bool Net::is_own_address(const String &address) {
    return address == LOOPBACK || IP::get_singleton()->get_local_addresses().has(address);
}

// The general broadcast leaves by one interface only, so each network gets its own too.
static Array broadcast_targets() {
    Array targets = Array::make("255.255.255.255", LOOPBACK);
    for (const String address : Net::local_ips()) targets.push_back(address.left(address.rfind(".")) + ".255");
    return targets;
}

static void send(const Ref<PacketPeerUDP> &socket, const String &text, const String &address, int64_t port) {
    if (socket->set_dest_address(address, port) == OK) socket->put_packet(text.to_utf8_buffer());
}

static void broadcast(const Ref<PacketPeerUDP> &socket, const String &text, int first_port, int last_port) {
    for (const String target : broadcast_targets())
        for (int port = first_port; port <= last_port; port++) send(socket, text, target, port);
}

void Net::_poll_discovery(float dt) {
    if (disc_sock.is_valid() && is_host()) _announce(dt);
    if (find_sock.is_valid()) _look_for_rooms(dt);
}

// ---- The host

// With its port taken the room can only be joined by address.
void Net::_start_announcing() {
    disc_sock = transport.socket(HOST_PORT, HOST_PORT);
    if (disc_sock.is_valid() && !disc_sock->is_bound()) disc_sock.unref();
    bcast_t = 0;
}

String Net::_hello() const {
    return vformat("%s|%d|%s|%d|%s|%s|%s", ANSWER, PROTOCOL, Save::inst->name.replace("|", " "), _live_count(), sess,
                   mode, theme);
}

void Net::_announce(float dt) {
    int place_questions = 0;
    for (int i = 0; i < DATAGRAMS_A_FRAME && disc_sock->get_available_packet_count() > 0; i++) {
        const PackedByteArray packet = disc_sock->get_packet();
        if (packet == String(QUESTION).to_utf8_buffer())
            send(disc_sock, _hello(), disc_sock->get_packet_ip(), disc_sock->get_packet_port());
        else if (packet.size() <= LONGEST_QUESTION && place_questions++ < PROOFS_A_FRAME)
            _got_place_question(packet.get_string_from_utf8());
    }
    if (_is_due(bcast_t, dt, ANNOUNCE_EVERY_S)) broadcast(disc_sock, _hello(), FIRST_SEARCH_PORT, LAST_ANNOUNCED_PORT);
}

// ---- The searcher

// A sheet that closes doesn't end the session's own search.
void Net::search(bool on) {
    searching = on || _seeks_own_room();
    if (!searching) find_sock.unref();
    if (!searching || find_sock.is_valid()) return;
    find_sock = transport.socket(FIRST_SEARCH_PORT, LAST_SEARCH_PORT);
    find_t = 0;
}

void Net::_look_for_rooms(float dt) {
    const Ref<PacketPeerUDP> socket = find_sock; // who hears of a change may end the search
    if (_is_due(find_t, dt, ASK_EVERY_S)) {
        broadcast(socket, QUESTION, HOST_PORT, HOST_PORT);
        for (const String address : found.keys()) {
            if (now() - float(Dictionary(found[address])["t"]) <= FORGET_AFTER_S) continue;
            found.erase(address);
            proven.erase(address);
            _changed();
        }
    }
    int place_answers = 0;
    for (int i = 0; i < DATAGRAMS_A_FRAME && searching && socket->get_available_packet_count() > 0; i++) {
        const PackedByteArray packet = socket->get_packet();
        if (packet.size() > LONGEST_DATAGRAM) continue;
        const String address = socket->get_packet_ip();
        const PackedStringArray words = packet.get_string_from_utf8().split("|");
        if (words[0] != PLACE_ANSWER)
            _got_announcement(words, address);
        else if (_seeks_own_room() && place_answers++ < PROOFS_A_FRAME)
            _got_place_answer(words, address);
    }
    if (_seeks_own_room() && now() - place_asked_at > ASK_FOR_PLACE_EVERY_S) _ask_for_places();
}

void Net::_got_announcement(const PackedStringArray &words, const String &address) {
    if (words.size() < 4 || words[0] != ANSWER || words[1].to_int() != PROTOCOL) return;
    if (is_host() && is_own_address(address)) return;

    const auto word = [&](int i, const String &usual) { return i < words.size() ? words[i].left(WORD_LENGTH) : usual; };
    const bool is_listed = found.has(address), is_full = found.size() >= MOST_ROOMS;
    const bool is_news = !is_listed && !is_full; // a flood of them is none
    if (!is_listed && is_full) {
        if (sess.is_empty() || word(4, "") != sess) return;
        found.erase(found.keys().back()); // he is looking for this one
    }
    found[address] = D({{"n", words[2].left(NAME_LENGTH)},
                        {"c", std::clamp<int64_t>(words[3].to_int(), 0, most_players(MODE_SEPARATE()))},
                        {"s", word(4, "")},
                        {"t", now()},
                        {"since", record::number(record::dictionary(found, address), "since", now())},
                        {"mode", word(5, MODE_SEPARATE())},
                        {"theme", word(6, "")}});
    if (is_news) UtilityFunctions::print("NET found ", word(2, ""), " at ", address);
    if (net_arg == "find" && state == OFF) {
        net_arg = "";
        fn(this, [this, address] {
            search(false);
            join(address);
        }).call_deferred();
    }
    if (is_news) _changed();
}

// ---- Whose room it is

// The address is in it, so that nobody can pass a question on and the answer off as his own.
String Net::place_proof(const String &address, const String &nonce, const String &token) {
    return identity::digest(vformat("%s|%s|%s|%s", PLACE_QUESTION, address, nonce, token).to_utf8_buffer())
        .hex_encode();
}

String Net::oath(bool of_host, const String &address, const String &nonce) {
    return vformat("%s|%s|%s", of_host ? "host" : "guest", address, nonce);
}

String Net::friends_oath(const String &host, const String &nonce) { return vformat("friend|%s|%s", host, nonce); }

void Net::_ask_for_places() {
    place_asked_at = now();
    for (const String address : found.keys()) {
        if (record::text(found[address], "s") != sess || vouched.has(proven.get(address, ""))) continue;
        const String proof = place_proof(address, place_nonce, Save::inst->token());
        send(find_sock, vformat("%s|%s|%s|%s", PLACE_QUESTION, address, place_nonce, proof), address, HOST_PORT);
    }
}

void Net::_got_place_question(const String &text) {
    const PackedStringArray words = text.split("|");
    if (words.size() != 4 || words[0] != PLACE_QUESTION || !is_own_address(words[1])) return;
    Array known = insiders.keys();
    known.append_array(vouched.keys()); // of two hosts either may have to go to the other
    for (const String token : known)
        if (words[3] == place_proof(words[1], words[2], token)) return _show_host(words[1], words[2]);
}

// He may not have met this host, but somebody who plays here: so all are asked to vouch.
void Net::_show_host(const String &address, const String &nonce) {
    const String signature = identity::sign(Save::inst->net_key, oath(true, address, nonce));
    const Dictionary answer = D({{"say", vformat("%s|%s", PLACE_ANSWER, signature)},
                                 {"q", nonce},
                                 {"ip", disc_sock->get_packet_ip()},
                                 {"port", disc_sock->get_packet_port()}});
    _got_vouch(answer);
    _to_all("vouch", answer);
}

void Net::_got_vouch(const Dictionary &answer) {
    const String said = record::text(answer, "say");
    if (is_host()) {
        if (disc_sock.is_valid() && said.begins_with(PLACE_ANSWER)) // else a member could announce another room
            send(disc_sock, said.left(LONGEST_DATAGRAM), record::text(answer, "ip"), record::count(answer, "port"));
        return;
    }
    Dictionary signed_answer = answer.duplicate();
    signed_answer["say"] =
        said + "|" + identity::sign(Save::inst->net_key, friends_oath(tok_of(HOST), record::text(answer, "q")));
    _send(HOST, "vouch", signed_answer);
}

// Anybody may know this player's token and the room's id. He follows unasked whom he knows, and who plays with a
// friend.
void Net::_got_place_answer(const PackedStringArray &words, const String &address) {
    if (words.size() < 2 || !_is_his_turn(address)) return; // then he is asked again
    const String host = identity::token_in(words[1]), word = words.size() > 2 ? words[2] : String();
    const String voucher = identity::token_in(word);
    if (unwanted.get(host, false) || !identity::is_signed(host, oath(true, address, place_nonce), words[1])) return;
    if (voucher != host && insiders.has(voucher) && identity::is_signed(voucher, friends_oath(host, place_nonce), word))
        vouched[host] = true;
    if (proven.has(address) || (!insiders.has(host) && !vouched.has(host))) return;
    // Somebody who may have been removed meanwhile is alone: where friends are comes first.
    const float heard_for_s = now() - float(record::dictionary(found, address).get("since", now()));
    if (!vouched.has(host) && address != host_ip && address != sip && heard_for_s < ALONE_AFTER_S) return;
    proven[address] = host;
    if (!rc_tries) return; // the first one waits until the news of a change is out
    if (!rc_addr.is_empty() && rc_addr != address && !_is_linked(HOST)) _rc_fail(); // he who is called doesn't answer
    rc_wait = 0;                                                                    // the next try is his
    rc_tries = 0;
}
