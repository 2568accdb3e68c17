#pragma once

#include <godot_cpp/classes/ref_counted.hpp>

#include <deque>

namespace godot {

// Plain datagrams over IPv4. Never blocks.
class PacketPeerUDP : public RefCounted {
    GDCLASS(PacketPeerUDP, RefCounted)

    struct Packet {
        PackedByteArray data;
        uint32_t ip; // in network byte order
        uint16_t port;
    };

    std::deque<Packet> packets; // received, but not yet read by the game
    int64_t waiting_bytes = 0;
    int64_t buffer_size = 65536;
    int socket = -1;
    uint32_t target_ip = 0, last_ip = 0;
    uint16_t target_port = 0, last_port = 0;
    bool broadcast = false; // also set on sockets that are opened later

    bool open();
    void receive();

protected:
    static void _bind_methods();

public:
    ~PacketPeerUDP() override;

    // Returns ERR_UNAVAILABLE if the port is taken.
    Error bind(int64_t port, const String &address = "*", int64_t recv_buffer_size = 65536);
    void close(); // the port is free when it returns
    bool is_bound() const { return socket >= 0; }
    void set_broadcast_enabled(bool on);
    Error set_dest_address(const String &host, int64_t port); // dotted IPv4 or "localhost"
    Error put_packet(const PackedByteArray &data);

    int64_t get_available_packet_count();
    PackedByteArray get_packet(); // empty if there is no packet
    String get_packet_ip() const; // sender of the last packet taken; "" and port 0 before the first
    int64_t get_packet_port() const;
};

} // namespace godot
