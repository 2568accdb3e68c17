#include "src/game/net.h"

#include "src/game/record.h"
#include "src/game/save.h"
#include "src/game/voice.h"

// ---- The host's tools

bool Net::host_muted(int peer) const { return member(peer).get("mu", false); }

void Net::set_host_mute(int peer, bool on) {
    if (!is_host() || peer == HOST || !roster.has(peer)) return;
    member(peer)["mu"] = on;
    _feed(vformat(on ? "%s WAS MUTED BY THE HOST" : "%s CAN TALK AGAIN", name_of(peer)));
    _roster_all();
    _changed();
}

// Removes only players who are here. If this host was cut off, those who seem lost may be playing on elsewhere, and the
// removal would count there, too.
void Net::kick(int peer) {
    if (!is_host() || peer == HOST || !roster.has(peer)) return;
    if (lost(peer)) return _note(vformat("%s LOST CONNECTION", name_of(peer)));
    _remove(Array::make(tok_of(peer)));
}

// Removes the players with these tokens. Some may not be in this room: a returning member also reports the players whom
// another host has removed.
void Net::_remove(const Array &tokens) {
    // The room may have split, and one of these players may be hosting the other half. Their proof in `found`
    // no longer counts.
    found.clear();
    for (const String token : tokens) {
        let_in[token] = false;
        const int peer = _key_of_tok(token);
        if (!peer) continue;
        const String name = name_of(peer);
        record::dictionary(Save::inst->net_last, "friends").erase(member(peer)["ip"]); // see next_game()
        _send(peer, "kicked");
        _remove_member(peer);
        _unlink_soon(peer);
        _note(vformat("%s WAS REMOVED FROM THE GAME", name));
    }
    _renew_key();
    _roster_all();
    _remember(); // saved at once, or a crash would let the players in again
}

// ---- What the member sees

void Net::_host_muted(bool on) {
    if (on) {
        voice->talk(false);
        voice->set_live(false);
    }
    _note(on ? "THE HOST MUTED YOU" : "THE HOST LET YOU TALK AGAIN");
    voice->emit_signal("mic_changed");
}

void Net::_got_kicked() {
    _end("THE HOST REMOVED YOU FROM THIS GAME");
    _note(error);
}

// ---- Voices

void Net::send_voice(const PackedByteArray &packet) {
    if (is_host())
        _pass_voice_on(packet, HOST);
    else if (state == JOINED)
        rpc_id(HOST, "_vo", packet);
}

PackedByteArray Net::_pass_voice_on(const PackedByteArray &packet, int speaker) {
    PackedByteArray signed_packet = packet;
    signed_packet.encode_s32(0, speaker);
    for (const int peer : accepted.keys())
        if (peer != speaker) rpc_id(peer, "_vo", signed_packet);
    return signed_packet;
}

void Net::_vo(const PackedByteArray &packet) {
    const int from = _caller();
    if (!from || packet.size() != VoiceChat::PACKET_BYTES) return;
    const int speaker = is_host() ? from : int(packet.decode_s32(0));
    if (speaker == self_id || !roster.has(speaker) || host_muted(speaker)) return;
    voice->receive(speaker, is_host() ? _pass_voice_on(packet, speaker) : packet);
}
