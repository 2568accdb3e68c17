#pragma once

#include <godot_cpp/variant/variant.hpp>

#include <vector>

using namespace godot;

// The yards of one product, for trading their animals: every level above the first counts as one animal. The running
// farm and its saved record both use this to count animals and to choose yards, so they always agree.
struct Herds {
    struct Yard {
        String id;
        Array prices; // the price of each level
        int level;
        int level_before = level;

        int top_level() const { return MAX(int(prices.size()), 1); }
    };
    std::vector<Yard> yards;

    // `houses`: an array of [node id, product, level prices]. `kind`: "a:" followed by a product.
    Herds(const Array &houses, const Dictionary &levels, const String &kind);

    int animals() const;
    int room() const;
    void take(int n);         // takes each animal from the fullest yard
    Dictionary taken() const; // yard id -> number of animals that take() took there
    // Puts as many animals into each yard as `back` says, and all others into the emptiest one. Returns how many didn't
    // fit.
    int put(int n, const Dictionary &back = Dictionary());
};
