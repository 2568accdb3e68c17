#include "src/game/clocks.h"

#include <cmath>
#include <ctime>
#include <optional>

static constexpr double SMALL_STEP_S = 60, BELIEVED_AFTER_S = 30;

// How long the device has slept, where its ticks leave that out.
static double slept_s() {
#ifdef CLOCK_BOOTTIME
    timespec all{}, awake{};
    clock_gettime(CLOCK_MONOTONIC, &awake);
    clock_gettime(CLOCK_BOOTTIME, &all);
    return double(all.tv_sec - awake.tv_sec) + double(all.tv_nsec - awake.tv_nsec) / 1e9;
#else
    return 0;
#endif
}

double clocks::date_s() {
    static std::optional<double> believed; // the date when the device's ticks began
    static double told = 0, told_since = 0;
    const double awake_s = uptime_s() + slept_s();
    const double now_told = godot::Time::get_singleton()->get_unix_time_from_system() - awake_s;
    if (std::abs(now_told - told) > SMALL_STEP_S) told_since = awake_s;
    told = now_told;
    if (!believed || std::abs(told - *believed) <= SMALL_STEP_S || awake_s - told_since > BELIEVED_AFTER_S)
        believed = told;
    return *believed + awake_s;
}

int64_t clocks::local_date_s() {
    const int64_t zone_min = godot::Time::get_singleton()->get_time_zone_from_system().get("bias", 0);
    return whole_date_s() + zone_min * 60;
}
