#include "src/game/economy/herds.h"

#include "src/game/record.h"

#include <algorithm>

Herds::Herds(const Array &houses, const Dictionary &levels, const String &kind) {
    for (const Array house : houses)
        if ("a:" + String(house[1]) == kind && levels.has(house[0])) // the bank may have taken the house meanwhile
            yards.push_back({house[0], house[2], record::count(levels, house[0], 1, 1)});
}

int Herds::animals() const {
    int sum = 0;
    for (const Yard &yard : yards) sum += yard.level - 1;
    return sum;
}

int Herds::room() const {
    int sum = 0;
    for (const Yard &yard : yards) sum += std::max(0, yard.top_level() - yard.level);
    return sum;
}

void Herds::take(int n) {
    for (int left = std::min(n, animals()); left > 0; left--)
        std::ranges::max_element(yards, {}, &Yard::level)->level--;
}

Dictionary Herds::taken() const {
    Dictionary counts;
    for (const Yard &yard : yards)
        if (yard.level < yard.level_before) counts[yard.id] = yard.level_before - yard.level;
    return counts;
}

int Herds::put(int n, const Dictionary &back) {
    for (Yard &yard : yards) {
        const int here = std::clamp(yard.top_level() - yard.level, 0, std::min(n, record::count(back, yard.id)));
        yard.level += here;
        n -= here;
    }
    const auto full_ones_last = [](const Yard &yard) { return std::pair(yard.level >= yard.top_level(), yard.level); };
    for (; n > 0 && room() > 0; n--) std::ranges::min_element(yards, {}, full_ones_last)->level++;
    return n;
}
