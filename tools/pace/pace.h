#pragma once

#include <string>
#include <vector>

// Plays the catalogue with a greedy player, who always buys the cheapest thing on offer, and measures the hours.
namespace pace {

struct Purchase {
    std::string what;
    int level;
    double cost, wait; // seconds since the one before
};

struct Stretch { // from the opening of an area to the next one
    std::string area;
    double hours;  // of play when it opens
    double income; // a minute, then
    std::vector<Purchase> bought;

    double mean_wait() const;
    const Purchase &longest_wait() const;
};

struct Game {
    std::vector<Stretch> stretches;
    double final_hours = 0; // until "final" is bought
    double all_hours = 0;   // until there is nothing left to buy
    double all_income = 0;  // a minute, at the end
    std::string stuck;      // what can't be bought
};

Game play();

} // namespace pace
