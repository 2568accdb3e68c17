#pragma once

namespace godot::internal {

// What begin() and end() of the lists return. It serves `for (const Variant &entry : list)` and nothing else: standard
// algorithms refuse it.
template <typename T> class Walker {
    const T *entry;

public:
    explicit Walker(const T *entry) : entry(entry) {}
    const T &operator*() const { return *entry; }
    const T *operator->() const { return entry; }
    Walker &operator++() {
        entry++;
        return *this;
    }
    bool operator==(const Walker &other) const { return entry == other.entry; }
    bool operator!=(const Walker &other) const { return entry != other.entry; }
};

} // namespace godot::internal
