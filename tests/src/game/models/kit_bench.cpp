#include "src/game/buildings.h"
#include "src/game/models.h"
#include "src/game/models/kit/merging.h"
#include "src/game/models/kit/viewer_table.h"
#include "tests/src/game/bench_start.h"

#include <benchmark/benchmark.h>

// A model that is new to the farm must be baked within a frame's spare time.
// Each round is a first time: no shape and no material is known yet.
static void forget_models() {
    Models::store->baked.clear();
    Models::store->prims.clear();
    Models::store->mats.clear();
}

static void largest_factory_baked(benchmark::State &state) {
    start_game();
    Array products = Buildings::LOOK().keys();
    products.append_array(Array{"juice", "blanket", "breakfast", "coffee"});
    String largest;
    size_t most = 0;
    for (const String product : products) {
        Node3D *factory = Buildings::factory("8d6e63", "FACTORY", product);
        const size_t parts = mesh_parts(factory).size();
        memdelete(factory);
        if (parts <= most) continue;
        most = parts;
        largest = product;
    }
    for (auto _ : state) {
        forget_models();
        memdelete(Models::flatten(Buildings::factory("8d6e63", "FACTORY", largest), "machine_" + largest));
    }
    state.SetLabel(std::string(largest.utf8().get_data()) + ", " + std::to_string(most) + " parts");
}
BENCHMARK(largest_factory_baked)->Unit(benchmark::kMillisecond);

static void largest_model_baked(benchmark::State &state) {
    start_game();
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
        forget_models();
        memdelete(Models::baked(key, builder));
    }
    state.SetLabel(std::string(largest->name) + ", " + std::to_string(most) + " parts");
}
BENCHMARK(largest_model_baked)->Unit(benchmark::kMillisecond);

static void person_built(benchmark::State &state) {
    start_game();
    for (auto _ : state) memdelete(Models::person(Dictionary()));
}
BENCHMARK(person_built)->Unit(benchmark::kMicrosecond);

static void customer_comes(benchmark::State &state) {
    start_game();
    Dictionary look;
    look["shirt"] = Color(1, 0, 0);
    for (auto _ : state) {
        memdelete(Models::person_rigged(look));
        Models::sync_poses();
    }
}
BENCHMARK(customer_comes)->Unit(benchmark::kMicrosecond);

static void herd_stands_still(benchmark::State &state) {
    start_game();
    std::vector<Node3D *> herd;
    for (int i = 0; i < 200; i++)
        herd.push_back(Models::rig_single("rig_milk", Models::builder([] { return Models::cow("ffffff", "212121"); })));
    for (auto _ : state) Models::sync_poses();
    for (Node3D *cow : herd) memdelete(cow);
    Models::sync_poses();
}
BENCHMARK(herd_stands_still)->Unit(benchmark::kMicrosecond);
