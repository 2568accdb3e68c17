// Each way of the engine beside the plain C++ way of doing the same. "ratio" says how many times longer it takes.

#include "engine/core/startup.h"

#include <godot_cpp/classes/ref_counted.hpp>

#include <benchmark/benchmark.h>
#include <chrono>
#include <cstdlib>
#include <functional>
#include <unordered_map>

using namespace godot;

namespace {

constexpr int MILLION = 1000000;

class Yard : public Object {
    GDCLASS(Yard, Object)

protected:
    static void _bind_methods() {
        ClassDB::bind_method(D_METHOD("work_done", "amount"), &Yard::work_done, DEFVAL(1));
        ADD_SIGNAL(MethodInfo("changed", PropertyInfo(Variant::INT, "amount")));
    }

public:
    int64_t total = 0;
    virtual int64_t work_done(int64_t amount) { return total += amount; }
};

// A second class, so that the compiler can't know beforehand which one is called.
class BusyYard : public Yard {
    GDCLASS(BusyYard, Yard)

public:
    int64_t work_done(int64_t amount) override { return total += 2 * amount; }
};

template <typename F> double seconds(const F &run) {
    auto start = std::chrono::steady_clock::now();
    run();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

template <typename A, typename B> void compare(benchmark::State &state, const A &ours, const B &plain) {
    double our_time = 0, plain_time = 0;
    for (auto _ : state) {
        double time = seconds(ours);
        state.SetIterationTime(time);
        our_time += time;
        plain_time += seconds(plain);
    }
    state.counters["ratio"] = our_time / plain_time;
    state.counters["ns_each"] = our_time / double(state.iterations()) / MILLION * 1e9;
    state.counters["plain_ns"] = plain_time / double(state.iterations()) / MILLION * 1e9;
}

Yard *make_yard() {
    if (!ClassDB::class_exists("Yard")) {
        engine::start_core({.log_file = false});
        GDREGISTER_CLASS(Yard);
    }
    Yard *yard = std::getenv("SOWBROOK_BUSY") ? memnew(BusyYard) : memnew(Yard);
    benchmark::DoNotOptimize(yard);
    return yard;
}

void million_calls_by_name(benchmark::State &state) {
    Yard *yard = make_yard();
    compare(
        state,
        [&] {
            for (int i = 0; i < MILLION; i++) benchmark::DoNotOptimize(yard->call("work_done"));
        },
        [&] {
            for (int i = 0; i < MILLION; i++) {
                benchmark::DoNotOptimize(yard);
                benchmark::DoNotOptimize(yard->work_done(1));
            }
        });
    memdelete(yard);
}

void million_calls_with_a_kept_name(benchmark::State &state) {
    Yard *yard = make_yard();
    StringName name("work_done");
    compare(
        state,
        [&] {
            for (int i = 0; i < MILLION; i++) benchmark::DoNotOptimize(yard->call(name, i));
        },
        [&] {
            for (int i = 0; i < MILLION; i++) {
                benchmark::DoNotOptimize(yard);
                benchmark::DoNotOptimize(yard->work_done(i));
            }
        });
    memdelete(yard);
}

void million_ids_looked_up(benchmark::State &state) {
    std::vector<Yard *> yards;
    for (int i = 0; i < 1000; i++) yards.push_back(make_yard());
    const uint64_t first = yards[0]->get_instance_id();
    std::unordered_map<uint64_t, Yard *> map;
    for (Yard *yard : yards) map[yard->get_instance_id()] = yard;
    compare(
        state,
        [&] {
            for (int i = 0; i < MILLION; i++)
                benchmark::DoNotOptimize(ObjectDB::get_instance(first + uint64_t(i % 1000)));
        },
        [&] {
            for (int i = 0; i < MILLION; i++) benchmark::DoNotOptimize(map.find(first + uint64_t(i % 1000))->second);
        });
    for (Yard *yard : yards) memdelete(yard);
}

void million_metadata_reads(benchmark::State &state) {
    Yard *yard = make_yard();
    const char *names[] = {"pos", "zone", "kind", "level", "open", "owner"};
    std::unordered_map<std::string, int64_t> map;
    for (const char *name : names) {
        yard->set_meta(name, 5);
        map[name] = 5;
    }
    compare(
        state,
        [&] {
            for (int i = 0; i < MILLION; i++) benchmark::DoNotOptimize(int(yard->get_meta("level", 0)));
        },
        [&] {
            for (int i = 0; i < MILLION; i++) benchmark::DoNotOptimize(map.find("level")->second);
        });
    memdelete(yard);
}

void million_signals_to_three_handlers(benchmark::State &state) {
    Yard *yard = make_yard(), *targets[] = {make_yard(), make_yard(), make_yard()};
    yard->connect("changed", Callable(targets[0], "work_done"));
    yard->connect("changed", callable_mp(targets[1], &Yard::work_done));
    yard->connect("changed", callable_mp(targets[2], &Yard::work_done));
    std::vector<std::function<void(int64_t)>> handlers;
    for (Yard *target : targets) handlers.push_back([target](int64_t amount) { target->work_done(amount); });
    compare(
        state,
        [&] {
            for (int i = 0; i < MILLION; i++) yard->emit_signal("changed", i);
        },
        [&] {
            for (int i = 0; i < MILLION; i++)
                for (const auto &handler : handlers) handler(i);
        });
    for (Yard *one : {yard, targets[0], targets[1], targets[2]}) memdelete(one);
}

void million_objects_made_and_freed(benchmark::State &state) {
    make_yard();
    struct Plain {
        virtual ~Plain() = default;
        int64_t members[6] = {};
    };
    compare(
        state,
        [&] {
            for (int i = 0; i < MILLION; i++) memdelete(memnew(Yard));
        },
        [&] {
            for (int i = 0; i < MILLION; i++) {
                Plain *plain = new Plain;
                benchmark::DoNotOptimize(plain);
                delete plain;
            }
        });
}

#define OBJECT_BENCHMARK(name) BENCHMARK(name)->UseManualTime()->Unit(benchmark::kMillisecond)
OBJECT_BENCHMARK(million_calls_by_name);
OBJECT_BENCHMARK(million_calls_with_a_kept_name);
OBJECT_BENCHMARK(million_ids_looked_up);
OBJECT_BENCHMARK(million_metadata_reads);
OBJECT_BENCHMARK(million_signals_to_three_handlers);
OBJECT_BENCHMARK(million_objects_made_and_freed);

} // namespace
