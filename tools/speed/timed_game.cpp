/*
 * Runs the game inside the calling process and times its frames by the processor time of the
 * calling thread. The constructor starts the engine, puts the autoloads and the shell into a scene
 * tree and runs until the title stands. From then on everything passes through frame: run repeats
 * it, while press_play and go_to_menu send a button's signal in one frame and collect those that
 * follow. The farm can be reached only between press_play and go_to_menu.
 */
#include "tools/speed/timed_game.h"

#include "engine/core/clocks.h"
#include "engine/core/extension.h"
#include "engine/core/heap.h"
#include "engine/core/monitors.h"
#include "engine/core/registration.h"
#include "engine/core/startup.h"
#include "engine/program/scene_loader.h"
#include "engine/render/gl_context.h"
#include "src/game/hud.h"
#include "src/game/loading.h"
#include "src/game/main.h"
#include "src/game/world.h"
#include "src/library_entry.h"

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>

#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <ctime>
#include <fstream>
#include <numeric>

static constexpr double TITLE_STANDS_AFTER_S = 1;

double Frames::at_share(double share) const {
    // Sorts a copy, so ms keeps the order in which the frames ran. The index is rounded up: the
    // median of 10 values is ceil(.5 * 9) = 5, the sixth. Without frames the result is NAN, which
    // meets no aim in the report.
    std::vector<double> sorted = ms;
    std::ranges::sort(sorted);
    return sorted.empty() ? NAN : sorted[size_t(std::ceil(share * double(sorted.size() - 1)))];
}

double Frames::sum() const { return std::accumulate(ms.begin(), ms.end(), 0.0); }

static double clock_s(clockid_t clock) {
    timespec time{};
    clock_gettime(clock, &time);
    return double(time.tv_sec) + double(time.tv_nsec) * 1e-9;
}

TimedGame::TimedGame(const std::string &data_folder, const std::vector<std::string> &switches) {
    setenv("SDL_NO_SIGNAL_HANDLERS", "1", 1); // or the sound would swallow a Ctrl-C
    engine::prepare_heap();
    engine::start_core(
        {.user_arguments = switches, .project = SOWBROOK_PROJECT, .user_data = data_folder, .exported = true});
    engine::register_classes_above_core();
    engine::make_context_without_driver();
    engine::start_extension(mowstead_init);

    tree = memnew(SceneTree);
    resize(1280, 720);
    for (const auto &[name, path] : engine::settings_below("autoload/")) {
        // In the project's settings a leading * marks an autoload as a singleton; it isn't part of
        // the path.
        Node *singleton = engine::instantiate_scene(String(path).trim_prefix("*"));
        singleton->set_name(name);
        tree->get_root()->add_child(singleton);
    }
    shell = memnew(Main);
    tree->set_current_scene(shell);
    tree->get_root()->add_child(shell);
    tree->_start();
    run(TITLE_STANDS_AFTER_S);
}

double TimedGame::frame(const std::function<void()> &deed) {
    // Two clocks: the thread's processor time gives the cost, the monotonic one gives the real
    // time that skip_time needs and the moments told for slow frames.
    const double began_s = clock_s(CLOCK_MONOTONIC), busy_before_s = clock_s(CLOCK_THREAD_CPUTIME_ID);
    if (deed) deed();
    tree->_run_frame(1.0 / frames_a_second);
    const double ms = (clock_s(CLOCK_THREAD_CPUTIME_ID) - busy_before_s) * 1000, ended_s = clock_s(CLOCK_MONOTONIC);
    // Only the rest of the frame is skipped, since real time has already passed: of 16.7 ms at 60
    // frames a second, a frame that took 4 leaves 12.7.
    engine::skip_time(1.0 / frames_a_second - (ended_s - began_s));
    if (ms > slow_ms) std::fprintf(stderr, "Slow frame: %.1f ms at %.6f,%.6f\n", ms, began_s, ended_s);
    return ms;
}

Frames TimedGame::run(double seconds) {
    Frames frames;
    // Counts frames and not real time: a minute at 8 frames a second is 480 of them.
    for (int64_t left = std::llround(seconds * frames_a_second); left > 0; left--) frames.ms.push_back(frame());
    return frames;
}

bool TimedGame::is_loading() const {
    for (int i = 0; i < shell->host->get_child_count(); i++)
        if (Object::cast_to<Loading>(shell->host->get_child(i))) return true;
    return false;
}

Frames TimedGame::press_play() {
    // The signal is sent within the first frame, so what its handlers do is counted there. The
    // title must be on screen. Loading is over when the host has no Loading child left.
    Frames frames{{frame([this] { shell->screen->emit_signal("play_pressed"); })}};
    while (is_loading()) frames.ms.push_back(frame());
    return frames;
}

Frames TimedGame::go_to_menu() {
    Frames frames{{frame([this] { farm().hud->emit_signal("home_pressed"); })}};
    frames.add(run(TITLE_STANDS_AFTER_S));
    return frames;
}

// Valid only while the shell's screen is a World; on the title the cast gives null, so don't keep
// the reference beyond go_to_menu.
World &TimedGame::farm() const { return *Object::cast_to<World>(shell->screen); }

void TimedGame::resize(int width, int height) { tree->get_root()->_resized(Vector2i(width, height)); }

int TimedGame::draw_calls() { return int(engine::monitors().draw_calls); }

double TimedGame::memory_mb() {
    // statm begins with the mapped and then the resident pages; the first is read only to get past
    // it. 50,000 pages of 4096 bytes give 204.8 MB.
    double mapped_pages = 0, resident_pages = 0;
    std::ifstream("/proc/self/statm") >> mapped_pages >> resident_pages;
    return resident_pages * double(sysconf(_SC_PAGESIZE)) / 1e6;
}
