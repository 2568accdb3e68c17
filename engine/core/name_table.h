#pragma once

#include "engine/core/inside.h"

#include <cstdint>
#include <memory>
#include <vector>

namespace engine {

// Maps interned names to pointers, for the class database. A search takes one hash and usually one comparison.
template <typename T> class NameTable {
    struct Slot {
        const void *name = nullptr;
        T *value = nullptr;
    };
    std::unique_ptr<Slot[]> slots{new Slot[16]};
    uint32_t mask = 15, used = 0;

    static uint32_t start(const void *name) {
        return uint32_t((uint64_t(uintptr_t(name)) >> 4) * 0x9E3779B97F4A7C15ull >> 40);
    }
    Slot &place(const void *name) const {
        uint32_t i = start(name) & mask;
        while (slots[i].name && slots[i].name != name) i = (i + 1) & mask;
        return slots[i];
    }
    void grow() {
        std::unique_ptr<Slot[]> old = std::move(slots);
        uint32_t old_size = mask + 1;
        slots.reset(new Slot[old_size * 2]);
        mask = old_size * 2 - 1;
        for (uint32_t i = 0; i < old_size; i++)
            if (old[i].name) place(old[i].name) = old[i];
    }

public:
    // The caller keeps the name alive. An empty name is ignored.
    void set(const godot::StringName &name, T *value) {
        if (name.is_empty()) return;
        if ((used + 1) * 3 > mask + 1) grow(); // sparse, so that the first slot is mostly the right one
        Slot &slot = place(Inside::address(name));
        if (!slot.name) used++;
        slot = {Inside::address(name), value};
    }
    T *find(const godot::StringName &name) const { return place(Inside::address(name)).value; }
};

// Maps interned names to values, in the order of insertion. A few names are compared one by one, which is faster than
// hashing; more are found by hash.
template <typename T> class NameMap {
    static constexpr size_t FEW = 8;
    std::vector<godot::StringName> names;
    std::vector<T> values;
    std::vector<uint32_t> index; // hash table: index in `names` plus 1, or 0 for a free slot. Empty up to FEW names.

    static uint32_t start(const void *name) {
        return uint32_t((uint64_t(uintptr_t(name)) >> 4) * 0x9E3779B97F4A7C15ull >> 40);
    }
    void index_all() {
        index.clear();
        if (names.size() <= FEW) return;
        size_t size = 32;
        while (size < names.size() * 2) size *= 2;
        index.resize(size * 2); // room to grow before the next rebuild
        for (size_t i = 0; i < names.size(); i++) put(i);
    }
    void put(size_t place) {
        uint32_t mask = uint32_t(index.size() - 1), i = start(Inside::address(names[place])) & mask;
        while (index[i]) i = (i + 1) & mask;
        index[i] = uint32_t(place + 1);
    }
    int64_t find_place(const godot::StringName &name) const {
        if (index.empty()) {
            for (size_t i = 0; i < names.size(); i++)
                if (names[i] == name) return int64_t(i);
            return -1;
        }
        uint32_t mask = uint32_t(index.size() - 1);
        for (uint32_t i = start(Inside::address(name)) & mask; index[i]; i = (i + 1) & mask)
            if (names[index[i] - 1] == name) return index[i] - 1;
        return -1;
    }

public:
    size_t size() const { return names.size(); }
    const godot::StringName &name(size_t i) const { return names[i]; }
    const T &value(size_t i) const { return values[i]; }
    T &value(size_t i) { return values[i]; }

    const T *find(const godot::StringName &name) const {
        int64_t i = find_place(name);
        return i < 0 ? nullptr : &values[size_t(i)];
    }
    T *find(const godot::StringName &name) { return const_cast<T *>(static_cast<const NameMap *>(this)->find(name)); }
    T &operator[](const godot::StringName &name) { // adds a missing name
        if (T *value = find(name)) return *value;
        names.push_back(name);
        values.emplace_back();
        if (names.size() > FEW) {
            if (index.size() < names.size() * 2)
                index_all();
            else
                put(names.size() - 1);
        }
        return values.back();
    }
    // Moves the value out to the caller, since its destructor may use this map again.
    bool take(const godot::StringName &name, T &value) {
        int64_t i = find_place(name);
        if (i < 0) return false;
        value = std::move(values[size_t(i)]);
        values.erase(values.begin() + i);
        names.erase(names.begin() + i);
        index_all();
        return true;
    }
};

} // namespace engine
