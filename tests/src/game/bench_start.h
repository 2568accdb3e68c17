#pragma once

#include "engine/core/registration.h"
#include "engine/core/startup.h"
#include "src/library_entry.h"

#include <ctime>

// The processor time of this thread: other programs and waiting don't count.
inline double busy_s() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) + double(time.tv_nsec) * 1e-9;
}

// Once for all benchmarks of the program: the game's classes, and the real project's files.
inline void start_game() {
    static const bool started = [] {
        engine::CoreOptions options;
        options.project = SOWBROOK_SOURCE_DIR "/project";
        options.user_data = "/tmp/sowbrook_bench";
        options.log_file = false;
        engine::start_core(options);
        engine::register_classes_above_core();
        init(MODULE_INITIALIZATION_LEVEL_SCENE);
        return true;
    }();
    (void)started;
}
