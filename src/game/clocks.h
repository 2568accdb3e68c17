#pragma once

// The two clocks that the game's rules read. Both are real time: the game's speed and a pause don't touch them.

#include <godot_cpp/classes/time.hpp>

namespace clocks {

// Since 1970. Runs on while the game is closed, and jumps when somebody sets the device's clock.
inline double date_s() { return godot::Time::get_singleton()->get_unix_time_from_system(); }
inline int64_t whole_date_s() { return int64_t(date_s()); }

// Since the program's start.
inline double uptime_s() { return double(godot::Time::get_singleton()->get_ticks_msec()) / 1000; }

} // namespace clocks
