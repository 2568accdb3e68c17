#pragma once

#include <cstdint>

namespace godot {

// The id of an object. Ids are never reused; 0 means no object.
class ObjectID {
    uint64_t id = 0;

public:
    constexpr ObjectID() = default;
    explicit constexpr ObjectID(uint64_t id) : id(id) {}
    constexpr bool is_valid() const { return id != 0; }
    constexpr bool is_null() const { return id == 0; }
    constexpr operator uint64_t() const { return id; }
    constexpr operator int64_t() const { return int64_t(id); }
    constexpr bool operator==(const ObjectID &other) const { return id == other.id; }
    constexpr bool operator!=(const ObjectID &other) const { return id != other.id; }
    constexpr bool operator<(const ObjectID &other) const { return id < other.id; }
};

} // namespace godot
