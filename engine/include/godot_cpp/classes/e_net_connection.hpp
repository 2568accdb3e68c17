#pragma once

#include <godot_cpp/classes/ref_counted.hpp>

struct _ENetHost;

namespace godot {

// The socket of an ENetMultiplayerPeer. Once the peer is closed, calls have no effect.
class ENetConnection : public RefCounted {
    GDCLASS(ENetConnection, RefCounted)
    friend class ENetMultiplayerPeer;

    _ENetHost *host = nullptr;

protected:
    static void _bind_methods();

public:
    enum EventType { EVENT_ERROR = -1, EVENT_NONE, EVENT_CONNECT, EVENT_DISCONNECT, EVENT_RECEIVE };

    void flush(); // sends queued messages at once instead of at the next poll
    // Sends and receives until something happens. Returns its EventType, null in place of the peer, the data that came
    // with it, and the channel. Nothing else learns of it, so this is only for a host that is about to be closed.
    Array service(int64_t timeout_ms = 0);
};

} // namespace godot
