#include "kit/filters.h"
#include "noises.h"

namespace sounds {

namespace {

// A bee: a soft saw that wanders, comes near and goes.
Source bee() {
    return [](Take &take) {
        const double extra_s = 1.5; // laid over the start, so that the hum never breaks
        const size_t over = frames(extra_s);
        Wave out(frames(take.length_s + extra_s));
        Saw wings;
        Drift pitch(take.rng, take.length_s, 1.4, 0.9, 1.1), flutter(take.rng, take.length_s, 14, 0.985, 1.015);
        Drift near(take.rng, take.length_s, 0.5, 0, 1);
        double hz = take.rng.between_hz(185, 255);
        Softener soft(700);
        for (size_t i = 0; i < out.size(); i++) {
            double closeness = near.at(double(i));
            out[i] = float(soft(wings(hz * pitch.at(double(i)) * flutter.at(double(i)))) *
                           (0.25 + 0.75 * closeness * closeness));
        }
        for (size_t i = 0; i < over; i++) {
            double along = double(i) / double(over) * TAU / 4;
            size_t end = out.size() - over + i;
            out[i] = float(out[i] * std::sin(along) + out[end] * std::cos(along));
        }
        out.resize(out.size() - over);
        return out;
    };
}

// A steady tone that fits a whole number of times into the loop, breathing a little.
Source hum(std::vector<Mode> tones, double breathe) {
    return [=](Take &take) {
        Wave out(frames(take.length_s), 0.0f);
        for (const Mode &tone : tones) {
            double turns = std::round(tone.hz * take.length_s), phase = take.rng.unit();
            Drift level(take.rng, take.length_s, 1.5, 1 - breathe, 1);
            for (size_t i = 0; i < out.size(); i++)
                out[i] += float(std::sin(TAU * (turns * double(i) / double(out.size()) + phase)) * gain(tone.db) *
                                level.at(double(i)));
        }
        return out;
    };
}

const Source POND_BUBBLE = [](Take &take) { return bubble(take.rng.between_hz(380, 1300), 0.12)(take); };
const Source FROG_PLOP = together(
    {{pop(170, 480, 0.09)}, {bubble(620, 0.15), 0.07, -3}, {whoosh({0.16, 1100, {{0, 1}, {1, 0}}, 0.6}), 0.015, -10}});
const Source DRIP = [](Take &take) { return bubble(take.rng.between_hz(900, 2200), 0.16)(take); };

} // namespace

// clang-format off
Family places() {
    return {LOOP, {
        {"amb_bees", 0, 10, {
            {[](Take &take) {
                Wave swarm(frames(take.length_s), 0.0f);
                for (int i = 0; i < 20; i++) mix(swarm, bee()(take), 0);
                return swarm;
            }},
            {air({.band = {350, 1200}, .swell_db = -4, .swells_a_second = 0.5}), 0, -17}}},
        {"amb_pond", 0, 10, {
            {paced(7, {{0, 0.35}, {0.3, 1}, {0.6, 0.45}, {1, 0.35}}, air({.band = {280, 1100}, .swell_db = -6, .swells_a_second = 1.5, .move = 0.3})), 0, -3},
            {scattered({.a_second = 6, .vary_db = 9}, POND_BUBBLE), 0, -1},
            {scattered({.a_second = 0.1, .vary_db = 0}, FROG_PLOP), 0, 0}}},
        {"oven_hum_loop", 0, 8, {
            {hum({{100, -2}, {200, 0}, {300, -7}, {400, -15}}, 0.25)},
            {air({.band = {180, 900}, .swell_db = -2, .swells_a_second = 0.8}), 0, -6},
            {scattered({.a_second = 0.5, .vary_db = 5, .even = 0.4}, hit({{1900, 0, 30}, {3100, -5, 20}})), 0, -14}}},
        {"mill_loop", 0, 8, {
            {paced(4, {{0, 0.62}, {0.3, 1}, {0.65, 0.75}, {1, 0.62}}, air({.band = {110, 480}, .swell_db = -3, .swells_a_second = 3}))},
            {paced(4, {{0, 0.5}, {0.3, 1}, {0.65, 0.7}, {1, 0.5}}, grains({.a_second = 260, .band = {500, 1900}, .ms = 4, .rare = 0.5})), 0, -10},
            {again(16, 0.5, hit({{230, 0, 70}, {510, -2, 55}, {1040, -8, 35}}, -16, 0.05), 0.02), 0.02, -1}}},
        {"loom_loop", 0, 8, {
            {again(9, 8 / 9.0, hit({{340, 0, 55}, {830, -1, 45}, {1500, -7, 25}}, -10), 0.01), 0.02, 0},
            {again(9, 8 / 9.0, hit({{260, 0, 60}, {610, -1, 50}, {1240, -7, 28}}, -12), 0.01), 0.02 + 4 / 9.0, -1},
            {again(18, 4 / 9.0, whoosh({0.24, {{0, 900}, {1, 2400}}, {{0, 0}, {0.5, 1}, {1, 0}}, 0.9}), 0.03), 0.13, -9}}},
        {"grill_sizzle_loop", 0, 8, {
            {muffled(5500, grains({.a_second = 400, .band = {2500, 6000}, .ms = 4, .rare = 0.5, .tone = 0.4}))},
            {muffled(5000, air({.band = {1900, 4500}, .swell_db = -4, .swells_a_second = 1.2})), 0, -3},
            {scattered({.a_second = 5, .vary_db = 8}, hit({{1250, 0, 14}, {2500, -2, 10}}, -4, 0.25)), 0, -5}}},
        {"press_loop", 0, 8.4, {
            {again(6, 1.4, rub({.length_s = 0.75, .a_second = {{0, 24}, {0.6, 46}, {1, 30}}, .modes = {{190, 0, 50}, {430, -1, 45}, {880, -6, 35}}}), 0.01), 0.02, -2},
            {again(6, 1.4, grains({.a_second = 420, .band = {500, 2600}, .ms = 7, .length_s = 0.55, .level = {{0, 0}, {0.4, 1}, {1, 0}}, .rare = 0.4, .tone = 0.6}), 0.02), 0.5, -3},
            {paced(6, {{0, 0.1}, {0.35, 0.5}, {0.6, 1}, {0.8, 0.3}, {1, 0.1}}, air({.band = {300, 1500}, .swell_db = -3, .swells_a_second = 4})), 0, -7},
            {again(18, 0.4667, DRIP, 0.3), 0.3, -7}}},
    }};
}
// clang-format on

} // namespace sounds
