#include "engine/core/registration.h"
#include "engine/core/startup.h"
#include "src/game/models.h"
#include "src/game/models/merging.h"
#include "src/game/viewer_table.h"
#include "src/library_entry.h"

#include <benchmark/benchmark.h>

static void start() {
    static const bool started = [] {
        engine::CoreOptions options;
        options.project = SOWBROOK_SOURCE_DIR "/project";
        options.user_data = "/tmp/sowbrook_bench";
        options.log_file = false;
        engine::start_core(options);
        engine::register_scene_classes();
        engine::register_render_classes();
        engine::register_gui_classes();
        engine::register_audio_classes();
        engine::register_net_classes();
        init(MODULE_INITIALIZATION_LEVEL_SCENE);
        return true;
    }();
    (void)started;
}

// A model that is new to the farm must be baked within a frame's spare time.
static void largest_model_baked(benchmark::State &state) {
    start();
    const ViewerRow *largest = nullptr;
    size_t most = 0;
    for (const ViewerTable *table = ViewerTable::first; table; table = table->next)
        for (int i = 0; i < table->count; i++) {
            Node3D *model = table->rows[i].build();
            const size_t parts = mesh_parts(model).size();
            memdelete(model);
            if (parts <= most) continue;
            most = parts;
            largest = &table->rows[i];
        }
    const Callable builder = Models::fn_node(largest->build);
    const String key = largest->key ? largest->key : largest->name;
    for (auto _ : state) {
        memdelete(Models::baked(key, builder));
        Models::store->baked.clear();
    }
    state.SetLabel(std::string(largest->name) + ", " + std::to_string(most) + " parts");
}
BENCHMARK(largest_model_baked)->Unit(benchmark::kMillisecond);

static void person_built(benchmark::State &state) {
    start();
    for (auto _ : state) memdelete(Models::person(Dictionary()));
}
BENCHMARK(person_built)->Unit(benchmark::kMicrosecond);

static void customer_comes(benchmark::State &state) {
    start();
    Dictionary look;
    look["shirt"] = Color(1, 0, 0);
    for (auto _ : state) {
        memdelete(Models::person_rigged(look));
        Models::sync_poses();
    }
}
BENCHMARK(customer_comes)->Unit(benchmark::kMicrosecond);

static void herd_stands_still(benchmark::State &state) {
    start();
    std::vector<Node3D *> herd;
    for (int i = 0; i < 200; i++)
        herd.push_back(Models::rig_single("rig_milk", Models::builder([] { return Models::cow("ffffff", "212121"); })));
    for (auto _ : state) Models::sync_poses();
    for (Node3D *cow : herd) memdelete(cow);
    Models::sync_poses();
}
BENCHMARK(herd_stands_still)->Unit(benchmark::kMicrosecond);
