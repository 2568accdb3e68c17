#pragma once

// The two clocks that the game's rules read. Both are real time: the game's speed and a pause don't touch them.
// Source: shell/clocks.cpp.

#include <godot_cpp/classes/time.hpp>

namespace clocks {

// Since 1970. Runs on while the game is closed, and jumps when the device's clock is set. A new time counts once it has
// stood for half a minute: one that is wrong for seconds would end days, loans and waits.
double date_s();
inline int64_t whole_date_s() { return int64_t(date_s()); }
int64_t local_date_s(); // the same by the zone where the device is

// Whether it has stood so long. At the start the first one counts at once, though it may be wrong until the network has
// set the clock: what can't be undone waits.
bool is_date_sure();
void start_anew(); // as a new run of the program, for tests

// Since the program's start.
inline double uptime_s() { return double(godot::Time::get_singleton()->get_ticks_msec()) / 1000; }

// Whether a day is over, so many calendar days after it. A flight westwards brings the same or the last date again: it
// goes on. A date further back ends it only when it is sure: a device without a clock battery starts years ago, but
// what a clock that ran ahead has noted would wait for months.
constexpr int FLIGHT_DAYS = 1;
inline bool is_day_over(int days_since) { return days_since > 0 || (days_since < -FLIGHT_DAYS && is_date_sure()); }

} // namespace clocks
