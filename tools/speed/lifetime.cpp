// Loading the farm, and what stays in memory.

#include "engine/core/monitors.h"
#include "src/game/farm_data.h"
#include "src/game/world.h"
#include "tools/speed/parts.h"
#include "tools/speed/report.h"
#include "tools/speed/timed_game.h"

#include <malloc.h>

static constexpr double FIRST_LOAD_AIM_S = 1.5, SECOND_LOAD_AIM_S = .7, LOADING_FRAME_AIM_MS = 50;
static constexpr double MEMORY_AIM_MB = 300, LEVEL_AIM_PERCENT = 3; // more than it was halfway
static constexpr int ROUNDS = 20, HOURS = 10;
static constexpr int FEWEST_FRAMES_A_SECOND = 8; // with fewer, the game's time would fall behind
static constexpr double STAY_S = 5, MINUTE_S = 60;

static void report_load(TimedGame &game, const char *time, double aim_s) {
    const Frames frames = game.press_play();
    for (size_t i = 0; i < frames.ms.size(); i++) report::detail(vformat("frame %d", int64_t(i)), frames.ms[i], "ms");
    report::figure(vformat("the %s time, %d frames", time, int64_t(frames.ms.size())), frames.sum() / 1000, "s", aim_s);
    report::figure("its longest frame", frames.longest(), "ms", LOADING_FRAME_AIM_MS);
}

void measure_loading(TimedGame &game) {
    report_load(game, "first", FIRST_LOAD_AIM_S);
    game.run(STAY_S);
    report::figure("back to the title: longest frame", game.go_to_menu().longest(), "ms");
    report_load(game, "second", SECOND_LOAD_AIM_S);
}

// What tells a leak from gaps in the heap, and from a farm whose piles are fuller.
static void report_contents() {
    const struct mallinfo2 heap = mallinfo2();
    report::detail("  in use on the heap", double(heap.uordblks + heap.hblkhd) / 1e6, "MB");
    report::detail("  nodes", double(engine::monitors().node_count), "");
    report::detail("  other objects", double(ObjectDB::get_object_count() - engine::monitors().node_count), "");
}

// Caches fill at first, so it is the second half that has to be level.
static void report_memory(const char *step, int steps, const std::function<void()> &take_step) {
    std::vector<double> after_mb;
    for (int i = 1; i <= steps; i++) {
        take_step();
        after_mb.push_back(TimedGame::memory_mb());
        report::detail(vformat("after %s %d", step, i), after_mb.back(), "MB");
        report_contents();
    }
    for (const int i : {1, steps / 2, steps})
        report::figure(vformat("after %s %d", step, i), after_mb[size_t(i - 1)], "MB");
    report::figure("at most", std::ranges::max(after_mb), "MB", MEMORY_AIM_MB);
    report::figure("growth in the second half", (after_mb.back() / after_mb[size_t(steps / 2 - 1)] - 1) * 100, "%",
                   LEVEL_AIM_PERCENT);
}

void measure_rounds(TimedGame &game) {
    game.press_play();
    report_memory("round", ROUNDS, [&] {
        game.go_to_menu();
        game.press_play();
        game.run(STAY_S);
    });
}

// The player looks at another area every minute.
void measure_ten_hours(TimedGame &game) {
    game.press_play();
    game.frames_a_second = FEWEST_FRAMES_A_SECOND;
    int64_t visits = 0;
    report_memory("hour", HOURS, [&] {
        for (int minute = 0; minute < 60; minute++) {
            game.farm().travel_to(Dictionary(FarmData::REGIONS()[visits++ % FarmData::REGIONS().size()])["id"]);
            game.run(MINUTE_S);
        }
    });
}
