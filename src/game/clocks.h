#pragma once

// The two clocks that the game's rules read. Both are real time: the game's speed and a pause don't touch them.

#include <godot_cpp/classes/time.hpp>

namespace clocks {

// Since 1970. Runs on while the game is closed, and jumps when somebody sets the device's clock.
inline double date_s() { return godot::Time::get_singleton()->get_unix_time_from_system(); }
inline int64_t whole_date_s() { return int64_t(date_s()); }

// Since the program's start.
inline double uptime_s() { return double(godot::Time::get_singleton()->get_ticks_msec()) / 1000; }

// Whether a day is over, so many calendar days after it. A flight westwards brings the same or the last date again: it
// goes on. A date further ahead is a wrong clock's, and what waited for it would wait for months.
constexpr int FLIGHT_DAYS = 1;
constexpr bool is_day_over(int days_since) { return days_since > 0 || days_since < -FLIGHT_DAYS; }

} // namespace clocks
