// Members announce only the hash of their photo. Those who lack the photo ask the host, and the host asks the owner.

#include "src/game/avatars.h"
#include "src/game/farm_data.h"
#include "src/game/net.h"
#include "src/game/record.h"

#include <godot_cpp/classes/multiplayer_api.hpp>

static constexpr int CHUNK_BYTES = 8192, MOST_CHUNKS = 8;
static constexpr int MOST_IN_TRANSIT = 8; // photos that are being received
static constexpr float ASK_EVERY_S = 8;
// The same photo goes to the same member at most this often, or each small request would cost the sender 64 KB.
static constexpr float SEND_EVERY_S = 4;

static bool is_hash(const String &hash) { return Avatars::is_valid("u:" + hash); }

// Returns true at most once in `every_s` seconds for each key.
static bool take_turn(Dictionary &free_at, const String &key, float every_s) {
    if (Net::now() < record::number(free_at, key)) return false;
    free_at[key] = Net::now() + every_s;
    return true;
}

String Net::avatar_of(int peer) const { return peer == my_id() ? Avatars::mine() : record::text(member(peer), "av"); }

int Net::_av_owner(const String &hash) const {
    for (const int peer : roster.keys())
        if (record::text(member(peer), "av") == "u:" + hash) return peer;
    return 0;
}

// ---- Asking

void Net::_av_check() {
    for (const Variant &key : av_asked.keys())
        if (now() >= float(av_asked[key])) av_asked.erase(key);
    for (const int peer : room()) {
        const String avatar = avatar_of(peer), hash = avatar.substr(2);
        if (avatar.begins_with("u:") && is_hash(hash) && !Avatars::has(hash)) _ask_av(hash);
    }
}

// The host asks every member who uses the photo, since any of them may have it. Everybody else asks the host.
void Net::_ask_av(const String &hash) {
    Array sources;
    for (const int peer : room())
        if (is_host() ? avatar_of(peer) == "u:" + hash && !lost(peer) : peer == HOST) sources.push_back(peer);
    if (!online() || sources.is_empty() || !take_turn(av_asked, hash, ASK_EVERY_S)) return;
    for (const int source : sources) _send(source, "av_req", D({{"h", hash}}));
}

// ---- Answering

// If the host lacks the photo, it asks the photo's users for it, and can then answer the member's next request.
void Net::_got_av_req(int peer, const String &hash) {
    if (!is_hash(hash)) return;
    if (!Avatars::has(hash)) {
        if (is_host()) _ask_av(hash);
    } else if (take_turn(av_asked, vformat("%s>%d", hash, peer), SEND_EVERY_S)) {
        _send_av(peer, hash);
    }
}

void Net::_send_av(int peer, const String &hash) {
    const PackedByteArray bytes = Avatars::bytes_of(hash);
    const int64_t chunks = (bytes.size() + CHUNK_BYTES - 1) / CHUNK_BYTES;
    if (chunks == 0 || chunks > MOST_CHUNKS) return;
    for (int64_t i = 0; i < chunks; i++) {
        const PackedByteArray part = bytes.slice(i * CHUNK_BYTES, (i + 1) * CHUNK_BYTES);
        _send(peer, "av_data", D({{"h", hash}, {"i", i}, {"n", chunks}, {"b", part}}));
    }
    _test_log(vformat("sent avatar %s (%d bytes) to %s", hash, bytes.size(), name_of(peer)));
}

// ---- Receiving

// The whole photo; empty if a chunk is missing.
static PackedByteArray joined(const Dictionary &parts, int count) {
    PackedByteArray bytes;
    for (int i = 0; i < count; i++) {
        if (!parts.has(i)) return PackedByteArray();
        bytes.append_array(parts[i]);
    }
    return bytes;
}

// Accepts only photos that some member uses. The host accepts a photo only from a member who uses it.
void Net::_got_av_data(const Dictionary &chunk) {
    const String hash = record::text(chunk, "h");
    const int index = record::count(chunk, "i", -1, -1), count = record::count(chunk, "n");
    const Variant part = chunk.get("b", Variant());
    if (part.get_type() != Variant::PACKED_BYTE_ARRAY || PackedByteArray(part).size() > CHUNK_BYTES) return;
    if (index < 0 || index >= count || count > MOST_CHUNKS) return;
    const int sender = int(get_multiplayer()->get_remote_sender_id());
    if (!is_hash(hash) || !_av_owner(hash) || Avatars::has(hash)) return;
    if (is_host() && avatar_of(sender) != "u:" + hash) return;

    // If there are too many transfers, the oldest is dropped: one that never ends must not keep out others.
    const String key = vformat("%s<%d", hash, sender);
    if (!av_parts.has(key) && av_parts.size() >= MOST_IN_TRANSIT) av_parts.erase(av_parts.keys().front());
    Dictionary parts = record::dictionary(av_parts, key);
    av_parts[key] = parts;
    parts[index] = part;
    if (parts.size() < count) return;

    av_parts.erase(key);
    const PackedByteArray bytes = joined(parts, count);
    if (!Avatars::store(hash, bytes)) return _test_log(vformat("bad avatar %s", hash));
    emit_signal("avatar_ready", hash);
    _test_log(vformat("got avatar %s (%d bytes)", hash, bytes.size()));
    if (is_host())
        _test_log(vformat("host got avatar %s (%d bytes) of %s", hash, bytes.size(), name_of(_av_owner(hash))));
}

void Net::_reset_pictures() { av_parts.clear(); }
