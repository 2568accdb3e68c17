// A whole farm without a window, and one twice as long: what a frame costs the processor, and where.
//
//   core_test_bench --benchmark_filter=farm_frame
//
// A minute of play each, while the player strolls to and fro. Besides the times it tells what was there (*_n, the mean
// of the minute) and what got done (*_per_s). It fails when the farm is smaller than it should be or lies idle.

#include "tests/src/core/stand_ins.h"

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <algorithm>
#include <benchmark/benchmark.h>
#include <ctime>

namespace {

constexpr float STEP = 1 / 60.0f;
constexpr int MINUTE = 3600; // frames
constexpr int AREA = 24;     // units along x; a farm has twelve

// The parts of a frame, in their order. From SORTING on they are the nodes' process priorities.
enum Share { FAR, SLOW, SUPPLY, SORTING, PEOPLE, YARDS, BELTS, GOODS, FREEING, SHARES };
// Indexed by Share, so both lists must keep the same order. A share without a name would leave a
// null pointer here, of which farm_frame can make no counter name.
const char *const SHARE_NAMES[SHARES] = {"us_far",   "us_slow",  "us_supply", "us_sorting", "us_people",
                                         "us_yards", "us_belts", "us_goods",  "us_freeing"};

// Processor time of the calling thread alone: waiting and the work of other threads do not count.
double processor_ms() {
    timespec now;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return double(now.tv_sec) * 1e3 + double(now.tv_nsec) * 1e-6;
}

// Each lap charges the time since the previous one to the share that has just ended, so laps must
// follow the order of the frame. `last` has to be set before the first one, or that share gets all
// the time the thread has used so far.
struct Stopwatch {
    double last = 0;
    double ms[SHARES] = {};

    void lap(Share ended) {
        double now = processor_ms();
        ms[ended] += now - last;
        last = now;
    }
} stopwatch;

// Lower priorities run first: people get 8 and their lap 9, yards 10 and their lap 11.
int priority_of(Share share) { return 2 * share; } // its lap comes in between

// Runs after the nodes of its share. The first one also sorts every new node into its share.
class Lap : public Node {
    GDCLASS(Lap, Node)

protected:
    static void _bind_methods() {}

public:
    Share share = SORTING;
    void _process(double) override { stopwatch.lap(share); }
    // A node of none of these classes keeps its own priority. With the default of 0 it runs before
    // the lap of SORTING at 7, which takes in its time.
    void sort_in(Node *node) {
        if (Object::cast_to<WalkerCore>(node)) node->set_process_priority(priority_of(PEOPLE));
        if (Object::cast_to<ProducerCore>(node)) node->set_process_priority(priority_of(YARDS));
        if (Object::cast_to<ConveyorCore>(node)) node->set_process_priority(priority_of(BELTS));
    }
};

// The rectangle's y is the world's z. The random numbers repeat from run to run because Farm sets
// the seed.
Vector3 somewhere_in(const Rect2 &ground) {
    float x = float(UtilityFunctions::randf()), z = float(UtilityFunctions::randf());
    return Vector3(ground.position.x + ground.size.x * x, 0, ground.position.y + ground.size.y * z);
}

// Staff that drives itself, from one place to the next.
class Stroller : public FarmWalker {
    GDCLASS(Stroller, FarmWalker)

protected:
    static void _bind_methods() {}

public:
    Rect2 area; // none: wherever the player looks
    void _process(double delta) override {
        float dt = lod(float(delta));
        if (dt == 0 || rest_step(dt)) return;
        // Growing by -5 takes five units off each side: a view of 24 by 34 leaves 14 by 24, so the
        // goals lie well inside the picture.
        if (arrived()) walk_to({somewhere_in(area.has_area() ? area : Mowstead::view.grow(-5))});
        if (core_step(dt)) core_animate(dt, carried->count() > 0);
    }
};

class Batches : public ItemBatchCore {
    GDCLASS(Batches, ItemBatchCore)

protected:
    static void _bind_methods() {}

public:
    void _process(double delta) override {
        ItemBatchCore::_process(delta);
        // Done within this node so that its time falls into the share of the goods, before their
        // lap.
        Mowstead::sync_poses();
    }
};

struct Census {
    int resting = 0, moving = 0; // goods
    int people = 0, in_view = 0, queueing = 0;
};

// Everything it builds hangs directly below `world`, where census() counts it. The tallies point
// into those nodes and are good no longer than the farm. It sets and clears static state, so two
// farms must not live at once.
class Farm {
public:
    // By trade, the count that each station or person keeps of its work.
    std::map<std::string, std::vector<const int *>> tallies;

    // The order matters: the seed and the view come first, since strollers are placed by both, and
    // the laps hang in the tree before the stations, so that sort_in sees those enter.
    explicit Farm(int lengths) : lengths(lengths) {
        writes_down = false;
        FarmWalker::is_drawn = true;
        UtilityFunctions::seed(1);
        HaulerBrain::set_road_z(1.2f);
        ItemBatchCore::configure(-31, 5.2f);
        look();
        tree->get_root()->add_child(world);
        tree->_start();
        put<Batches>(Vector3())->set_process_priority(priority_of(GOODS));
        // FREEING gets no node: frame() takes its lap once the tree has returned.
        for (int share = SORTING; share < FREEING; share++) {
            Lap *lap = add<Lap>();
            lap->share = Share(share);
            lap->set_process_priority(priority_of(lap->share) + 1);
            if (share == SORTING) tree->connect("node_added", callable_mp(lap, &Lap::sort_in));
        }
        sounds = add<SoundCounter>();

        spread(40, 4.6f, &Farm::build_stall);
        spread(60, -6, &Farm::build_mill);
        spread(60, -14, &Farm::build_yard);
        spread(30, -24, &Farm::build_field); // 270 plants and two workers each
        spread(20, -9, &Farm::build_belt);
        spread(60, 1.2f, &Farm::hire_hauler);
        // For each length 60 haulers, 60 field workers and these 180.
        for (int i = 0; i < 180 * lengths; i++) hire_stroller(i); // makes 300; customers come by themselves
        play(20);                                                 // until everybody is at work
        // Fills up with piles of twenty: 50 missing goods make three piles, 60 in all. Steps of 7
        // share no factor with the 288 units of a length, so a place repeats only after the whole
        // range has been used.
        for (int i = 0, missing = 6500 * lengths - census().resting; missing > 0; missing -= 20, i++)
            pile(Vector3(float(i * 7 % (12 * AREA * lengths)), 0, -29), "hay", 20);
        play(1);
    }
    // The zones point to piles of the tree and go before it. The lists and their positions are
    // static: the next farm in this process must find them empty, without nodes of this one.
    ~Farm() {
        zones = Array();
        memdelete(tree);
        kind_meshes.clear();
        Mowstead::slow.clear();
        WalkerCore::far_list.clear();
        Mowstead::slow_i = WalkerCore::far_i = 0;
    }

    void frame() {
        frames++;
        look();
        WalkerCore::tick_far(STEP);
        stopwatch.lap(FAR);
        Mowstead::slow_tick(STEP);
        stopwatch.lap(SLOW);
        // A length has 350 supplied piles, and three get their turn in a frame, so each is looked
        // after about every 117 frames, or two seconds. Both numbers grow with the lengths, which
        // keeps that interval.
        for (int i = 0; i < 3 * lengths; i++) supply(supplies[next_supply++ % supplies.size()]);
        stopwatch.lap(SUPPLY);
        tree->_run_frame(STEP);
        // What the tree does after the lap of GOODS counts here.
        stopwatch.lap(FREEING);
    }

    Census census() const {
        Census now;
        for (const Variant &child : world->get_children()) {
            if (auto *item = Object::cast_to<ItemCore>(child)) {
                (item->is_awake() ? now.moving : now.resting)++;
            } else if (auto *walker = Object::cast_to<WalkerCore>(child)) {
                now.people++;
                now.in_view += Mowstead::seen(walker->get_position(), 0);
            } else if (auto *counter = Object::cast_to<CounterCore>(child)) {
                now.queueing += counter->waiting();
            }
        }
        return now;
    }

private:
    // What vans bring and trucks take away in the game, so that no station runs empty or full.
    struct Supply {
        PileCore *pile;
        String kind;
        int least, most;
    };

    int lengths;
    // Counts from the start, so 21 seconds of warming up have moved the view already. The measured
    // minute still holds one whole round, whatever its start.
    int frames = 0;
    SceneTree *tree = memnew(SceneTree);
    Node3D *world = memnew(Node3D);
    SoundCounter *sounds = nullptr;
    Array zones;
    std::vector<Supply> supplies;
    size_t next_supply = 0;

    // In the middle of the first twelve areas, one area to either side and back in a minute.
    void look() const {
        // The left edge swings between 108 and 156 around 132, so at rest the view shows 132 to
        // 156, the middle of 288 units.
        float x = AREA * (5.5f + std::sin(float(Math::TAU) * float(frames) / MINUTE));
        Mowstead::set_view(Rect2(x, -24, AREA, 34));
    }
    void play(int seconds) {
        for (int i = 0; i < seconds * 60; i++) frame();
    }
    // Nothing happens between `least` and `most`. `least` must not exceed `most`, or goods would
    // be dropped and made anew at each turn, and the pile must be able to hold it, since the loop
    // ends only when that count is reached.
    void supply(const Supply &order) {
        PileCore *heap = order.pile;
        if (heap->count() > order.most) heap->drop(order.kind, heap->count() - order.most);
        while (heap->count() < order.least) heap->add(FarmItem::make(order.kind, world, heap->get_position()));
    }

    // The node enters the tree before its builder fills it in, so the builders call the join
    // methods after setting what they need.
    template <typename T> T *add() {
        T *node = memnew(T);
        world->add_child(node);
        return node;
    }
    template <typename T> T *put(const Vector3 &at) {
        T *node = add<T>();
        node->set_position(at);
        return node;
    }
    // Equal limits fill it to exactly `n`. This pile is not on the list of supplies, so nobody
    // refills it later.
    PileCore *pile(const Vector3 &at, const String &kind, int n) {
        PileCore *heap = put<PileCore>(at);
        supply({heap, kind, n, n});
        return heap;
    }
    PileCore *supplied_pile(const Vector3 &at, const String &kind, int least, int most) {
        supplies.push_back({pile(at, kind, least), kind, least, most});
        return supplies.back().pile;
    }
    Ref<ZoneCore> zone(const char *mode, const String &group, PileCore *pile) {
        Ref<ZoneCore> made(memnew(ZoneCore));
        made->mode = mode;
        made->group = group;
        made->pile = pile;
        made->pos = pile->get_position();
        zones.append(made);
        return made;
    }
    // Whole areas count from 0: x 50 gives 2, and so "stall2".
    static String of_area(const char *what, const Vector3 &at) { return what + String::num_int64(int(at.x) / AREA); }
    // Goods repeat after six areas. Stalls, yards and haulers of one area get the same good by
    // this, so that each hauler has something to carry near by.
    static const char *yard_good(const Vector3 &at) {
        const char *const goods[] = {"egg", "milk", "wool", "honey", "apple", "fish"};
        return goods[int(at.x) / AREA % 6];
    }
    // Builds `n` for each length of the farm, evenly along it.
    void spread(int n, float z, void (Farm::*build)(const Vector3 &)) {
        // The half puts each in the middle of its stretch: 40 stalls stand 7.2 apart, the first at
        // 3.6.
        for (int i = 0; i < n * lengths; i++) (this->*build)(Vector3((float(i) + 0.5f) * 12 * AREA / float(n), 0, z));
    }

    void build_stall(const Vector3 &at) {
        FarmCounter *counter = put<FarmCounter>(at);
        counter->product = yard_good(at);
        counter->products.append(counter->product);
        counter->stock = supplied_pile(at, counter->product, 40, 96);
        counter->stock->show_max = 8;
        counter->slow_join();
        zone("give", of_area("stall", at), counter->stock)->accepts[counter->product] = 96;
        tallies["sold"].push_back(&counter->sold);
    }
    void build_mill(const Vector3 &at) {
        FarmMachine *machine = put<FarmMachine>(at);
        machine->recipe["wheat"] = 2;
        // Counts the mills built so far, so levels run from 1 to 6 and the seventh mill has 1
        // again.
        machine->level = 1 + int(tallies["milled"].size()) % 6;
        machine->input = supplied_pile(at, "wheat", 12, 40);
        machine->output = supplied_pile(at, "flour", 0, 20);
        machine->smoke = put<CPUParticles3D>(at);
        machine->slow_join();
        zone("give", of_area("mill", at), machine->input)->accepts["wheat"] = 40;
        zone("take", of_area("mill_out", at), machine->output)->makes = "flour";
        tallies["milled"].push_back(&machine->made);
    }
    void build_yard(const Vector3 &at) {
        FarmYard *yard = put<FarmYard>(at);
        yard->product = yard_good(at);
        PileCore *tray = supplied_pile(at, yard->product, 0, 20);
        // Supply takes off what exceeds 20, so a full tray lasts only until its next turn.
        tray->max_items = 24;
        yard->set_trough(supplied_pile(at, "corn", 10, 40));
        yard->set_hungry_label(put<Node3D>(at));
        yard->core_join(tray, put<Node3D>(at), false, 120);
        zone("take", of_area("yard", at), tray)->makes = yard->product;
        tallies["laid"].push_back(&yard->products);
    }
    void build_field(const Vector3 &at) {
        Ref<MultiMesh> plants(memnew(MultiMesh));
        plants->set_transform_format(MultiMesh::TRANSFORM_3D);
        FieldCore *field = add<FieldCore>();
        field->core_build(plants, Rect2(at.x - 3.3f, at.z - 3.8f, 6.6f, 7.6f), true, 0);
        Vector3 spot(at.x, 0, -18);
        PileCore *pallet = supplied_pile(spot, "wheat", 0, 30);
        pallet->max_items = 60;
        zone("take", of_area("field", at), pallet)->makes = "wheat";
        for (int i = 0; i < 2; i++) {
            FarmWalker *worker = put<FarmWalker>(at);
            Ref<WorkerBrain> brain(memnew(WorkerBrain));
            brain->setup(field, pallet, spot, 3, put<CPUParticles3D>(at), sounds);
            worker->set_brain(brain);
            tallies["picked"].push_back(&worker->work);
        }
    }
    void build_belt(const Vector3 &at) {
        ConveyorCore *belt = add<ConveyorCore>();
        Vector3 corner = at + Vector3(6, 0, 0), end = corner + Vector3(0, 0, 3);
        belt->set_src(supplied_pile(at, "hay", 30, 30));
        // No hauler serves "dock": what arrives there came by belt, and supply clears it away.
        belt->set_dst(zone("give", "dock", supplied_pile(end, "hay", 0, 20)));
        belt->dst->accepts["hay"] = 40;
        belt->set_kinds({"hay"});
        SoundCounter *drops = add<SoundCounter>(); // one for each good that arrives
        belt->core_join({at, corner, end}, drops);
        tallies["belted"].push_back(&drops->played);
    }
    void hire_hauler(const Vector3 &at) {
        FarmWalker *walker = put<FarmWalker>(at);
        Ref<HaulerBrain> brain(memnew(HaulerBrain));
        brain->set_zones(zones);
        brain->set_kinds({yard_good(at), "wheat"});
        // A hauler at x 50 carries wool and wheat to "stall2" and "mill2" alone.
        brain->set_dst_group(of_area("stall", at) + "|" + of_area("mill", at));
        brain->set_trough_half(20);
        brain->set_sfx(sounds);
        walker->set_brain(brain);
        tallies["hauled"].push_back(&walker->work);
    }
    // The first ones stay with the player: with those who work there anyway they make sixty in view.
    void hire_stroller(int i) {
        Stroller *walker = add<Stroller>();
        // The 36 without an area are the same number for any length, which keeps the view equally
        // busy. The others share the areas evenly, two units off either border: the stretch of
        // area 0 is 2 to 22.
        if (i >= 36) walker->area = Rect2(float(i % (12 * lengths) * AREA + 2), -15, 20, 20);
        walker->set_position(somewhere_in(i >= 36 ? walker->area : Mowstead::view));
        for (int k = 0; k < i % 4; k++) walker->carried->add(FarmItem::make("flour", world, walker->get_position()));
    }
};

void start() {
    register_farm_classes();
    engine::start_core({.log_file = false});
    // farm_frame comes here once for each length, but a class can be registered just once.
    if (ClassDB::class_exists("Stroller")) return;
    GDREGISTER_CLASS(Lap);
    GDREGISTER_CLASS(Stroller);
    GDREGISTER_CLASS(Batches);
}

void farm_frame(benchmark::State &state) {
    start();
    int lengths = int(state.range(0));
    Farm farm(lengths);
    // The stations have worked while warming up, so the minute's work is the difference from here.
    std::map<const int *, int> work_before;
    for (const auto &trade : farm.tallies)
        for (const int *tally : trade.second) work_before[tally] = *tally;

    auto &report = state.counters;
    std::vector<double> times;
    stopwatch = {};
    for (auto _ : state) {
        // Starts the clock anew for each frame, so that the census and the bookkeeping in between
        // are charged to no share.
        double begin = stopwatch.last = processor_ms();
        farm.frame();
        times.push_back(stopwatch.last - begin);
        state.SetIterationTime(times.back() * 1e-3);
        // One census a second makes sixty in the minute; adding a sixtieth of each gives the mean.
        if (times.size() % 60) continue;
        Census now = farm.census();
        report["resting_n"] += now.resting / 60.0;
        report["moving_n"] += now.moving / 60.0;
        report["people_n"] += now.people / 60.0;
        report["in_view_n"] += now.in_view / 60.0;
        report["queueing_n"] += now.queueing / 60.0;
    }

    std::sort(times.begin(), times.end());
    double median = times[times.size() / 2];
    report["ms_median"] = median;
    // Of 3600 sorted frames this is number 3564, with 35 slower ones behind it.
    report["ms_p99"] = times[times.size() * 99 / 100];
    report["ms_worst"] = times.back();
    // Kept from the run with one length for the run with two. If that one was filtered out, there
    // is no growth to report. The added length lies outside the view, so growth tells what unseen
    // farm costs.
    static double single_median = 0;
    if (lengths == 1) single_median = median;
    if (lengths > 1 && single_median > 0) report["growth"] = median / single_median;
    // Milliseconds of the whole minute become microseconds per frame: 720 ms make 200.
    for (int share = 0; share < SHARES; share++) report[SHARE_NAMES[share]] = stopwatch.ms[share] * 1e3 / MINUTE;

    for (const auto &[trade, tallies] : farm.tallies) {
        size_t idle = 0;
        for (const int *tally : tallies) {
            report[trade + "_per_s"] += (*tally - work_before[tally]) / 60.0;
            idle += *tally == work_before[tally];
        }
        // A tenth may be idle: of 60 mills six pass and seven fail.
        if (idle * 10 > tallies.size()) state.SkipWithError(("too many have not " + trade + " anything").c_str());
    }
    // Goods and people grow with the farm, while the view keeps its size and so its sixty. The
    // 6500 goods of the start leave 500 to be on the move.
    if (report["resting_n"] < 6000 * lengths || report["people_n"] < 300 * lengths || report["in_view_n"] < 60)
        state.SkipWithError("the farm is too small");
}
// The divisors above rely on exactly this many iterations. Manual time makes the benchmark use
// what SetIterationTime was told.
BENCHMARK(farm_frame)->Arg(1)->Arg(2)->Iterations(MINUTE)->UseManualTime()->Unit(benchmark::kMillisecond);

} // namespace
