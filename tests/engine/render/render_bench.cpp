#include "stage.h"

#include <engine/render/silent_driver.h>
#include <engine/scene/frame_hooks.h>

#include <benchmark/benchmark.h>

// What drawing costs the processor, apart from the graphics driver.

using namespace stage;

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
