/*
 * Builds the short sounds that answer the player, such as coins, goods, milk, tools and trucks,
 * along with one held loop and the loop of an idling engine. Struck tones, noise and pitched notes
 * are made as Sources and layered with a start time and a level in dB. Parts that several layers
 * or effects need are kept as constants or small functions above the tables. Layers of one effect
 * are tuned to each other by hand, so a change to one length or gap usually calls for a look at
 * its neighbours.
 */
#include "noises.h"
#include "voice.h"

namespace sounds {

namespace {

// A coin on coins: a clear tone, a trace of metal, and the small hop after it.
Source clink(Pitch pitch) {
    // Takes a pitch and returns a Source, so run can play it as an instrument over a list of
    // notes, just as it does with Bell and Mar. The hop comes 42 ms later, with half the force and
    // 9 dB softer.
    return together({
        {Bell{.ring = 0.25}(pitch)},
        {hit({{5150, 0, 35}, {7300, -4, 25}}), 0, -21},
        {Bell{.ring = 0.15, .force = 0.5}(pitch), 0.042, -9},
    });
}

const Source THUD = hit({{90, -3, 170}, {160, 0, 150}, {310, -1, 120}, {620, -8, 70}}, -14);
// Four knocks 28 ms apart, so the last falls about 84 ms after the first. "crate_thud" starts them
// 12 ms late, for the boards to answer the blow.
const Source PLANK_RATTLE = again(4, 0.028, hit({{520, 0, 30}, {980, -3, 25}}, -12, 0.15), 0.4, -3);
// Two peaks, at 14 ms and about 52 ms, make one note rustle twice. At 70 ms it fits the 85 ms
// between the notes in "money_out".
const Source BANKNOTE = grains({.a_second = 1400,
                                .band = {2000, 5000},
                                .ms = 2,
                                .length_s = 0.07,
                                .level = {{0, 0}, {0.2, 1}, {0.5, 0.5}, {0.75, 0.9}, {1, 0}},
                                .rare = 0.5});
// Lasts as long as "truck_arrive" and has to change with it. The tyres are loudest at 0.55 * 2.6 =
// 1.43 s, before the engine peaks at 1.82 s.
const Source TYRES = whoosh({2.6, {{0, 350}, {0.6, 900}, {1, 500}}, {{0, 0.1}, {0.55, 1}, {0.85, 0.4}, {1, 0}}, 0.5});

// One pull at the udder: a thin jet that drums on tin, duller as the pail fills.
Source milk_jet(double hz) {
    // The upper modes follow hz, for 900 at 1710 and 2790 Hz, so one number makes the whole pail
    // duller. The rate of 900 a second with uneven at 0.9 gives a spray where lower values in
    // other rubs give a creak.
    return rub({.length_s = 0.19,
                .a_second = 900,
                .modes = {{hz, 0, 25}, {1.9 * hz, -2, 18}, {3.1 * hz, -7, 12}},
                .level = {{0, 0}, {0.2, 1}, {0.6, 0.7}, {1, 0}},
                .uneven = 0.9});
}

} // namespace

// clang-format off
Family feedback() {
    // Notes carry meaning: "money_in" climbs from G5 to B5, while "money_out" falls from D5 to A4.
    // In "fish_splash" the bubble is wrapped in a function so that each of the ten draws its own
    // pitch; the last starts near 0.08 + 9 * 0.042 = 0.458 s and ends just inside 0.6 s.
    // "truck_arrive" ends at 16 strokes a second, where "truck_leave" begins. The drop from 36 to
    // 25 strokes in the latter, between 1.26 s and 1.5 s, goes with a dip in level and sounds like
    // a change of gear.
    return {EFFECT, {
        {"item_pick", 3, 0.12, {
            {Mar{.ring = 0.65, .bend_cents = 40}("D5")},
            {pop(600, 1174, 0.02), 0, -13}}},
        {"item_drop", 3, 0.14, {
            {Mar{.ring = 0.65, .force = 0.7}("A4")},
            {hit({{180, 0, 70}, {395, -8, 40}}), 0, -8}}},
        {"stack_full", 0, 0.3, {
            {again(2, 0.09, Mar{.ring = 0.65, .force = 0.65}("A4"), 0, -1.5)},
            {again(2, 0.09, hit({{300, 0, 40}})), 0, -12}}},
        {"coin_pick", 3, 0.18, {
            {clink("D6")}}},
        {"coin_all", 0, 0.7, {
            {run(clink, "D6 E6 G6 A6 E6 G6 A6 D7 D7", {.gap_s = 0.1, .hurry = 0.86, .swell_db = 3})}}},
        {"item_give", 0, 0.12, {
            {whoosh({0.1, {{0, 600}, {1, 1800}}})},
            {pop(420, 840, 0.04), 0.055, -1}}},
        {"sale", 0, 0.45, {
            {hit({{300, 0, 45}, {820, -5, 30}}), 0, -6},
            {hit({{1450, 0, 40}, {2900, -4, 30}}), 0.045, -14},
            {Bell{.ring = 0.5}("B6"), 0.06},
            {Bell{.ring = 0.45, .force = 0.5}("G6"), 0.06, -10}}},
        {"money_in", 0, 0.6, {
            {run(clink, "A6 D6 G6 E6 A6 D6", {.gap_s = 0.07, .hurry = 1.08, .swell_db = -5}), 0, -4},
            {run(Mar{.ring = 1.1}, "G5 B5", {.gap_s = 0.12}), 0.06}}},
        {"money_out", 0, 0.45, {
            {again(3, 0.085, BANKNOTE, 0.06), 0, -5},
            {run(Mar{.force = 0.7}, "D5 A4", {.gap_s = 0.12}), 0.05}}},
        {"fox_steal", 0, 0.4, {
            {whoosh({0.26, {{0, 400}, {1, 3000}}, {{0, 0}, {0.7, 1}, {1, 0}}}), 0, -2},
            {cry({.length_s = 0.17, .pitch = {{0, 760}, {0.25, 950}, {1, 600}}, .f1 = {{0, 800}, {0.4, 1250}, {1, 900}},
                  .f2 = 2300, .f3 = 3700, .level = {{0, 0}, {0.12, 1}, {0.5, 0.7}, {1, 0}}, .breath = 0.15}), 0.2}}},
        {"milk_pail", 2, 0.5, {
            {milk_jet(900)},
            {milk_jet(840), 0.27, -1.5},
            {whoosh({0.14, 3200, {{0, 0}, {0.2, 1}, {1, 0}}, 0.7}), 0, -12},
            {whoosh({0.14, 3000, {{0, 0}, {0.2, 1}, {1, 0}}, 0.7}), 0.25, -12}}},
        {"fish_splash", 2, 0.6, {
            {whoosh({0.34, {{0, 700}, {0.15, 2200}, {1, 1100}}, {{0, 0}, {0.06, 1}, {0.3, 0.4}, {1, 0}}, 0.5})},
            {pop(190, 420, 0.07), 0, -1},
            {grains({.a_second = 160, .band = {1800, 4000}, .ms = 5, .length_s = 0.45, .level = {{0, 0.2}, {0.2, 1}, {1, 0}}, .tone = 0.7}), 0.06, -9},
            {again(10, 0.042, [](Take &take) { return bubble(take.rng.between_hz(480, 1500), 0.14)(take); }, 0.45, -1), 0.08, -4}}},
        {"grain_pour", 0, 1.2, {
            {muffled(5500, grains({.a_second = 900, .band = {1500, 5500}, .ms = 3, .level = {{0, 0.1}, {0.3, 1}, {0.7, 0.8}, {1, 0}}, .rare = 0.4, .tone = 0.3}))},
            {grains({.a_second = 240, .band = {350, 900}, .ms = 9, .level = {{0, 0.1}, {0.4, 1}, {0.7, 0.8}, {1, 0}}, .tone = 0.4}), 0, -6},
            {whoosh({1.2, {{0, 900}, {1, 1300}}, {{0, 0}, {0.3, 1}, {0.7, 0.8}, {1, 0}}, 0.4}), 0, -10}}},
        {"scissors_snip", 2, 0.2, {
            {muffled(7000, whoosh({0.11, {{0, 3600}, {1, 6200}}, {{0, 0.1}, {0.8, 1}, {1, 0}}, 1.2})), 0, -4},
            {hit({{2900, 0, 85}, {4300, -4, 70}, {1250, -5, 45}}, -12), 0.085, -1}}},
        {"chop", 3, 0.15, {
            {hit({{180, -2, 105}, {420, 0, 85}, {1150, -7, 40}}, -6)},
            {whoosh({0.02, 2600, {{0, 1}, {1, 0}}, 0.8}), 0, -15}}},
        {"crate_thud", 3, 0.25, {
            {THUD},
            {PLANK_RATTLE, 0.012, -11}}},
        {"truck_arrive", 0, 2.6, {
            {engine({.length_s = 2.6, .strokes_a_second = {{0, 38}, {0.5, 30}, {0.85, 17}, {1, 16}},
                     .level = {{0, 0.05}, {0.35, 0.4}, {0.7, 1}, {0.92, 0.8}, {1, 0.3}},
                     .open_hz = {{0, 350}, {0.7, 2200}, {1, 1700}}, .clatter = 0.5})},
            {TYRES, 0, -10}}},
        {"truck_air_brake", 0, 0.9, {
            {muffled(5500, whoosh({0.9, {{0, 4300}, {0.1, 3600}, {1, 2400}}, {{0, 0}, {0.02, 1}, {0.12, 0.75}, {0.35, 0.25}, {0.7, 0.04}, {1, 0}}, 0.6}))},
            {hit({{240, 0, 40}, {700, -3, 30}}), 0, -12}}},
        {"truck_leave", 0, 3.0, {
            {engine({.length_s = 3.0, .strokes_a_second = {{0, 16}, {0.08, 18}, {0.42, 36}, {0.5, 25}, {1, 42}},
                     .level = {{0, 0.5}, {0.1, 1}, {0.4, 0.85}, {0.47, 0.4}, {0.54, 0.75}, {1, 0.03}},
                     .open_hz = {{0, 2600}, {0.5, 1700}, {1, 380}}, .clatter = 0.5})},
            {whoosh({3.0, {{0, 500}, {1, 800}}, {{0, 0}, {0.5, 1}, {1, 0}}, 0.5}), 0, -14}}},
    }};
}

Family held_loops() {
    // The 24 notes at 1/16 s fill the 1.5 s exactly, so the loop closes in rhythm, and the 24
    // metal hits fall on the same beats. Adding a note means changing the length and the count of
    // hits as well. The divisor is 16.0 because 1 / 16 in whole numbers would be 0.
    return {HELD_LOOP, {
        {"build_trickle", 0, 1.5, {
            {run(Bell{.ring = 0.22, .force = 0.6}, "D6 A6 E6 G6 D7 A6 G6 E6 A6 D6 G6 D7 E6 A6 D6 G6 A6 D7 G6 E6 D6 G6 E6 A6", {.gap_s = 1 / 16.0})},
            {again(24, 1 / 16.0, hit({{5150, 0, 30}, {7300, -4, 20}}, -14, 0.1)), 0, -22}}},
    }};
}

Family feedback_loops() {
    // Strokes and rattle both run at 15 a second, which makes 120 in 8 s: the rattle keeps to the
    // engine, and a whole number of strokes fits the loop. The rate lies just below the 16 of the
    // arriving and leaving truck, so the three can follow each other.
    return {LOOP, {
        {"truck_idle", 0, 8, {
            {engine({.length_s = 0, .strokes_a_second = 15, .open_hz = 1900, .uneven = 0.04, .clatter = 0.35})},
            {scattered({.a_second = 15, .vary_db = 9, .even = 0.9}, hit({{640, 0, 25}, {1130, -3, 20}}, -12, 0.1)), 0, -17}}},
    }};
}
// clang-format on

} // namespace sounds
