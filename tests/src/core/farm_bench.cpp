// A whole farm without a window: what a frame costs the processor, and where.
//
//   core_test_bench --benchmark_filter=frame    median and worst of a minute, for the farm and for one twice as long
//   core_test_bench --benchmark_filter=parts    the same minute, split by who has worked

#include "tests/src/core/stand_ins.h"

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <algorithm>
#include <benchmark/benchmark.h>
#include <ctime>

namespace {

constexpr float STEP = 1 / 60.0f;

double processor_ms() {
    timespec now;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return double(now.tv_sec) * 1e3 + double(now.tv_nsec) * 1e-6;
}

float random_between(float a, float b) { return float(UtilityFunctions::randf_range(a, b)); }

// Staff that drives itself: from one place of its area to the next.
class Stroller : public FarmWalker {
    GDCLASS(Stroller, FarmWalker)

protected:
    static void _bind_methods() {}

public:
    Rect2 area;
    void _process(double delta) override {
        float dt = lod(float(delta));
        if (dt == 0 || rest_step(dt)) return;
        if (arrived())
            walk_to({Vector3(random_between(area.position.x, area.position.x + area.size.x), 0,
                             random_between(area.position.y, area.position.y + area.size.y))});
        if (core_step(dt)) core_animate(dt, carried->count() > 0);
    }
};

class Batches : public ItemBatchCore {
    GDCLASS(Batches, ItemBatchCore)

protected:
    static void _bind_methods() {}

public:
    void _process(double) override {
        Mowstead::sync_poses();
        push();
    }
};

const char *const YARD_GOODS[] = {"egg", "milk", "wool", "honey", "apple", "fish"};

// 12 areas of 24 units a length; the first one is in view.
class Farm {
public:
    SceneTree *tree = memnew(SceneTree);
    Node3D *world = memnew(Node3D);
    Array zones;
    std::vector<FarmCounter *> counters;
    int areas;

    template <typename T> T *put(const Vector3 &at) {
        T *node = memnew(T);
        node->set_position(at);
        world->add_child(node);
        return node;
    }
    PileCore *pile(const Vector3 &at, const char *kind, int n, int shown = 0) {
        PileCore *heap = put<PileCore>(at);
        heap->show_max = shown;
        for (int i = 0; i < n; i++) heap->add(FarmItem::make(kind, world, at));
        return heap;
    }
    Ref<ZoneCore> zone(const char *mode, const String &group, PileCore *pile, const Vector3 &at) {
        Ref<ZoneCore> made(memnew(ZoneCore));
        made->mode = mode;
        made->group = group;
        made->pile = pile;
        made->pos = at;
        zones.append(made);
        return made;
    }
    // The i-th of n things, spread along the farm.
    Vector3 place(int i, int n, float z) const {
        return Vector3((float(i) + 0.5f) * float(areas * 24) / float(n), 0, z);
    }
    static String named(const char *what, int area) { return String(what) + String::num_int64(area); }
    int area_at(const Vector3 &p) const { return int(p.x / 24); }

    explicit Farm(int lengths) : areas(12 * lengths) {
        writes_down = false;
        FarmWalker::is_drawn = true;
        Mowstead::set_view(Rect2(0, -16, 24, 26));
        HaulerBrain::set_road_z(1.2f);
        tree->get_root()->add_child(world);
        tree->_start();
        put<Batches>(Vector3())->set_process(true);
        ItemBatchCore::configure(-31, 5.2f);
        CPUParticles3D *dust = put<CPUParticles3D>(Vector3());
        FarmSounds *sounds = memnew(FarmSounds);
        world->add_child(sounds);

        for (int i = 0, n = 40 * lengths; i < n; i++) {
            Vector3 at = place(i, n, 4.6f);
            const char *kind = YARD_GOODS[area_at(at) % 6];
            FarmCounter *counter = put<FarmCounter>(at);
            counter->product = kind;
            counter->products.append(kind);
            counter->stock = pile(at, kind, 50, 8);
            counter->slow_join();
            counters.push_back(counter);
            zone("give", named("stall", area_at(at)), counter->stock, at)->accepts[kind] = 96;
        }
        for (int i = 0, n = 60 * lengths; i < n; i++) {
            Vector3 at = place(i, n, -6);
            FarmMachine *machine = put<FarmMachine>(at);
            machine->recipe["wheat"] = 2;
            machine->level = 1 + i % 6;
            machine->input = pile(at, "wheat", 16);
            machine->output = pile(at, "flour", 20);
            machine->smoke = put<CPUParticles3D>(at);
            machine->slow_join();
            zone("give", named("mill", area_at(at)), machine->input, at)->accepts["wheat"] = 40;
            zone("take", named("mill_out", area_at(at)), machine->output, at)->makes = "flour";
        }
        for (int i = 0, n = 60 * lengths; i < n; i++) {
            Vector3 at = place(i, n, -14);
            FarmYard *yard = put<FarmYard>(at);
            yard->product = YARD_GOODS[area_at(at) % 6];
            PileCore *tray = pile(at, YARD_GOODS[area_at(at) % 6], 12);
            tray->max_items = 24;
            yard->core_join(tray, put<Node3D>(at), false, 120);
            zone("take", named("yard", area_at(at)), tray, at)->makes = yard->product;
        }
        // 30 fields of 270 plants, two workers each
        for (int i = 0, n = 30 * lengths; i < n; i++) {
            Vector3 at = place(i, n, -24);
            Ref<MultiMesh> plants(memnew(MultiMesh));
            plants->set_transform_format(MultiMesh::TRANSFORM_3D);
            FieldCore *field = put<FieldCore>(Vector3());
            field->core_build(plants, Rect2(at.x - 3.3f, at.z - 3.8f, 6.6f, 7.6f), false, 0);
            Vector3 spot(at.x, 0, -18);
            PileCore *pallet = pile(spot, "wheat", 8);
            pallet->max_items = 60;
            zone("take", named("field", area_at(at)), pallet, spot)->makes = "wheat";
            for (int k = 0; k < 2; k++) {
                FarmWalker *worker = put<FarmWalker>(at);
                Ref<WorkerBrain> brain(memnew(WorkerBrain));
                brain->setup(field, pallet, spot, 3, dust, sounds);
                worker->set_brain(brain);
            }
        }
        for (int i = 0, n = 20 * lengths; i < n; i++) {
            Vector3 at = place(i, n, -9);
            ConveyorCore *belt = put<ConveyorCore>(at);
            PileCore *end = pile(at + Vector3(6, 0, 3), "", 0);
            Ref<ZoneCore> depot = zone("give", "depot", end, end->get_position());
            depot->accepts["hay"] = 999;
            belt->set_src(pile(at, "hay", 30));
            belt->set_dst(depot);
            belt->set_kinds({"hay"});
            belt->core_join({at, at + Vector3(6, 0, 0), at + Vector3(6, 0, 3)}, sounds);
        }
        for (int i = 0, n = 60 * lengths; i < n; i++) { // haulers
            Vector3 at = place(i, n, 1.2f);
            FarmWalker *walker = put<FarmWalker>(at);
            Ref<HaulerBrain> brain(memnew(HaulerBrain));
            brain->set_zones(zones);
            brain->set_kinds({YARD_GOODS[area_at(at) % 6], "wheat"});
            brain->set_dst_group(named("stall", area_at(at)) + "|" + named("mill", area_at(at)));
            brain->set_trough_half(20);
            brain->set_sfx(sounds);
            walker->set_brain(brain);
        }
        // The rest of 300: customers come by themselves, these stroll. Most of them where the player is.
        for (int i = 0, n = 170 * lengths; i < n; i++) {
            int area = i < 46 ? 0 : 1 + i % (areas - 1);
            Stroller *walker = put<Stroller>(Vector3(float(area * 24) + random_between(2, 22), 0, 1.2f));
            walker->area = Rect2(float(area * 24 + 2), -15, 20, 20);
            walker->set_process(true);
            for (int k = 0; k < i % 4; k++)
                walker->carried->add(FarmItem::make("flour", world, walker->get_position()));
        }
        int goods = 0;
        for (int64_t i = 0; i < world->get_child_count(); i++)
            goods += Object::cast_to<ItemCore>(world->get_child(i)) != nullptr;
        for (int i = 0; goods < 6000 * lengths; goods += 20, i++) pile(place(i, 40 * lengths, -28), "hay", 20);
        for (int i = 0; i < 600; i++) frame();
    }
    ~Farm() {
        zones = Array();
        memdelete(tree);
        kind_meshes.clear();
        Mowstead::slow.clear();
        WalkerCore::far_list.clear();
        Mowstead::slow_i = WalkerCore::far_i = 0;
    }
    void frame() {
        WalkerCore::tick_far(STEP);
        Mowstead::slow_tick(STEP);
        tree->_run_frame(STEP);
    }

    // What is there now: goods, goods on their way, people, people in view; and that trade goes on
    void count(benchmark::State &state) const {
        int goods = 0, people = 0, seen = 0, moving = 0;
        for (int64_t i = 0; i < world->get_child_count(); i++) {
            Node *node = world->get_child(i);
            if (auto *item = Object::cast_to<ItemCore>(node)) {
                goods++;
                moving += item->is_processing();
            } else if (auto *walker = Object::cast_to<WalkerCore>(node)) {
                people++;
                seen += Mowstead::seen(walker->get_position(), 0);
            }
        }
        int sold = 0, waiting = 0;
        for (const FarmCounter *counter : counters) {
            sold += counter->sold;
            waiting += counter->waiting();
        }
        state.counters["sold"] = sold;
        state.counters["waiting"] = waiting;
        state.counters["goods"] = goods;
        state.counters["moving"] = moving;
        state.counters["people"] = people;
        state.counters["in_view"] = seen;
    }
};

void start() {
    engine::start_core({.log_file = false});
    register_farm_classes();
    engine::start_core({.log_file = false});
    if (!ClassDB::class_exists("Stroller")) {
        GDREGISTER_CLASS(Stroller);
        GDREGISTER_CLASS(Batches);
    }
}

void frame(benchmark::State &state) {
    start();
    Farm farm(int(state.range(0)));
    std::vector<double> times;
    for (auto _ : state) {
        double begin = processor_ms();
        farm.frame();
        times.push_back(processor_ms() - begin);
        state.SetIterationTime(times.back() * 1e-3);
    }
    std::sort(times.begin(), times.end());
    state.counters["median_ms"] = times[times.size() / 2];
    state.counters["p99_ms"] = times[times.size() * 99 / 100];
    state.counters["worst_ms"] = times.back();
    farm.count(state);
}
BENCHMARK(frame)->Arg(1)->Arg(2)->Iterations(3600)->UseManualTime()->Unit(benchmark::kMillisecond);

// The same frames, but everybody of a kind works in a row.
void parts(benchmark::State &state) {
    start();
    Farm farm(int(state.range(0)));
    enum { FAR, SLOW, GOODS, STACKS, PEOPLE, YARDS, BELTS, DRAWING, KINDS };
    const char *const names[KINDS] = {"far_us",    "slow_us",  "goods_us", "stacks_us",
                                      "people_us", "yards_us", "belts_us", "drawing_us"};
    double sums[KINDS] = {};
    std::vector<Node *> nodes[KINDS];
    std::function<void(Node *)> sort = [&](Node *node) {
        for (int64_t i = 0, n = node->get_child_count(); i < n; i++) {
            Node *child = node->get_child(i);
            sort(child);
            if (!child->is_processing()) continue;
            int kind = Object::cast_to<ItemCore>(child)        ? GOODS
                       : Object::cast_to<StackCore>(child)     ? STACKS
                       : Object::cast_to<WalkerCore>(child)    ? PEOPLE
                       : Object::cast_to<ProducerCore>(child)  ? YARDS
                       : Object::cast_to<ConveyorCore>(child)  ? BELTS
                       : Object::cast_to<ItemBatchCore>(child) ? DRAWING
                                                               : KINDS;
            if (kind < KINDS) nodes[kind].push_back(child);
        }
    };
    auto timed = [&](int kind, const std::function<void()> &work) {
        double begin = processor_ms();
        work();
        sums[kind] += processor_ms() - begin;
    };
    for (auto _ : state) {
        timed(FAR, [] { WalkerCore::tick_far(STEP); });
        timed(SLOW, [] { Mowstead::slow_tick(STEP); });
        for (auto &list : nodes) list.clear();
        sort(farm.world);
        for (int kind = GOODS; kind < KINDS; kind++)
            timed(kind, [&] {
                for (Node *node : nodes[kind])
                    if (node->is_processing()) node->_process(STEP);
            });
        farm.world->set_process_mode(Node::PROCESS_MODE_DISABLED);
        farm.tree->_run_frame(STEP); // frees who has left
        farm.world->set_process_mode(Node::PROCESS_MODE_INHERIT);
    }
    for (int kind = 0; kind < KINDS; kind++)
        state.counters[names[kind]] = sums[kind] * 1e3 / double(state.iterations());
}
BENCHMARK(parts)->Arg(1)->Arg(2)->Iterations(1800)->Unit(benchmark::kMillisecond);

} // namespace
