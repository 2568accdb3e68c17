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
    // A peer that stops responding is dropped after `max_ms` at the latest, but as early as `min_ms` if the wait for a
    // resent packet has grown to `limit` round trips.
    void set_timeout(int64_t limit, int64_t min_ms, int64_t max_ms);
    String get_remote_address() const; // where its packets come from; empty once the link has ended
};

} // namespace godot
