#pragma once

// What trades, gifts and their trucks share. Source: net/dealing.cpp.

#include "src/game/record.h"

namespace dealing {

constexpr int LONGEST_ID = 64, LONGEST_REASON = 80;
constexpr float NO_TRUCK = -1, ROUTES_TIME = 0; // special travel times; 0: as long as the route takes
constexpr const char *NO_DEAL = "TRADE FAILED", *NOT_CONNECTED = "THIS PLAYER IS NOT CONNECTED";
constexpr int64_t DAY_S = 86400, DOUBT_LASTS_S = 30 * DAY_S; // after the stake came back
constexpr int64_t ANSWER_KEPT_S = DOUBT_LASTS_S + 4 * DAY_S; // longer than anybody asks
constexpr int KEPT_AT_ANY_AGE = 500; // up to this many doubts or answers, none expires: their dates may be wrong

// What one side puts at stake, and the other gets.
struct Cargo {
    String kind; // "": money
    int n = 0;
    int64_t money = 0;
    String farm; // the player's farm that gave it, or gets it; "": the current one

    static Cargo in(const Dictionary &fields);
    Dictionary fields() const;
    bool is_at_home() const;
    void leave_home() const;
    void come_home() const;
};

int64_t unix_now(); // whole seconds
String home_id();   // the current farm's id
// Since the record's "at". If that is in the future, because the clock was set back, it becomes now: no endless waits.
int64_t waited_s(Dictionary open);
// Call it before asking the partner again: the wait starts anew, since the next answer may take just as long. False:
// the file doesn't say so yet, and after a restart the stake might come back although the partner has it.
bool may_ask_again(Dictionary open);
String with_truck(const String &news, float truck_s);
String with_farm(const String &news, const String &farm); // adds where the cargo waits, unless on the current farm

// The record with this id in a table of the session or the save file, if its partner has this token; else empty.
Dictionary open_with(const Dictionary &table, const String &id, const String &token);

// Call it before repeating an answer. False: the file lacks it and still can't be written; the partner will ask again.
bool may_repeat_answer();

// If no answer comes for long, the stake returns, but the partner may have settled, and then it exists twice. So the
// deal stays in doubt (Save::net_doubt), and the partner is asked about it when both meet again. `question` is the
// message that does so: "accept" or "gift".
void keep_in_doubt(const Dictionary &open, const Cargo &stake, const char *question);
void end_doubt(const String &id, const String &token); // the partner has not settled
// The partner has settled: if the stake is there, it leaves the farm once more, and the deal is open in `table` again.
void reopen(Dictionary table, const String &id, const String &token, const char *question);

} // namespace dealing
