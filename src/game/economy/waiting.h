#pragma once

#include "src/game/record.h"

// A farm's "trade_in", kind -> count: goods and animals that have arrived and have no place yet. They count as owned.
// The functions change the dictionaries in place.
namespace waiting {

// The room for any good that the farm accepts. Full piles don't matter, because goods arrive in the trade box.
constexpr int ROOM_FOR_GOODS = 9999;

inline void add(Dictionary counts, const String &kind, int n) {
    if (n > 0) counts[kind] = int64_t(record::count(counts, kind)) + n;
}

// Takes up to `n` and returns how many are still missing. Also works on the counts of a saved pile.
inline int take(Dictionary counts, const String &kind, int n) {
    const int there = record::count(counts, kind);
    if (there > n)
        counts[kind] = there - n;
    else
        counts.erase(kind);
    return MAX(0, n - there);
}

} // namespace waiting
