#pragma once

#include <godot_cpp/classes/multiplayer_peer.hpp>

namespace godot {

class Node;

// Remote calls and the list of peers. There is one object for the whole run, Node::get_multiplayer(); it outlives every
// MultiplayerPeer.
class MultiplayerAPI : public RefCounted {
    GDCLASS(MultiplayerAPI, RefCounted)

    Ref<MultiplayerPeer> peer;
    ObjectID root; // node paths in remote calls start here; 0: at the tree's root
    int64_t sender = 0;

    Node *get_root() const;
    void run_call(int64_t from, const uint8_t *data, size_t size);

protected:
    static void _bind_methods();

public:
    enum RPCMode { RPC_MODE_DISABLED, RPC_MODE_ANY_PEER, RPC_MODE_AUTHORITY };

    void set_multiplayer_peer(const Ref<MultiplayerPeer> &new_peer); // null: offline
    Ref<MultiplayerPeer> get_multiplayer_peer() const { return peer; }
    bool has_multiplayer_peer() const { return peer.is_valid(); }
    int64_t get_unique_id() const; // 1 when offline and on a host
    PackedInt32Array get_peers() const;
    int64_t get_remote_sender_id() const { return sender; } // the caller during a remote call, otherwise 0
    Error poll();                                           // once a frame; all remote calls and signals happen in here

    // Returns an Error and sends nothing if there is no link to the peer or an argument can't be sent.
    Error _call(int64_t id, const Node *node, const StringName &method, const Variant *const *arguments, int count);
    void _set_root(const Node *node); // for tests: a second player in the same tree

    static Ref<MultiplayerAPI> _get_default();
    static void _poll_default(); // called once a frame
};

} // namespace godot
