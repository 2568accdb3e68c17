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
    void flush(); // sends queued messages at once instead of at the next poll
};

} // namespace godot
