/*
 * Describes short tunes as tables in which a layer names a source, then its start in seconds and
 * its level in dB. Nothing is rendered here; a source makes its samples when it's called with a
 * Take. The sources at the top add noises to the instruments, GLASS_AIR in both tables. Start
 * times are written out by hand and have to agree with the gaps inside the runs, so whoever
 * changes a gap or a number of notes must move the layers that follow. Both functions read these
 * globals and must run after they're set up.
 */
#include "noises.h"

namespace sounds {

namespace {

// The partials have lost 40 dB within 60 ms, so the two blows in build_done, 0.14 s apart, stay
// distinct.
const Source HAMMER = hit({{310, 0, 60}, {760, -3, 45}, {1480, -8, 30}}, -8);
// The rate runs over the share of the length: 22 a second at first, 48 at 0.35 s and 30 at the
// end. In land_open it's over at 0.7 s, before the first brass at 0.9.
const Source GATE = rub({.length_s = 0.7,
                         .a_second = {{0, 22}, {0.5, 48}, {1, 30}},
                         .modes = {{310, 0, 40}, {760, -2, 40}, {1450, -5, 30}, {2300, -12, 20}}});
// The pops are rendered inside the lambda with the caller's take, so the two chirps in
// season_spring are each made anew rather than copied from one wave.
const Source CHIRP = [](Take &take) { // a small bird close by
    Wave out;
    // The last pop is at full level and the two before it at 0.7. The 0.1 only has to fall between
    // 0.075 and 0.15; if the times move, it must still pick out the last one.
    for (double at_s : {0.0, 0.075, 0.15}) mix(out, pop(3300, 4700, 0.055)(take), frames(at_s), at_s > 0.1 ? 1 : 0.7);
    return out;
};
// Grains of 3 ms at 700 a second lie about two deep (700 * 0.003 = 2.1), so single ones still
// show. The level swells twice, fully at 0.225 s and more softly at 0.585.
const Source RUSTLE = grains({.a_second = 700,
                              .band = {2200, 6000},
                              .ms = 3,
                              .length_s = 0.9,
                              .level = {{0, 0}, {0.25, 1}, {0.45, 0.35}, {0.65, 0.8}, {1, 0}},
                              .rare = 0.6});
// Fewer but far longer grains than in RUSTLE: 70 a second of 60 ms lie about four deep (4.2) and
// blend into one another. The level peaks half way, so in jingle_star, where the layer starts at
// 0.5 s, the peak comes at 0.95.
const Source GLASS_AIR = grains({.a_second = 70,
                                 .band = {3100, 7000},
                                 .ms = 60,
                                 .length_s = 0.9,
                                 .level = {{0, 0}, {0.5, 1}, {1, 0.2}},
                                 .tone = 1});
// fox brings it in at 0.66 s, just as the fourth plucked note, begun at 0.48 and 0.2 s long, is
// ending.
const Source YELP_FAR = muffled(1800, pop(620, 980, 0.1));

// Each entry in jingles ends with this value, so changing it moves that whole family at once.
// plain_jingles puts a figure of its own in the same place for each entry.
constexpr double ROOM = -9; // dB: the band's hall, as in the music

} // namespace

// Everything is in G major, on the music's own instruments.
// clang-format off
Family jingles() {
    // A layer that follows a run starts where the run's gaps end: three notes at 0.15 s put the
    // held D6 of jingle_mission at 0.45, and eight at 0.085 put the pan of jingle_star at 0.68. In
    // season_summer the tunes step by 0.16 and 0.24 s, two and three strokes of the 0.08 s shaker,
    // so they stay on its grid. In jingle_victory the kicks fall at 0, 0.64, 1.28 and 1.92 s with
    // claps half way between them, and the single kick at 2.56, eight beats in, opens the last
    // chord.
    return {JINGLE, {
        {"build_done", 0, 1.4, {
            {again(2, 0.14, HAMMER, 0, 1), 0, -3, -0.2},
            {strum("G4 D5 G5 B5", 0.9), 0.3, 0, -0.15},
            {Bell{.ring = 0.8}("G6"), 0.37, -7, 0.25},
            {mar("G4"), 0.3, -5, 0.2}}, ROOM},
        {"jingle_small", 0, 1.2, {
            {run(Pan{.ring = 1.3}, "D5 E5 G5 B5", {.gap_s = 0.1, .swell_db = 3}), 0, 0, 0.1},
            {mar("G4"), 0.3, -8, -0.3},
            {Bell{.ring = 0.5, .force = 0.5}("D7"), 0.4, -15, 0.3}}, ROOM},
        {"jingle_mission", 0, 1.5, {
            {run(pan, "G5 G5 B5", {.gap_s = 0.15}), 0, 0, 0.15},
            {run(mar, "E5 E5 G5", {.gap_s = 0.15}), 0, -4, -0.25},
            {Pan{.ring = 1.8}("D6"), 0.45, 1, 0.15},
            {Mar{.ring = 2}("B5"), 0.45, -3, -0.25},
            {strum("G4 D5 G5 B5", 0.9), 0.45, -6, -0.1}}, ROOM},
        {"gift_arrive", 0, 1.3, {
            {run(Uke{.length_s = 0.5}, "G4 A4 B4 D5 E5 G5 A5 B5 D6 E6 G6", {.gap_s = 0.062, .swell_db = 4}), 0, 0, -0.1},
            {run(Bell{.ring = 0.6}, "D7 B6 G6", {.gap_s = 0.07}), 0.66, -8, 0.25}}, ROOM},
        {"rush_start", 0, 1.4, {
            {again(3, 0.2, hand_bell("D6"), 0, 0.5), 0, 0, 0.15},
            {drum_roll(0.95), 0.1, -5, -0.15},
            {drum(160), 1.06, -3, -0.15}}, ROOM},
        {"vip_announce", 0, 1.5, {
            {run(Brass{.length_s = 0.12}, "D5 D5", {.gap_s = 0.17}), 0, -1, -0.1},
            {run(Brass{.length_s = 0.12}, "B4 B4", {.gap_s = 0.17}), 0, -7, 0.2},
            {Brass{.length_s = 0.7, .bright_hz = 2800}("G5"), 0.34, 0, -0.1},
            {Brass{.length_s = 0.7}("D5"), 0.34, -6, 0.2},
            {Bell{.ring = 0.6}("D7"), 0.36, -17, 0.3}}, ROOM},
        {"welcome_back", 0, 1.5, {
            {strum("G4 C4 E4 C5", 0.28), 0, -1, -0.15},
            {strum("A4 D4 F#4 A4", 0.28), 0.27, -1, -0.15},
            {strum("G4 D4 G4 B4", 0.9), 0.54, 0, -0.15},
            {[](Take &take) { return whistle({{0, 0.24, Pitch("B5").hz}, {0.27, 0.5, Pitch("D6").hz}}, take.rng); }, 0.54, -5, 0.15}}, ROOM},
        {"season_spring", 0, 1.5, {
            {run(Bell{.ring = 0.7}, "G5 A5 B5 D6", {.gap_s = 0.13}), 0, 0, 0.1},
            {strum("G4 D5 G5", 0.8), 0.39, -7, -0.2},
            {CHIRP, 0.3, -13, -0.5},
            {CHIRP, 0.72, -11, 0.5}}, ROOM},
        {"season_summer", 0, 1.5, {
            {run(Pan{.ring = 1.2}, "G5 B5 D6", {.gap_s = 0.16}), 0, 0, 0.1},
            {Pan{.ring = 1.8}("E6"), 0.48, 0, 0.1},
            {run(Mar{.ring = 1.5}, "G4 D5 G4 D5", {.gap_s = 0.24}), 0, -7, -0.3},
            {shaker(13, 0.08), 0, -17, -0.1}}, ROOM},
        {"season_autumn", 0, 1.5, {
            {run(Hollow{.length_s = 0.16}, "E5 D5 B4", {.gap_s = 0.19}), 0, 0},
            {Hollow{.length_s = 0.45}("G4"), 0.57, 0},
            {strum("G4 D4 G4 B4", 0.8), 0.57, -8, -0.25},
            {RUSTLE, 0.2, -15, 0.3}}, ROOM},
        {"season_winter", 0, 1.5, {
            {run(Bell{.ring = 0.8}, "B6 A6 E6 D6", {.gap_s = 0.15}), 0, 0, 0.1},
            {run(Bell{.ring = 0.8, .force = 0.5}, "G5 G5", {.gap_s = 0.45}), 0, -8, -0.2},
            {sleigh_bells(6, 0.15), 0, -11, -0.1}}, ROOM},
        {"jingle_star", 0, 2.2, {
            {run(Bell{.ring = 0.9}, "G5 A5 B5 D6 E6 G6 A6 B6", {.gap_s = 0.085, .swell_db = 3}), 0, 0, 0.1},
            {strum("G4 D5 G5 B5", 1.2), 0.6, -6, -0.2},
            {GLASS_AIR, 0.5, -16, -0.3, true},
            {Pan{.ring = 1.6}("D6"), 0.68, -6, -0.1}}, ROOM},
        {"land_open", 0, 2.7, {
            {GATE, 0, -7, -0.3},
            {drum_roll(0.62), 0.3, -7, 0.1},
            {Brass{.length_s = 0.2}("C5"), 0.9, -2, -0.15},
            {Brass{.length_s = 0.2}("E5"), 0.9, -5, 0.15},
            {Brass{.length_s = 0.2}("D5"), 1.15, -2, -0.15},
            {Brass{.length_s = 0.2}("F#5"), 1.15, -5, 0.15},
            {Brass{.length_s = 0.75, .bright_hz = 2800}("G5"), 1.4, 0, -0.15},
            {Brass{.length_s = 0.75}("B4"), 1.4, -4, 0.15},
            {strum("G4 D4 G4 B4", 1.1), 1.4, -4, -0.25},
            {run(Pan{.ring = 1.4}, "B5 D6 G6", {.gap_s = 0.09}), 1.42, -4, 0.25},
            {drum(105), 1.4, -4}}, ROOM},
        {"jingle_big", 0, 3.0, {
            // C, D, then G held; a beat is 0.3 s
            {strum("G4 C4 E4 C5", 0.28), 0, -3, -0.25},
            {strum("C5 E4 C4 G4", 0.14, 0.6), 0.3, -7, -0.25},
            {strum("A4 D4 F#4 A4", 0.28), 0.45, -3, -0.25},
            {strum("A4 F#4 D4 A4", 0.14, 0.6), 0.75, -7, -0.25},
            {strum("G4 D4 G4 B4", 1.9), 0.9, -2, -0.25},
            {run(Bass{}, "C3 D3", {.gap_s = 0.45}), 0, -4},
            {Bass{.length_s = 1.2}("G2"), 0.9, -3},
            {run(Pan{.ring = 1.2}, "E5 G5 C6", {.gap_s = 0.15}), 0, -1, 0.1},
            {run(Pan{.ring = 1.2}, "F#5 A5 D6", {.gap_s = 0.15}), 0.45, -1, 0.1},
            {Pan{.ring = 2.6}("G6"), 0.9, 0, 0.1},
            {Pan{.ring = 2}("D6"), 0.9, -4, 0.1},
            {run(mar, "C5 E5 C5 D5 F#5 D5", {.gap_s = 0.15}), 0, -6, 0.35},
            {run(Mar{.ring = 1.5}, "G5 D5 B5 G5 D6", {.gap_s = 0.15}), 0.9, -7, 0.35},
            {Brass{.length_s = 1.3}("B4"), 0.9, -8, -0.1},
            {Brass{.length_s = 1.3}("G5"), 0.9, -7, 0.1},
            {again(3, 0.45, kick()), 0, -5},
            {cymbal(2.1), 0.9, -15, 0.1, true}}, ROOM},
        {"jingle_victory", 0, 5.5, {
            // four bars of C D G G, a beat 0.32 s: call, answer, and everybody on the last chord
            {run(Brass{.length_s = 0.14}, "G5 G5", {.gap_s = 0.16}), 0, -2, -0.1},
            {Brass{.length_s = 0.26}("C6"), 0.32, -1, -0.1},
            {Brass{.length_s = 0.26}("G5"), 0.64, -2, -0.1},
            {run(Brass{.length_s = 0.14}, "A5 A5", {.gap_s = 0.16}), 0.96, -2, -0.1},
            {Brass{.length_s = 0.26}("D6"), 1.28, -1, -0.1},
            {Brass{.length_s = 0.26}("A5"), 1.6, -2, -0.1},
            {run(Brass{.length_s = 0.14}, "B5 A5 G5 A5", {.gap_s = 0.16}), 1.92, -2, -0.1},
            {Brass{.length_s = 1.7, .bright_hz = 2900}("B5"), 2.56, 0, -0.1},
            {run(Brass{.length_s = 0.26}, "E5 E5", {.gap_s = 0.32}), 0.32, -7, 0.2},
            {run(Brass{.length_s = 0.26}, "F#5 F#5", {.gap_s = 0.32}), 1.28, -7, 0.2},
            {Brass{.length_s = 0.5}("D5"), 1.92, -7, 0.2},
            {Brass{.length_s = 1.7}("G5"), 2.56, -5, 0.2},
            {Brass{.length_s = 1.7}("D5"), 2.56, -6, 0.1},
            {again(3, 0.32, strum("G4 C4 E4 C5", 0.3)), 0, -5, -0.3},
            {again(3, 0.32, strum("A4 D4 F#4 A4", 0.3)), 0.96, -5, -0.3},
            {again(2, 0.32, strum("G4 D4 G4 B4", 0.3)), 1.92, -5, -0.3},
            {strum("G4 D4 G4 B4", 2), 2.56, -3, -0.3},
            {run(Bass{.length_s = 0.8}, "C3 D3", {.gap_s = 0.96}), 0, -4},
            {run(Bass{}, "G2 D3", {.gap_s = 0.32}), 1.92, -4},
            {Bass{.length_s = 1.8}("G2"), 2.56, -3},
            {run(Pan{.ring = 1.6}, "G5 B5 D6 G6", {.gap_s = 0.08}), 2.56, -3, 0.25},
            {run(Mar{.ring = 1.6}, "D6 B5 G5 D5 G5 B5 D6 G6", {.gap_s = 0.16}), 2.72, -9, 0.35},
            {run(Bell{.ring = 1.1}, "B6 D7 G7", {.gap_s = 0.1}), 2.9, -13, 0.3},
            {again(4, 0.64, clap(), 0.01), 0.32, -9, 0, true},
            {again(5, 0.16, clap(), 0.02, -1.5), 2.56, -9, 0, true},
            {again(4, 0.64, kick()), 0, -5},
            {drum_roll(0.6), 1.92, -11, 0.1},
            {kick(), 2.56, -4},
            {cymbal(2.6), 2.56, -14, 0, true}}, ROOM},
    }};
}

// A pitch may be a note name or a plain number of Hz. toot and truck_hurry use numbers, and both
// their pairs, 311 with 370 and 415 with 494, are a minor third apart.
Family plain_jingles() {
    // Brass adds 90 ms of release to its length: a toot of 0.19 s takes 0.28 and clears the next
    // at 0.3, while the 0.07 s blasts of truck_hurry take 0.16 and run 10 ms into one another.
    // Starts follow the gaps here too: in upgrade_done the bell enters at 0.14 s with the third
    // note (2 * 0.07), and in alert_loss the long note comes at 2 * 0.19 = 0.38. The two runs in
    // dusk share a gap of 0.75 s, which keeps their octaves together.
    return {PLAIN_JINGLE, {
        {"upgrade_done", 0, 0.7, {
            {run(Mar{.ring = 1.1}, "G5 B5 D6", {.gap_s = 0.07, .swell_db = 2})},
            {Bell{.ring = 0.6}("D7"), 0.14, -9}}, -13},
        {"jingle_tut", 0, 0.7, {
            {uke("D5"), 0, 0},
            {Mar{.ring = 1.5}("G5"), 0.14, 0},
            {uke("B4"), 0.14, -7}}, -13},
        {"toot", 0, 0.7, {
            {again(2, 0.3, muffled(1500, together({{Brass{.length_s = 0.19, .bright_hz = 1500}(311)}, {Brass{.length_s = 0.19, .bright_hz = 1500}(370), 0, -1}})))}}, -17},
        {"truck_hurry", 0, 0.5, {
            {again(3, 0.15, muffled(1900, together({{Brass{.length_s = 0.07, .bright_hz = 1900}(415)}, {Brass{.length_s = 0.07, .bright_hz = 1900}(494), 0, -1}})))}}, -17},
        {"golden_egg_spawn", 0, 1.2, {
            {run(Bell{.ring = 0.6}, "G5 B5 D6 G6 B6 D7", {.gap_s = 0.085, .swell_db = -3})},
            {GLASS_AIR, 0.15, -13}}, -9},
        {"dusk", 0, 3.0, {
            {muffled(2600, run(Bell{.ring = 2.2, .force = 0.5}, "G4 D4", {.gap_s = 0.75, .swell_db = -2}))},
            {muffled(2600, run(Bell{.ring = 1.6, .force = 0.4}, "G5 D5", {.gap_s = 0.75, .swell_db = -2})), 0, -13}}, -3},
        {"alert_soft", 0, 0.6, {
            {run(Mar{.ring = 1.4, .force = 0.7}, "D5 B4", {.gap_s = 0.13})},
            {again(2, 0.13, hit({{820, 0, 30}, {1650, -6, 18}})), 0, -13}}, -15},
        {"alert_loss", 0, 0.9, {
            {muffled(1300, run(Brass{.length_s = 0.13, .bright_hz = 1300}, "B4 G4", {.gap_s = 0.19}))},
            {muffled(1300, Brass{.length_s = 0.36, .bright_hz = 1300}("E4")), 0.38}}, -13},
        {"stall_losing", 0, 0.7, {
            {muffled(1600, hit({{420, 0, 110}, {655, -4, 90}, {1010, -8, 60}})), 0, -5},
            {run(Mar{.ring = 1.4, .force = 0.6}, "A4 G4", {.gap_s = 0.15}), 0.13}}, -15},
        {"fox", 0, 1.0, {
            {run(Uke{.length_s = 0.2, .force = 0.6}, "E3 G3 F#3 E3", {.gap_s = 0.16})},
            {YELP_FAR, 0.66, -13}}, -11},
    }};
}
// clang-format on

} // namespace sounds
