#pragma once

// The two clocks that the game's rules read. Both are real time: the game's speed and a pause don't touch them.
// Source: shell/clocks.cpp.

#include <godot_cpp/classes/time.hpp>

namespace clocks {

// Seconds since 1970. Runs on while the game is closed, and jumps when the device's clock is set. A changed time
// counts only after half a minute: otherwise a clock that is wrong for a few seconds would end days, loans and waits.
double date_s();
inline int64_t whole_date_s() { return int64_t(date_s()); }
int64_t local_date_s(); // the same in the device's time zone

// Whether the clock had run for half a minute without being set when date_s() last read it. date_s() trusts the first
// time after the start, though it may be wrong until the network has set the clock: anything that can't be undone waits
// until this is true.
bool is_date_sure();
void start_anew(); // as if the program had just started, for tests

// Seconds since the program's start.
inline double uptime_s() { return double(godot::Time::get_singleton()->get_ticks_msec()) / 1000; }

// Whether a saved day is over, given the number of calendar days since then. After a flight westwards, the date may be
// a day earlier: then the saved day isn't over. If the date is earlier still, the clock was wrong then or is wrong now.
// The saved day is then over once the date is sure, because a device without a clock battery starts years in the past.
// If it never ended, a day that was saved while the clock was ahead could last for months.
constexpr int FLIGHT_DAYS = 1;
inline bool is_day_over(int days_since) { return days_since > 0 || (days_since < -FLIGHT_DAYS && is_date_sure()); }

} // namespace clocks
