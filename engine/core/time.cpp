/*
 * Tells the time since the program started and the calendar date, from clocks that can be stopped,
 * skipped forward and set ahead. The ticks and the date both pass through now(), which takes the
 * held moment or the real one and adds the skipped time; date() then adds its own offset. The
 * offsets are atomic and shared by the whole program. Text and dictionaries are made from a
 * std::tm in UTC or local time.
 */
#include "engine/core/clocks.h"
#include "engine/core/service.h"

#include <godot_cpp/classes/time.hpp>

#include <atomic>
#include <chrono>
#include <cmath>
#include <ctime>

// Skipped time adds up and moves both clocks, while the second offset is replaced by each call and
// moves only the date.
static std::atomic<int64_t> skipped_ns = 0, date_ahead_ns = 0;
template <typename Clock> static std::atomic<typename Clock::rep> held_at = 0; // when the clock was stopped; 0: it runs

// Negative input counts as 0, so skipping can't turn the ticks back.
void engine::skip_time(double seconds) { skipped_ns += std::llround(std::max(seconds, 0.0) * 1e9); }

void engine::set_clock_ahead(double seconds) { date_ahead_ns = std::llround(seconds * 1e9); }

template <typename Clock> static void hold(bool on) {
    // Holding again while held moves the stopped moment up to the present. After release the clock
    // jumps to the real time, as the pause isn't subtracted.
    held_at<Clock> = on ? Clock::now().time_since_epoch().count() : 0;
}

void engine::hold_clocks(bool on) {
    hold<std::chrono::steady_clock>(on);
    hold<std::chrono::system_clock>(on);
}

namespace godot {

namespace {

const std::chrono::steady_clock::time_point start = std::chrono::steady_clock::now();

template <typename Clock> auto now() {
    // Read once, so that the test and the use see the same value. Skipped time still moves a held
    // clock.
    const typename Clock::rep held = held_at<Clock>;
    return (held ? typename Clock::time_point(typename Clock::duration(held)) : Clock::now()) +
           std::chrono::nanoseconds(skipped_ns);
}
auto date() { return now<std::chrono::system_clock>() + std::chrono::nanoseconds(date_ahead_ns); }

std::tm broken_down(std::time_t time, bool utc) {
    std::tm parts{};
    if (utc)
        gmtime_r(&time, &parts);
    else
        localtime_r(&time, &parts);
    return parts;
}
std::tm system_now(bool utc) { return broken_down(std::chrono::system_clock::to_time_t(date()), utc); }

String formatted(const std::tm &time, const char *format) {
    char text[64];
    std::strftime(text, sizeof text, format, &time);
    return text;
}

Dictionary date_of(const std::tm &time) {
    Dictionary result;
    // std::tm counts years from 1900 and months from 0, but weekdays from 0 for Sunday, which
    // stays as it is.
    result["year"] = time.tm_year + 1900;
    result["month"] = time.tm_mon + 1;
    result["day"] = time.tm_mday;
    result["weekday"] = time.tm_wday;
    return result;
}
Dictionary time_of(const std::tm &time) {
    Dictionary result;
    result["hour"] = time.tm_hour;
    result["minute"] = time.tm_min;
    result["second"] = time.tm_sec;
    return result;
}

} // namespace

Time *Time::get_singleton() { return engine::Service<Time>::get(); }

void Time::_bind_methods() {
    ClassDB::bind_method(D_METHOD("get_ticks_msec"), &Time::get_ticks_msec);
    ClassDB::bind_method(D_METHOD("get_ticks_usec"), &Time::get_ticks_usec);
    ClassDB::bind_method(D_METHOD("get_unix_time_from_system"), &Time::get_unix_time_from_system);
}

uint64_t Time::get_ticks_usec() const {
    using namespace std::chrono;
    return uint64_t(duration_cast<microseconds>(now<steady_clock>() - start).count());
}
uint64_t Time::get_ticks_msec() const { return get_ticks_usec() / 1000; }

double Time::get_unix_time_from_system() const {
    using namespace std::chrono;
    return duration<double>(date().time_since_epoch()).count();
}

String Time::get_datetime_string_from_system(bool utc, bool use_space) const {
    return formatted(system_now(utc), use_space ? "%Y-%m-%d %H:%M:%S" : "%Y-%m-%dT%H:%M:%S");
}
String Time::get_date_string_from_system(bool utc) const { return formatted(system_now(utc), "%Y-%m-%d"); }
String Time::get_time_string_from_system(bool utc) const { return formatted(system_now(utc), "%H:%M:%S"); }
Dictionary Time::get_date_dict_from_system(bool utc) const { return date_of(system_now(utc)); }

Dictionary Time::get_time_zone_from_system() const {
    const std::tm local = system_now(false);
    Dictionary zone;
    // Minutes east of UTC: an offset of 19800 seconds gives 330.
    zone["bias"] = int64_t(local.tm_gmtoff / 60);
    zone["name"] = local.tm_zone;
    return zone;
}

int64_t Time::get_unix_time_from_datetime_dict(const Dictionary &datetime) const {
    // Missing parts fall back to the start of 1970, so a year alone means midnight on its first of
    // January.
    auto part = [&](const Variant &name, int fallback) { return int(datetime.get(name, fallback)); };
    const std::chrono::year_month_day date{std::chrono::year(part("year", 1970)),
                                           std::chrono::month(unsigned(part("month", 1))),
                                           std::chrono::day(unsigned(part("day", 1)))};
    ERR_FAIL_COND_V_MSG(datetime.is_empty() || !date.ok(), 0, "There is no such date.");
    const std::chrono::seconds midnight = std::chrono::sys_days(date).time_since_epoch();
    // The parts are taken as UTC, and only the date is checked: hour 25 runs into the next day.
    // The second of January 1970 at 01:00 gives 86400 + 3600 = 90000.
    return midnight.count() + part("hour", 0) * 3600 + part("minute", 0) * 60 + part("second", 0);
}
Dictionary Time::get_date_dict_from_unix_time(int64_t unix_time) const { return date_of(broken_down(unix_time, true)); }
Dictionary Time::get_time_dict_from_unix_time(int64_t unix_time) const { return time_of(broken_down(unix_time, true)); }

} // namespace godot
