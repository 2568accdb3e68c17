// The full farm's speed beside its aims. Each part has a process of its own, which begins at the title with cold caches
// and a copy of the same saved farm.

#include "src/game/world.h"
#include "tools/speed/parts.h"
#include "tools/speed/report.h"
#include "tools/speed/timed_game.h"

#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>

namespace fs = std::filesystem;

static constexpr double PLAYED_S = 180; // before the farm is saved: goods and cash lie about by then

// clang-format off
static constexpr struct Part {
    // Also names the part's folder in the scratch folder, so it must be unique and must not be
    // "full".
    const char *name;
    const char *heading;
    void (*measure)(TimedGame &);
    bool is_long = false; // runs only when named
} PARTS[] = {
    {"frames",    "A frame in the busiest area",                  measure_frames},
    {"crowded",   "The same, doubled in view as well",            measure_crowded_frames},
    {"autosave",  "The frame of the autosave",                    measure_autosave},
    {"purchases", "The dearest frame of a purchase",              measure_purchases},
    {"panels",    "The dearest frame of opening a panel",         measure_panels},
    {"loading",   "From PLAY to a standing farm",                 measure_loading},
    {"rounds",    "Memory over rounds of menu and back",          measure_rounds},
    {"calls",     "Draw calls in the busiest view",               measure_draw_calls},
    {"growth",    "Every purchase from a new farm to a full one", measure_growth, true},
    {"hours",     "Memory over ten hours of game time",           measure_ten_hours, true},
};
// clang-format on

static void print_help() {
    std::puts("farm_speed [--details] [--slow=MS] [--farm=FOLDER] [PART...]    without a part: all but the long ones\n"
              "  --slow     tell when dearer frames were, for `perf record -k mono`\n"
              "  --farm     keep the saved farm there for the next run");
    for (const Part &part : PARTS)
        std::printf("  %-10s %s%s\n", part.name, part.heading, part.is_long ? " (long)" : "");
}

// False: it has crashed.
static bool in_own_process(const std::function<void()> &work) {
    // The child takes its caches, statics and engine with it when it ends. The parent never makes
    // a TimedGame itself, so each child starts without traces of an earlier part.
    const pid_t child = fork();
    if (child == 0) {
        work();
        // Unlike exit, this runs no exit handlers and flushes no stdio buffers inherited from the
        // parent.
        _exit(0);
    }
    // Stays -1 if waitpid fails, which then counts as a crash. Zero comes only from a normal end
    // with exit code 0; a signal gives another value.
    int status = -1;
    waitpid(child, &status, 0);
    return status == 0;
}

// Must run in a child process, since it makes a TimedGame. Its folder then holds the save from
// which every part gets its copy.
static void save_full_farm(const fs::path &folder) {
    TimedGame game(folder, {"--maxfarm", "--nodaily"});
    game.press_play();
    game.run(PLAYED_S);
    game.farm().save_now();
}

static bool measure(const Part &part, const fs::path &full_farm, const fs::path &folder) {
    fs::create_directories(folder);
    // Each part plays on a copy, so what it saves changes neither the full farm nor the start of
    // the next part.
    fs::copy(full_farm, folder, fs::copy_options::recursive);
    report::heading(part.heading);
    return in_own_process([&] {
        TimedGame game(folder, {"--nodaily", "--sound", "--away=0"});
        part.measure(game);
    });
}

// Takes it out of the arguments.
static std::string value_of(const std::string &option, std::vector<std::string> &arguments, const std::string &usual) {
    const auto given =
        std::ranges::find_if(arguments, [&](const std::string &word) { return word.starts_with(option); });
    if (given == arguments.end()) return usual;
    // Copied before the erase, which invalidates the iterator. "--slow=20" with the option
    // "--slow=" gives "20".
    const std::string value = given->substr(option.size());
    arguments.erase(given);
    return value;
}

int main(int count, char **arguments) {
    std::vector<std::string> names(arguments + 1, arguments + count);
    // erase returns how many words it removed, so this is both the answer and the removal; what is
    // left in the end should be names of parts.
    const bool with_details = std::erase(names, "--details");
    const fs::path scratch = fs::temp_directory_path() / ("farm_speed_" + std::to_string(getpid()));
    const fs::path full_farm = value_of("--farm=", names, scratch / "full");
    // atof reads "inf" as infinity, which no frame exceeds. Set before any fork, so the children
    // inherit it.
    TimedGame::slow_ms = std::atof(value_of("--slow=", names, "inf").c_str());
    std::vector<Part> chosen;
    for (const Part &part : PARTS)
        if (names.empty() ? !part.is_long : std::ranges::count(names, part.name)) chosen.push_back(part);
    // An unknown word chooses nothing: "frames nosuch" gives 1 part for 2 names. A name given
    // twice ends here as well. names can't be empty here, so names[0] exists.
    if (chosen.size() < names.size()) {
        print_help();
        return names[0] == "--help" ? 0 : 2;
    }

    // Opened before the first fork, so that every child writes to the same table.
    report::open(with_details);
    // A farm kept from an earlier run is used again if its save.json is there; otherwise a child
    // plays and saves one.
    bool ran = fs::exists(full_farm / "save.json") || in_own_process([&] { save_full_farm(full_farm); });
    // After a crash the remaining parts are skipped, but the scratch folder is still removed.
    for (const Part &part : chosen) ran = ran && measure(part, full_farm, scratch / part.name);
    fs::remove_all(scratch);
    if (!ran) std::fputs("farm_speed: the game has crashed\n", stderr);
    return ran ? 0 : 1;
}
