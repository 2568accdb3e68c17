#pragma once

#include <godot_cpp/classes/ref_counted.hpp>

struct _ENetPeer;

namespace godot {

// One link of an ENetMultiplayerPeer. Once it has ended, calls have no effect.
class ENetPacketPeer : public RefCounted {
    GDCLASS(ENetPacketPeer, RefCounted)
    friend class ENetMultiplayerPeer;

    _ENetPeer *peer = nullptr;

protected:
    static void _bind_methods();

public:
    enum PeerState {
        STATE_DISCONNECTED,
        STATE_CONNECTING,
        STATE_ACKNOWLEDGING_CONNECT,
        STATE_CONNECTION_PENDING,
        STATE_CONNECTION_SUCCEEDED,
        STATE_CONNECTED,
        STATE_DISCONNECT_LATER,
        STATE_DISCONNECTING,
        STATE_ACKNOWLEDGING_DISCONNECT,
        STATE_ZOMBIE // the other end has gone, which the next poll will report
    };
    PeerState get_state() const;

    // A peer that stops responding is dropped after `max_ms` at the latest, but as early as `min_ms` if the wait for a
    // resent packet has grown to `limit` round trips.
    void set_timeout(int64_t limit, int64_t min_ms, int64_t max_ms);
    // For both ends. When packets take longer than before, the share of unreliable ones that are sent at all falls by
    // `deceleration` 32nds.
    void throttle_configure(int64_t interval_ms, int64_t acceleration, int64_t deceleration);
    // Ends the link once everything sent before has arrived. `data` goes to the other end.
    void peer_disconnect_later(int64_t data = 0);
    String get_remote_address() const; // where its packets come from; empty once the link has ended
};

} // namespace godot
