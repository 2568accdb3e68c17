#include "engine/net/addresses.h"
#include "engine/core/inside.h"

#include <godot_cpp/classes/ip.hpp>

#include "engine/core/service.h"

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <net/if.h>
#include <netinet/in.h>
#include <unistd.h>

namespace engine {

bool parse_ipv4(const godot::String &text, uint32_t &address) {
    if (text == "localhost") {
        address = htonl(INADDR_LOOPBACK);
        return true;
    }
    uint32_t numbers = 0;
    int parts = 1, number = -1, digits = 0;
    for (char32_t c : engine::view(text)) {
        if (c == '.') {
            if (number < 0 || ++parts > 4) return false;
            numbers = numbers << 8 | uint32_t(number);
            number = -1;
            digits = 0;
        } else {
            if (c < '0' || c > '9' || ++digits > 3) return false;
            number = (number < 0 ? 0 : number * 10) + int(c - '0');
            if (number > 255) return false;
        }
    }
    if (parts != 4 || number < 0) return false;
    address = htonl(numbers << 8 | uint32_t(number));
    return true;
}

godot::String ipv4_text(uint32_t address) {
    char text[INET_ADDRSTRLEN];
    return inet_ntop(AF_INET, &address, text, sizeof text);
}

} // namespace engine

namespace godot {

void IP::_bind_methods() { ClassDB::bind_method(D_METHOD("get_local_addresses"), &IP::get_local_addresses); }

IP *IP::get_singleton() { return engine::Service<IP>::get(); }

// The address that this machine would use to reach another network; "" when there is no route. Nothing is sent.
static String way_out() {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(9);
    address.sin_addr.s_addr = htonl(0xc0000201); // 192.0.2.1 is reserved for documentation
    socklen_t size = sizeof address;
    auto *generic = reinterpret_cast<sockaddr *>(&address);
    const int probe = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    const bool found = connect(probe, generic, size) == 0 && getsockname(probe, generic, &size) == 0;
    if (probe >= 0) close(probe);
    return found ? engine::ipv4_text(address.sin_addr.s_addr) : String();
}

PackedStringArray IP::get_local_addresses() const {
    PackedStringArray addresses;
    ifaddrs *interfaces = nullptr;
    if (getifaddrs(&interfaces) != 0) return addresses;
    for (const ifaddrs *one = interfaces; one; one = one->ifa_next) {
        if (!one->ifa_addr || !(one->ifa_flags & IFF_UP)) continue;
        const int family = one->ifa_addr->sa_family;
        if (family != AF_INET && family != AF_INET6) continue;
        const void *address =
            family == AF_INET
                ? static_cast<const void *>(&reinterpret_cast<const sockaddr_in *>(one->ifa_addr)->sin_addr)
                : &reinterpret_cast<const sockaddr_in6 *>(one->ifa_addr)->sin6_addr;
        char text[INET6_ADDRSTRLEN];
        if (inet_ntop(family, address, text, sizeof text)) addresses.push_back(text);
    }
    freeifaddrs(interfaces);
    if (const int64_t first = addresses.find(way_out()); first > 0) {
        const String address = addresses[first];
        addresses.remove_at(first);
        addresses.insert(0, address);
    }
    return addresses;
}

} // namespace godot
