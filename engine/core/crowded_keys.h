#pragma once

#include <godot_cpp/variant/variant.hpp>

#include <cstddef>

namespace engine {

// A hostile sender can choose Dictionary keys that all share one bucket; a few hundred thousand of them would keep the
// game busy for minutes. Readers of untrusted data check each new value with this and give up when it is true.
inline bool is_crowded(const godot::Dictionary &dictionary, const godot::Variant &value) {
    constexpr int MOST_NEIGHBOURS = 32; // in one bucket; ordinary keys have a handful
    if (dictionary.size() <= MOST_NEIGHBOURS) return false;
    using godot::DictionaryEntry;
    auto *entry = reinterpret_cast<const DictionaryEntry *>(reinterpret_cast<const char *>(&value) -
                                                            offsetof(DictionaryEntry, value));
    int neighbours = 0;
    while ((entry = entry->chain))
        if (++neighbours > MOST_NEIGHBOURS) return true;
    return false;
}

} // namespace engine
