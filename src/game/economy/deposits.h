#pragma once

#include "src/game/record.h"

// What has been paid into pads, node id -> money. It is the player's own until it has bought the level.
namespace deposits {

// A pad that stands already paid for would never be stood on.
constexpr int most_in(int price) { return MAX(0, price - 1); }

// To call when another level is for sale, whose pad may hold less: the rest is struck from `paid`, and answered to go
// back to the player. A price below 1: there is no pad any more.
inline int surplus(Dictionary paid, const String &id, int price) {
    const int lies_there = record::count(paid, id), stays = MIN(lies_there, most_in(price));
    if (stays > 0)
        paid[id] = stays;
    else
        paid.erase(id);
    return lies_there - stays;
}

} // namespace deposits
