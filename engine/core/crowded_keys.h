#pragma once

#include <godot_cpp/variant/variant.hpp>

#include <cstddef>

namespace engine {

// Whoever sends a Dictionary can choose keys that share one place of its table; a few hundred thousand would then keep
// the game busy for minutes. Readers of what strangers send ask this for each new value and give up when it is true.
inline bool is_crowded(const godot::Dictionary &dictionary, const godot::Variant &value) {
    constexpr int MOST_NEIGHBOURS = 32; // honest keys have a handful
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
