#pragma once

#include <godot_cpp/core/class_db.hpp>

namespace godot {

class Time : public Object {
    GDCLASS(Time, Object)

protected:
    static void _bind_methods();

public:
    static Time *get_singleton();

    // Real time since the start of the program: goes on during pauses and ignores the time scale.
    uint64_t get_ticks_msec() const;
    uint64_t get_ticks_usec() const;

    double get_unix_time_from_system() const;                                               // UTC
    String get_datetime_string_from_system(bool utc = false, bool use_space = false) const; // "YYYY-MM-DDTHH:MM:SS"
    String get_date_string_from_system(bool utc = false) const;
    String get_time_string_from_system(bool utc = false) const;
    Dictionary get_date_dict_from_system(bool utc = false) const; // "year", "month", "day", "weekday"
    Dictionary get_time_zone_from_system() const;                 // "bias" in minutes east of UTC, "name"

    // These ignore the time zone: dates and times are UTC.
    int64_t get_unix_time_from_datetime_dict(const Dictionary &datetime) const; // missing parts count as 0
    Dictionary get_date_dict_from_unix_time(int64_t unix_time) const;
    Dictionary get_time_dict_from_unix_time(int64_t unix_time) const; // "hour", "minute", "second"
};

} // namespace godot
