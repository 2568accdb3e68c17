#pragma once

// What trades, gifts and their trucks share. Source: net/dealing.cpp.

#include "src/game/record.h"

namespace dealing {

constexpr int LONGEST_ID = 64, LONGEST_REASON = 80;
constexpr float NO_TRUCK = -1, ROUTES_TIME = 0; // in place of a travel time
constexpr const char *NO_DEAL = "TRADE FAILED", *NOT_CONNECTED = "THIS PLAYER IS NOT CONNECTED";
constexpr int64_t DAY_S = 86400, DOUBT_LASTS_S = 30 * DAY_S; // since the stake came back
constexpr int64_t ANSWER_KEPT_S = DOUBT_LASTS_S + 4 * DAY_S; // longer than anybody asks
constexpr int KEPT_AT_ANY_AGE = 500; // doubts, and answers: the clock that dated them may have been wrong

// What one side puts at stake, and the other gets.
struct Cargo {
    String kind; // "": money
    int n = 0;
    int64_t money = 0;
    String farm; // the own one that gave it, or gets it; "": the one that is played

    static Cargo in(const Dictionary &fields);
    Dictionary fields() const;
    bool is_at_home() const;
    void leave_home() const;
    void come_home() const;
};

int64_t unix_now(); // whole seconds
String home_id();   // of the farm that is played
// Since the record's "at". One that lies ahead, after a clock was set back, becomes today's: no wait is endless.
int64_t waited_s(Dictionary open);
// Before the partner is asked again: his answer may take as long as the first one, so the wait begins anew. False: the
// file does not say so, and after a restart the stake might come back while he has it.
bool may_ask_again(Dictionary open);
String with_truck(const String &news, float truck_s);
String with_farm(const String &news, const String &farm); // where it waits, if that isn't the one that is played

// The record under this id in a table of the session or the save file, if it is one with this player; else empty.
Dictionary open_with(const Dictionary &table, const String &id, const String &token);

// Before an answer is repeated. False: the file does not hold it and still can't be written; the partner asks again.
bool may_repeat_answer();

// A stake comes back when nobody has answered for long, but the partner may have settled, and then it exists twice. So
// the deal stays in doubt (Save::net_doubt), and he is asked about it when he is met again. `question` is the message
// that does so: "accept" or "gift".
void keep_in_doubt(const Dictionary &open, const Cargo &stake, const char *question);
void end_doubt(const String &id, const String &token); // he has not settled
// He has: the stake leaves the farm once more, if it is there, and the deal is open in `table` again.
void reopen(Dictionary table, const String &id, const String &token, const char *question);

} // namespace dealing
