#pragma once

#include <godot_cpp/variant/variant.hpp>

#include <vector>

using namespace godot;

// The yards of one product as a trade sees them: every level above the first is one animal. The running farm and its
// saved record both use this to count animals and to choose yards, so they always agree.
struct Herds {
    struct Yard {
        String id;
        Array prices; // of its levels
        int level;
        int level_before = level;

        int top_level() const { return MAX(int(prices.size()), 1); }
    };
    std::vector<Yard> yards;

    // `houses`: of [node id, product, prices of its levels]. `kind`: "a:" and a product.
    Herds(const Array &houses, const Dictionary &levels, const String &kind);

    int animals() const;
    int room() const;
    void take(int n); // each from the fullest yard
    int put(int n);   // each into the emptiest; returns how many found no room
};
