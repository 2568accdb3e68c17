#include "engine/render/gl_context.h"
#include "engine/render/silent_driver.h"
#include "engine/scene/frame_hooks.h"
#include "src/game/advisor.h"
#include "src/game/dev/panel_tour.h"
#include "src/game/hud.h"
#include "src/game/net.h"
#include "src/game/save.h"
#include "src/game/sfx.h"
#include "src/game/world.h"
#include "tests/src/game/bench_start.h"

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>

#include <benchmark/benchmark.h>

#include <ctime>

// Each panel on the full farm, which stands still: what opening it and the whole next frame cost the processor, apart
// from the graphics driver. "farm" is that frame alone. "first_ms" is the first time in a run, when letters and
// pictures are still to be made. A panel should take less than 16 ms.

static constexpr double FRAME_S = 1.0 / 60;

static double busy_s() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) + double(time.tv_nsec) * 1e-9;
}

static World *build_full_farm() {
    start_game();
    engine::make_offscreen_context();
    engine::headless = true;
    SceneTree *tree = memnew(SceneTree);
    Window *root = tree->get_root();
    root->set_size(Vector2i(720, 1560));
    tree->_start();
    for (Node *singleton : std::initializer_list<Node *>{memnew(Save), memnew(Sfx), memnew(Net)})
        root->add_child(singleton);
    Save::inst->data = Dictionary();
    World::max_all = true;
    World *farm = memnew(World);
    root->add_child(farm);
    while (!farm->build_step()) {
    }
    PanelTour::furnish(*farm);
    for (int i = 0; i < 600; i++) tree->_run_frame(1.0 / 30); // until the adviser has something to say
    farm->set_process_mode(Node::PROCESS_MODE_DISABLED);
    engine::headless = false;
    for (int i = 0; i < 3; i++) tree->_run_frame(FRAME_S);
    return farm;
}

static World *full_farm() {
    static World *farm = build_full_farm();
    return farm;
}

// The HUD's share of a frame in which nothing happens, with what the world and the gifts hand it in each.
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

static void open_panel(benchmark::State &state, const PanelTour::Stop &stop) {
    World *farm = full_farm();
    static std::map<const PanelTour::Stop *, double> first_ms;
    engine::SilentDriver silent;
    for (auto _ : state) {
        const double began = busy_s();
        stop.open(*farm->hud);
        farm->get_tree()->_run_frame(FRAME_S);
        const double seconds = busy_s() - began;
        state.SetIterationTime(seconds);
        first_ms.try_emplace(&stop, seconds * 1000);
        farm->hud->_clear_overlay();
        farm->hud->_set_menu(false);
        farm->get_tree()->_run_frame(FRAME_S);
    }
    state.counters["first_ms"] = first_ms[&stop];
}

[[maybe_unused]] static const bool REGISTERED = [] {
    for (const PanelTour::Stop &stop : PanelTour::stops())
        benchmark::RegisterBenchmark((std::string("open_panel/") + stop.name).c_str(), open_panel, std::cref(stop))
            ->UseManualTime()
            ->Iterations(20)
            ->Unit(benchmark::kMillisecond);
    return true;
}();
