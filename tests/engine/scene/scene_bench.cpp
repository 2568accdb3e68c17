// What nodes cost: beside plain C++ objects, and per frame.

#include "engine/core/registration.h"
#include "engine/core/startup.h"

#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>

#include <benchmark/benchmark.h>
#include <chrono>
#include <memory>

using namespace godot;

namespace {

class Goods : public Node3D {
    GDCLASS(Goods, Node3D)

protected:
    static void _bind_methods() {}

public:
    Goods() { set_process(false); }
    void _ready() override { set_process(false); }
    void _process(double delta) override { set_position(get_position() + Vector3(float(delta), 0, 0)); }
};

struct Farm {
    SceneTree *tree;
    Farm() {
        if (!ClassDB::class_exists("Node")) {
            engine::start_core({.log_file = false});
            engine::register_scene_classes();
        }
        tree = memnew(SceneTree);
        tree->_start();
    }
    ~Farm() { memdelete(tree); }
    Node *root() const { return tree->get_root(); }
};

double seconds_since(std::chrono::steady_clock::time_point start) {
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// The same in plain C++: an object with a virtual destructor and room for a transform, held by its parent.
struct Plain {
    virtual ~Plain() = default;
    std::vector<std::unique_ptr<Plain>> children;
    float transform[12] = {}, global[12] = {};
};

void create_and_free(benchmark::State &state) {
    Farm farm;
    const int count = int(state.range(0));
    double ours = 0, plain = 0;
    for (auto _ : state) {
        auto start = std::chrono::steady_clock::now();
        Node *field = memnew(Node);
        farm.root()->add_child(field);
        for (int i = 0; i < count; i++) field->add_child(memnew(Node3D));
        memdelete(field);
        const double time = seconds_since(start);
        state.SetIterationTime(time);
        ours += time;

        start = std::chrono::steady_clock::now();
        auto parent = std::make_unique<Plain>();
        for (int i = 0; i < count; i++) parent->children.push_back(std::make_unique<Plain>());
        benchmark::DoNotOptimize(parent.get());
        parent.reset();
        plain += seconds_since(start);
    }
    state.counters["ratio"] = ours / plain;
    state.counters["ns_each"] = ours / double(state.iterations()) / count * 1e9;
}
BENCHMARK(create_and_free)->Arg(100000)->UseManualTime()->Unit(benchmark::kMillisecond);

void frame_with_idle_nodes(benchmark::State &state) {
    Farm farm;
    for (int i = 0; i < state.range(0); i++) farm.root()->add_child(memnew(Goods));
    farm.tree->_run_frame(1.0 / 60);
    for (auto _ : state) farm.tree->_run_frame(1.0 / 60);
}
BENCHMARK(frame_with_idle_nodes)->Arg(0)->Arg(20000)->Arg(40000)->Unit(benchmark::kMicrosecond);

// Each moves, and the places of its ten parts are read.
void frame_with_moving_nodes(benchmark::State &state) {
    Farm farm;
    std::vector<Node3D *> parts;
    for (int i = 0; i < state.range(0); i++) {
        Goods *walker = memnew(Goods);
        farm.root()->add_child(walker);
        walker->set_process(true);
        for (int k = 0; k < 10; k++) {
            parts.push_back(memnew(Node3D));
            (k < 5 ? static_cast<Node3D *>(walker) : parts[parts.size() - 5])->add_child(parts.back());
        }
    }
    for (auto _ : state) {
        farm.tree->_run_frame(1.0 / 60);
        float sum = 0;
        for (const Node3D *part : parts) sum += part->get_global_position().x;
        benchmark::DoNotOptimize(sum);
    }
}
BENCHMARK(frame_with_moving_nodes)->Arg(300)->Arg(600)->Unit(benchmark::kMicrosecond);

// Of 10,000 goods, some wake and some fall asleep between two frames; 1,000 are awake.
void flip_processing(benchmark::State &state) {
    Farm farm;
    std::vector<Goods *> goods;
    for (int i = 0; i < 10000; i++) {
        goods.push_back(memnew(Goods));
        farm.root()->add_child(goods.back());
    }
    const size_t flips = size_t(state.range(0));
    size_t at = 0;
    for (size_t i = 0; i < 1000; i++) goods[i]->set_process(true);
    for (auto _ : state) {
        for (size_t i = 0; i < flips; i++, at++) {
            goods[at * 7 % 10000]->set_process(false);
            goods[(at * 7 + 7000) % 10000]->set_process(true);
        }
        farm.tree->_run_frame(1.0 / 60);
    }
}
BENCHMARK(flip_processing)->Arg(0)->Arg(300)->Arg(600)->Unit(benchmark::kMicrosecond);

} // namespace
