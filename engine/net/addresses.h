#pragma once

#include <godot_cpp/variant/string.hpp>

#include <cstdint>

namespace engine {

// Accepts exactly four numbers from 0 to 255, or "localhost". Names are never looked up: that would block the main
// thread. `address` is in network byte order.
bool parse_ipv4(const godot::String &text, uint32_t &address);
godot::String ipv4_text(uint32_t address);

constexpr bool is_port(int64_t port) { return port > 0 && port <= 65535; }

} // namespace engine
