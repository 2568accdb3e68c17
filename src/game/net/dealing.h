#pragma once

// What trades, gifts and their trucks share. Source: net/dealing.cpp.

#include "src/game/record.h"

namespace dealing {

constexpr int LONGEST_ID = 64, LONGEST_REASON = 80;
constexpr float NO_TRUCK = -1, ROUTES_TIME = 0;                 // in place of a travel time
constexpr const char *GIFT_BOOKED = "r:", *GIFT_REFUSED = "x:"; // before a gift's id in Save::net_done

// What one side puts at stake, and the other gets.
struct Cargo {
    String kind; // "": money
    int n = 0;
    int64_t money = 0;

    void leave_home() const;
    void come_home() const;
};

int64_t unix_now();                  // whole seconds
int64_t age_s(const Dictionary &of); // since its "at"
String with_truck(const String &news, float truck_s);

// The record under this id in a table of the session or the save file, if it is one with this player; else empty.
Dictionary open_with(const Dictionary &table, const String &id, const String &token);

} // namespace dealing
