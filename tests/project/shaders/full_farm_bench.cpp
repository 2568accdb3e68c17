#include "full_farm.h"

#include <engine/render/silent_driver.h>

#include <benchmark/benchmark.h>

// What a frame of a full farm costs the processor, apart from the graphics driver: OpenGL's entry points are swapped
// for empty ones once everything lies on the card.

using namespace stage;

// A whole frame: everybody walks, the interface counts, layout, both kinds of drawing.
static void farm_frame(benchmark::State &state) {
    open_project();
    FullFarm farm(
        {int(state.range(0)), int(state.range(1)), int(state.range(2)), int(state.range(3)), int(state.range(4))});
    for (int i = 0; i < 3; i++) {
        farm.live();
        tree()._run_frame(1.0 / 60);
    }
    engine::SilentDriver silent;
    for (auto _ : state) {
        farm.live();
        tree()._run_frame(1.0 / 60);
    }
    state.counters["calls"] = double(engine::monitors().draw_calls);
    state.counters["nodes"] = double(tree().get_node_count());
}
BENCHMARK(farm_frame)
    ->ArgNames({"goods", "tufts", "people", "labels", "rows"})
    ->Args({5000, 24160, 300, 40, 40})
    ->Args({10000, 24160, 300, 40, 40})
    ->Args({5000, 48320, 300, 40, 40})
    ->Args({5000, 24160, 600, 40, 40})
    ->Args({5000, 24160, 300, 80, 40})
    ->Args({5000, 24160, 300, 40, 80})
    ->Args({10000, 48320, 600, 80, 80})
    ->Unit(benchmark::kMicrosecond);
