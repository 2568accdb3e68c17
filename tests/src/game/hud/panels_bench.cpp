#include "engine/render/silent_driver.h"
#include "engine/scene/frame_hooks.h"
#include "src/game/advisor.h"
#include "src/game/dev/panel_tour.h"
#include "src/game/hud.h"
#include "src/game/icons.h"
#include "src/game/net.h"
#include "src/game/save.h"
#include "src/game/world.h"
#include "tests/src/game/bench_start.h"

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>

#include <benchmark/benchmark.h>

// Each panel on the full farm, which stands still: what opening it and the whole next frame cost the processor, apart
// from the graphics driver. "farm" is that frame alone. "first_ms" is the first time in a run, when letters and
// pictures are still to be made, and "pictures_ms" the dearest of the frames after that, in which they are made. A
// panel should take less than 16 ms.

static constexpr double FRAME_S = 1.0 / 60;

static World *build_full_farm() {
    SceneTree *tree = start_tree();
    Window *root = tree->get_root();
    Save::inst->data = Dictionary();
    World::max_all = true;
    World *farm = memnew(World);
    root->add_child(farm);
    while (!farm->build_step()) {
    }
    PanelTour::furnish(*farm);
    for (int i = 0; i < 600; i++) tree->_run_frame(1.0 / 30);
    for (int i = 0; i < 40; i++) farm->advisor->_scan(); // until it has all its alerts
    farm->set_process_mode(Node::PROCESS_MODE_DISABLED);
    engine::headless = false;
    for (int i = 0; i < 3; i++) tree->_run_frame(FRAME_S);
    return farm;
}

static World *full_farm() {
    static World *farm = build_full_farm();
    return farm;
}

// The HUD's share of a frame in which nothing happens, with what the world and the gifts pass to it in every frame.
static void quiet_hud(benchmark::State &state) {
    Hud *hud = full_farm()->hud;
    engine::headless = true;
    for (int i = 0; i < 1800; i++) hud->get_tree()->_run_frame(FRAME_S); // the last toast goes
    engine::headless = false;
    const Dictionary no_gift;
    for (auto _ : state) {
        hud->set_money(full_farm()->money);
        hud->set_gift(0, 600, no_gift);
        hud->_process(FRAME_S);
    }
}
BENCHMARK(quiet_hud)->Iterations(6000)->Unit(benchmark::kMicrosecond);

// Every two seconds. "alerts" is how many there are; each is built anew after a purchase.
static void adviser_scan(benchmark::State &state, bool after_purchase) {
    World *farm = full_farm();
    for (auto _ : state) {
        farm->buys += after_purchase;
        farm->advisor->_scan();
    }
    state.counters["alerts"] = double(farm->advisor->alerts.size());
}
BENCHMARK_CAPTURE(adviser_scan, usual, false)->Iterations(100)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(adviser_scan, after_purchase, true)->Iterations(100)->Unit(benchmark::kMicrosecond);

static double timed_ms(const std::function<void()> &work) {
    const double began = busy_s();
    work();
    return (busy_s() - began) * 1000;
}

// Returns the time of the slowest frame.
static double make_pictures(SceneTree *tree) {
    double worst_ms = 0;
    while (Icons::_inst && (Icons::_inst->busy || !Icons::_inst->queue.is_empty()))
        worst_ms = std::max(worst_ms, timed_ms([tree] { tree->_run_frame(FRAME_S); }));
    return worst_ms;
}

static void open_panel(benchmark::State &state, const PanelTour::Stop &stop) {
    World *farm = full_farm();
    SceneTree *tree = farm->get_tree();
    engine::SilentDriver silent;
    make_pictures(tree); // what the farm asked for is not this panel's cost
    for (auto _ : state) {
        const double ms = timed_ms([&] {
            stop.open(*farm->hud);
            tree->_run_frame(FRAME_S);
        });
        state.SetIterationTime(ms / 1000);
        if (state.counters.try_emplace("first_ms", ms).second) state.counters["pictures_ms"] = make_pictures(tree);
        PanelTour::tidy_up(*farm->hud);
        tree->_run_frame(FRAME_S);
    }
}

[[maybe_unused]] static const bool REGISTERED = [] {
    for (const PanelTour::Stop &stop : PanelTour::stops())
        benchmark::RegisterBenchmark((std::string("open_panel/") + stop.name).c_str(), open_panel, std::cref(stop))
            ->UseManualTime()
            ->Iterations(20)
            ->Unit(benchmark::kMillisecond);
    return true;
}();
