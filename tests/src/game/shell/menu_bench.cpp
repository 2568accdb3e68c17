#include "engine/render/gl_context.h"
#include "engine/render/silent_driver.h"
#include "engine/scene/frame_hooks.h"
#include "src/game/menu.h"
#include "src/game/models.h"
#include "src/game/save.h"
#include "src/game/title_scene.h"
#include "tests/src/game/bench_start.h"

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>

#include <benchmark/benchmark.h>

#include <chrono>

// The title screen in a window of 1280 x 720: what a frame costs the processor, apart from the graphics driver.

static SceneTree *open_title() {
    start_game();
    engine::make_offscreen_context();
    SceneTree *tree = memnew(SceneTree);
    tree->get_root()->set_size(Vector2i(1280, 720));
    tree->_start();
    tree->get_root()->add_child(memnew(Save));
    Save::inst->name = "SAM";
    return tree;
}

static void title_frame(benchmark::State &state) {
    using Clock = std::chrono::steady_clock;
    static double opening_ms, longest_ms = 0; // while its pieces are built, one a frame
    static SceneTree *tree = [] {
        SceneTree *made = open_title();
        const Clock::time_point opened = Clock::now();
        made->get_root()->add_child(memnew(Menu));
        opening_ms = std::chrono::duration<double, std::milli>(Clock::now() - opened).count();
        engine::headless = true; // the drivers that draw on the processor would be the slowest of all
        for (int i = 0; i < 20; i++) {
            const Clock::time_point start = Clock::now();
            made->_run_frame(1.0 / 60);
            longest_ms = std::max(longest_ms, std::chrono::duration<double, std::milli>(Clock::now() - start).count());
        }
        engine::headless = false;
        for (int i = 0; i < 3; i++) made->_run_frame(1.0 / 60);
        return made;
    }();
    engine::SilentDriver silent;
    for (auto _ : state) tree->_run_frame(1.0 / 60);
    state.counters["opening_ms"] = opening_ms;
    state.counters["longest_at_start_ms"] = longest_ms;
}
BENCHMARK(title_frame)->Unit(benchmark::kMicrosecond);
