#pragma once

#include <godot_cpp/classes/ref_counted.hpp>

namespace godot {

// The connection to the other players. MultiplayerAPI polls its current peer for events.
class MultiplayerPeer : public RefCounted {
    GDCLASS(MultiplayerPeer, RefCounted)

public:
    enum TransferMode {
        TRANSFER_MODE_UNRELIABLE,         // may get lost or arrive out of order
        TRANSFER_MODE_UNRELIABLE_ORDERED, // may get lost; a message that arrives after a later one is dropped
        TRANSFER_MODE_RELIABLE,           // arrives once and in order, whatever its size
    };

protected:
    static void _bind_methods();

public:
    virtual void close() = 0;
    virtual void disconnect_peer(int64_t id, bool force = false) = 0;
    virtual int64_t get_unique_id() const = 0;

    // --- for MultiplayerAPI
    struct _Event {
        enum Kind { CONNECTED, DISCONNECTED, FAILED, MESSAGE } kind;
        int64_t peer;
        const uint8_t *data; // of a message; valid until the next event is taken or the peer is closed
        size_t size;
    };
    virtual bool _is_open() const = 0;
    // A number that changes with each opening and each close(), but not when a link ends by itself.
    virtual uint32_t _get_opening() const = 0;
    virtual void _begin_poll() = 0;
    virtual bool _take_event(_Event &event) = 0; // false: nothing more has arrived
    virtual Error _send(int64_t id, int64_t channel, TransferMode mode, const void *data, size_t size) = 0;
    virtual PackedInt32Array _get_peers() const = 0; // only peers with a direct link
};

} // namespace godot
