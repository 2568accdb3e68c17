#pragma once

#include <godot_cpp/classes/e_net_connection.hpp>
#include <godot_cpp/classes/e_net_packet_peer.hpp>
#include <godot_cpp/classes/multiplayer_peer.hpp>

#include <vector>

struct _ENetPacket;

namespace godot {

// A host's links to its clients, or a client's link to its host, over UDP.
class ENetMultiplayerPeer : public MultiplayerPeer {
    GDCLASS(ENetMultiplayerPeer, MultiplayerPeer)

    struct Link {
        int64_t id;
        Ref<ENetPacketPeer> peer;
        int told = 0; // number of messages sent to the peer; see is_heard()
    };
    struct Leaving { // a peer who was asked to disconnect, but is still connected
        _ENetPeer *peer;
        uint32_t since_ms;
    };

    Ref<ENetConnection> connection; // null when not open
    std::vector<Link> links;        // the open ones; on a client, only the link to the host
    std::vector<Leaving> leaving;
    std::vector<int64_t> dropped;  // ids dropped by disconnect_peer(); a later poll reports them
    size_t dropped_due = 0;        // how many of `dropped` this poll still has to report
    _ENetPacket *packet = nullptr; // holds the last message returned by _take_event()
    int64_t unique_id = 1;
    uint32_t opening = 0;
    int datagrams_left = 0; // how many may still be read in this poll
    int failures_left = 0;
    uint32_t poll_began_ms = 0;
    bool is_server = false;

    bool open_host(const void *address, int64_t peers, int64_t channels, int64_t in_bandwidth, int64_t out_bandwidth);
    void destroy_host();
    void free_packet();
    Link *find(int64_t id);
    bool is_heard(const Link &link, size_t size) const;
    const Link *find(const _ENetPeer *peer) const;
    bool next_from_host(void *event);
    bool begin_link(_ENetPeer *peer, uint32_t id, _Event &event);
    bool end_link(_ENetPeer *peer, _Event &event);
    void unlink(int64_t id);

protected:
    static void _bind_methods();

public:
    ~ENetMultiplayerPeer() override;

    // Listens on all network interfaces. Returns ERR_CANT_CREATE if the port is taken.
    Error create_server(int64_t port, int64_t max_clients = 32, int64_t max_channels = 0, int64_t in_bandwidth = 0,
                        int64_t out_bandwidth = 0);
    // Returns at once. `address` is a dotted IPv4 or "localhost"; names are never looked up, since that would block.
    Error create_client(const String &address, int64_t port, int64_t channel_count = 0, int64_t in_bandwidth = 0,
                        int64_t out_bandwidth = 0, int64_t local_port = 0);
    void close() override; // the port is free when it returns; no signal is emitted on this side
    void disconnect_peer(int64_t id, bool force = false) override;
    int64_t get_unique_id() const override { return unique_id; }
    Ref<ENetConnection> get_host() const { return connection; }
    Ref<ENetPacketPeer> get_peer(int64_t id) const; // null for an unknown id

    bool _is_open() const override { return connection.is_valid(); }
    uint32_t _get_opening() const override { return opening; }
    void _begin_poll() override;
    bool _take_event(_Event &event) override;
    Error _send(int64_t id, int64_t channel, TransferMode mode, const void *data, size_t size) override;
    PackedInt32Array _get_peers() const override;
};

} // namespace godot
