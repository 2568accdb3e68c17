#include <godot_cpp/classes/packet_peer_udp.hpp>

#include "engine/net/addresses.h"

#include <cerrno>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

namespace godot {

namespace {

constexpr int64_t PACKET_COST = 64; // bytes added to each packet's size, so that empty packets fill the buffer too

sockaddr_in socket_address(uint32_t ip, int64_t port) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = ip;
    address.sin_port = htons(uint16_t(port));
    return address;
}

} // namespace

void PacketPeerUDP::_bind_methods() {
    ClassDB::bind_method(D_METHOD("bind", "port", "bind_address", "recv_buffer_size"), &PacketPeerUDP::bind,
                         DEFVAL("*"), DEFVAL(65536));
    ClassDB::bind_method(D_METHOD("close"), &PacketPeerUDP::close);
    ClassDB::bind_method(D_METHOD("is_bound"), &PacketPeerUDP::is_bound);
    ClassDB::bind_method(D_METHOD("set_broadcast_enabled", "enabled"), &PacketPeerUDP::set_broadcast_enabled);
    ClassDB::bind_method(D_METHOD("set_dest_address", "host", "port"), &PacketPeerUDP::set_dest_address);
    ClassDB::bind_method(D_METHOD("put_packet", "buffer"), &PacketPeerUDP::put_packet);
    ClassDB::bind_method(D_METHOD("get_available_packet_count"), &PacketPeerUDP::get_available_packet_count);
    ClassDB::bind_method(D_METHOD("get_packet"), &PacketPeerUDP::get_packet);
    ClassDB::bind_method(D_METHOD("get_packet_ip"), &PacketPeerUDP::get_packet_ip);
    ClassDB::bind_method(D_METHOD("get_packet_port"), &PacketPeerUDP::get_packet_port);
}

PacketPeerUDP::~PacketPeerUDP() { close(); }

bool PacketPeerUDP::open() {
    if (socket >= 0) return true;
    // SOCK_CLOEXEC: programs that the game starts don't inherit the socket, which would keep the port in use.
    socket = ::socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    if (socket >= 0) set_broadcast_enabled(broadcast);
    return socket >= 0;
}

Error PacketPeerUDP::bind(int64_t port, const String &address, int64_t recv_buffer_size) {
    if (socket >= 0) return ERR_ALREADY_IN_USE;
    uint32_t ip = htonl(INADDR_ANY);
    if (port < 0 || port > 65535 || (address != "*" && !engine::parse_ipv4(address, ip))) return ERR_INVALID_PARAMETER;
    if (!open()) return ERR_CANT_CREATE;
    const sockaddr_in own = socket_address(ip, port);
    if (::bind(socket, reinterpret_cast<const sockaddr *>(&own), sizeof own) != 0) {
        close();
        return ERR_UNAVAILABLE;
    }
    buffer_size = MAX(recv_buffer_size, int64_t(1));
    return OK;
}

void PacketPeerUDP::close() {
    if (socket >= 0) ::close(socket);
    socket = -1;
    packets.clear();
    waiting_bytes = 0;
}

void PacketPeerUDP::set_broadcast_enabled(bool on) {
    broadcast = on;
    const int value = on;
    if (socket >= 0) setsockopt(socket, SOL_SOCKET, SO_BROADCAST, &value, sizeof value);
}

Error PacketPeerUDP::set_dest_address(const String &host, int64_t port) {
    if (!engine::is_port(port)) return ERR_INVALID_PARAMETER;
    if (!engine::parse_ipv4(host, target_ip)) return ERR_CANT_RESOLVE;
    target_port = uint16_t(port);
    return OK;
}

Error PacketPeerUDP::put_packet(const PackedByteArray &data) {
    if (!target_port) return ERR_UNCONFIGURED;
    if (!open()) return ERR_CANT_CREATE;
    const sockaddr_in target = socket_address(target_ip, target_port);
    const ssize_t sent =
        sendto(socket, data.ptr(), size_t(data.size()), 0, reinterpret_cast<const sockaddr *>(&target), sizeof target);
    if (sent == data.size()) return OK;
    return errno == EAGAIN ? ERR_BUSY : errno == EMSGSIZE ? ERR_INVALID_PARAMETER : FAILED;
}

void PacketPeerUDP::receive() {
    uint8_t bytes[65536]; // no datagram is longer
    while (socket >= 0 && waiting_bytes < buffer_size) {
        sockaddr_in from{};
        socklen_t from_size = sizeof from;
        const ssize_t size = recvfrom(socket, bytes, sizeof bytes, 0, reinterpret_cast<sockaddr *>(&from), &from_size);
        if (size < 0) return; // no packet is waiting, or an error affects a single packet
        Packet &packet = packets.emplace_back();
        packet.data.resize(size);
        if (size) std::memcpy(packet.data.ptrw(), bytes, size_t(size));
        packet.ip = from.sin_addr.s_addr;
        packet.port = ntohs(from.sin_port);
        waiting_bytes += size + PACKET_COST;
    }
}

int64_t PacketPeerUDP::get_available_packet_count() {
    receive();
    return int64_t(packets.size());
}

PackedByteArray PacketPeerUDP::get_packet() {
    if (packets.empty()) receive();
    if (packets.empty()) return PackedByteArray();
    Packet packet = std::move(packets.front());
    packets.pop_front();
    waiting_bytes -= packet.data.size() + PACKET_COST;
    last_ip = packet.ip;
    last_port = packet.port;
    return packet.data;
}

String PacketPeerUDP::get_packet_ip() const { return last_port ? engine::ipv4_text(last_ip) : String(); }
int64_t PacketPeerUDP::get_packet_port() const { return last_port; }

} // namespace godot
