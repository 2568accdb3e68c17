#include "full_farm.h"

#include <engine/render/silent_driver.h>
#include <engine/scene/frame_hooks.h>

#include <benchmark/benchmark.h>

// What a frame of a full farm costs the processor, apart from the graphics driver: OpenGL's entry points are swapped
// for empty ones once everything lies on the card.

using namespace stage;

// A whole frame: everybody walks, the interface counts, layout, both kinds of drawing.
static void farm_frame(benchmark::State &state) {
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

// Models at rest, of which few are in view.
static void resting_models(benchmark::State &state) {
    Stage stage;
    Ref<Material> white = paint(Color(1, 1, 1));
    engine::Geometry shape;
    shape.add_surface(quad(), white);
    for (int i = 0; i < state.range(0); i++) {
        auto *model = memnew(Drawn(quad(), white, Vector3(float(i % 100) * 5 + 20, 0, float(i / 100) * 5)));
        model->_get_instance().draw(&shape);
        stage.add(model);
    }
    stage.draw();
    engine::SilentDriver silent;
    for (auto _ : state) engine::frame_hooks.draw();
}
BENCHMARK(resting_models)->Arg(0)->Arg(5000)->Arg(10000)->Arg(20000)->Unit(benchmark::kMicrosecond);
