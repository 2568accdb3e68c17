#pragma once

#include <cstdint>

namespace godot {

class Variant;
// A handle to an object that a server owns, such as a viewport in the RenderingServer.
class RID {
    uint64_t id = 0;

public:
    constexpr RID() = default;
    explicit constexpr RID(uint64_t id) : id(id) {}
    template <std::same_as<Variant> V> explicit RID(const V &value) : RID(value.operator godot::RID()) {}
    constexpr uint64_t get_id() const { return id; }
    constexpr bool is_valid() const { return id != 0; }
    constexpr bool operator==(const RID &other) const { return id == other.id; }
    constexpr bool operator!=(const RID &other) const { return id != other.id; }
    constexpr bool operator<(const RID &other) const { return id < other.id; }
};

} // namespace godot
