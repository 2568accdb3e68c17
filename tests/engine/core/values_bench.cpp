#include <godot_cpp/classes/json.hpp>
#include <godot_cpp/classes/reg_ex.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <benchmark/benchmark.h>

#include <chrono>
#include <string>
#include <unordered_map>
#include <vector>

// Each operation beside the plain C++ way of doing it. "ns" is one operation, "ratio" how many plain ones it costs.

using namespace godot;

namespace {

constexpr int OPERATIONS = 1000000;

template <typename F> double nanoseconds(const F &run) {
    auto start = std::chrono::steady_clock::now();
    run();
    return double((std::chrono::steady_clock::now() - start).count()) / OPERATIONS;
}

// Alternates the two, so that a busy machine slows both.
template <typename F, typename P> void compare(benchmark::State &state, const F &ours, const P &plain) {
    double our_time = 0, plain_time = 0;
    for (auto _ : state) {
        our_time += nanoseconds(ours);
        state.PauseTiming();
        plain_time += nanoseconds(plain);
        state.ResumeTiming();
    }
    state.counters["ns"] = our_time / double(state.iterations());
    state.counters["plain_ns"] = plain_time / double(state.iterations());
    state.counters["ratio"] = our_time / plain_time;
}

const char *const FIELDS[] = {"kind",       "pos",    "level", "money", "owner",
                              "patience_s", "target", "speed", "stock", "open"};

struct Records {
    Dictionary dictionary;
    std::unordered_map<std::string, int64_t> plain;
    Records() {
        for (const char *field : FIELDS) {
            dictionary[String(field)] = 15;
            plain[field] = 15;
        }
    }
};

void dictionary_literal(benchmark::State &state) {
    Records records;
    const Dictionary &d = records.dictionary;
    compare(
        state,
        [&] {
            int64_t sum = 0;
            for (int i = 0; i < OPERATIONS; i += 4)
                sum += int64_t(d["pos"]) + int64_t(d["patience_s"]) + int64_t(d["level"]) + int64_t(d["open"]);
            benchmark::DoNotOptimize(sum);
        },
        [&] {
            int64_t sum = 0;
            for (int i = 0; i < OPERATIONS; i += 4)
                sum += records.plain.find("pos")->second + records.plain.find("patience_s")->second +
                       records.plain.find("level")->second + records.plain.find("open")->second;
            benchmark::DoNotOptimize(sum);
        });
}
BENCHMARK(dictionary_literal)->Name("dictionary read, literal key");

void dictionary_string(benchmark::State &state) {
    Dictionary d;
    std::unordered_map<std::string, int64_t> plain;
    std::vector<String> keys;
    std::vector<std::string> plain_keys;
    for (int i = 0; i < 1024; i++) {
        std::string key = "station_" + std::to_string(i);
        keys.emplace_back(key.c_str());
        plain_keys.push_back(key);
        d[String(key.c_str())] = 15;
        plain[key] = 15;
    }
    compare(
        state,
        [&] {
            int64_t sum = 0;
            for (int i = 0; i < OPERATIONS; i++) sum += int64_t(d[keys[size_t(i & 1023)]]);
            benchmark::DoNotOptimize(sum);
        },
        [&] {
            int64_t sum = 0;
            for (int i = 0; i < OPERATIONS; i++) sum += plain.find(plain_keys[size_t(i & 1023)])->second;
            benchmark::DoNotOptimize(sum);
        });
}
BENCHMARK(dictionary_string)->Name("dictionary read, String key");

void dictionary_int(benchmark::State &state) {
    Dictionary d;
    std::unordered_map<int64_t, int64_t> plain;
    for (int i = 0; i < 1024; i++) d[i * 7] = plain[i * 7] = 15;
    compare(
        state,
        [&] {
            int64_t sum = 0;
            for (int i = 0; i < OPERATIONS; i++) sum += int64_t(d[(i & 1023) * 7]);
            benchmark::DoNotOptimize(sum);
        },
        [&] {
            int64_t sum = 0;
            for (int i = 0; i < OPERATIONS; i++) sum += plain.find((i & 1023) * 7)->second;
            benchmark::DoNotOptimize(sum);
        });
}
BENCHMARK(dictionary_int)->Name("dictionary read, int key");

void dictionary_write(benchmark::State &state) {
    compare(
        state,
        [&] {
            for (int i = 0; i < OPERATIONS; i += 10) {
                Dictionary d;
                for (int j = 0; j < 10; j++) d[j] = j;
                benchmark::DoNotOptimize(d);
            }
        },
        [&] {
            for (int i = 0; i < OPERATIONS; i += 10) {
                std::unordered_map<int64_t, double> d;
                for (int j = 0; j < 10; j++) d[j] = j;
                benchmark::DoNotOptimize(d);
            }
        });
}
BENCHMARK(dictionary_write)->Name("dictionary made of ten entries, per entry");

void name_from_literal(benchmark::State &state) {
    compare(
        state,
        [&] {
            for (int i = 0; i < OPERATIONS; i += 4) {
                StringName a = "work_done", b = "get_patience", c = "pressed", d = "stock_changed";
                benchmark::DoNotOptimize(a);
                benchmark::DoNotOptimize(b);
                benchmark::DoNotOptimize(c);
                benchmark::DoNotOptimize(d);
            }
        },
        [&] {
            for (int i = 0; i < OPERATIONS; i += 4) {
                std::string a = "work_done", b = "get_patience", c = "pressed", d = "stock_changed";
                benchmark::DoNotOptimize(a);
                benchmark::DoNotOptimize(b);
                benchmark::DoNotOptimize(c);
                benchmark::DoNotOptimize(d);
            }
        });
}
BENCHMARK(name_from_literal)->Name("StringName from a literal, std::string beside it");

void variant_copy(benchmark::State &state, const Variant &value, const std::string &plain) {
    std::vector<Variant> from(256, value), to(256);
    std::vector<std::string> plain_from(256, plain), plain_to(256);
    compare(
        state,
        [&] {
            for (int i = 0; i < OPERATIONS; i++) to[size_t(i & 255)] = from[size_t(i & 255)];
            benchmark::ClobberMemory();
        },
        [&] {
            for (int i = 0; i < OPERATIONS; i++) plain_to[size_t(i & 255)] = plain_from[size_t(i & 255)];
            benchmark::ClobberMemory();
        });
}
void variant_copy_number(benchmark::State &state) { variant_copy(state, 1.5, "1.5"); }
void variant_copy_string(benchmark::State &state) { variant_copy(state, "a text", "a text"); }
BENCHMARK(variant_copy_number)->Name("Variant copy, number (std::string beside it)");
BENCHMARK(variant_copy_string)->Name("Variant copy, String (std::string beside it)");

void array_walk(benchmark::State &state) {
    Array array;
    std::vector<int64_t> plain;
    for (int i = 0; i < 1000; i++) {
        array.push_back(int64_t(i));
        plain.push_back(i);
    }
    compare(
        state,
        [&] {
            int64_t sum = 0;
            for (int i = 0; i < OPERATIONS; i++) sum += int64_t(array[i % 1000]);
            benchmark::DoNotOptimize(sum);
        },
        [&] {
            int64_t sum = 0;
            for (int i = 0; i < OPERATIONS; i++) sum += plain.at(size_t(i % 1000));
            benchmark::DoNotOptimize(sum);
        });
}
BENCHMARK(array_walk)->Name("array read");

// What a save costs: about 1 MB of records.
Array farm() {
    Array records;
    for (int i = 0; i < 8000; i++) {
        Dictionary record;
        for (const char *field : FIELDS) record[String(field)] = i * 0.25;
        record["name"] = "Station " + itos(i);
        records.push_back(record);
    }
    return records;
}
void json_write(benchmark::State &state) {
    Array records = farm();
    int64_t size = JSON::stringify(records).length();
    for (auto _ : state) benchmark::DoNotOptimize(JSON::stringify(records));
    state.SetBytesProcessed(size * int64_t(state.iterations()));
}
void json_read(benchmark::State &state) {
    String text = JSON::stringify(farm());
    for (auto _ : state) benchmark::DoNotOptimize(JSON::parse_string(text));
    state.SetBytesProcessed(text.length() * int64_t(state.iterations()));
}
BENCHMARK(json_write)->Unit(benchmark::kMillisecond);
BENCHMARK(json_read)->Unit(benchmark::kMillisecond);

// A new text is tried against all translation patterns in turn; none fits.
void patterns(benchmark::State &state) {
    std::vector<Ref<RegEx>> all;
    for (int i = 0; i < 350; i++)
        all.push_back(RegEx::create_from_string("^" + String(FIELDS[i % 10]).to_upper() + " (.+?) NO. " + itos(i) +
                                                " \\+\\$([\\d,]+)$"));
    String text = "LEVEL 12 HENS +$1,250";
    for (auto _ : state)
        for (const Ref<RegEx> &pattern : all) benchmark::DoNotOptimize(pattern->search(text).is_valid());
}
BENCHMARK(patterns)->Name("350 patterns on one text")->Unit(benchmark::kMicrosecond);

} // namespace
