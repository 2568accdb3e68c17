/*
 * Builds the long background beds for seasons, nights and weather by laying sparse animal sounds
 * over steady wind, rain or howling. Birdsong is written as lists of Chirps, which sing renders
 * one after the other into a shared Wave while it moves a time cursor along. bird plays a fixed
 * list with small changes, and robin invents its Chirps as it goes. The resulting Sources are
 * strewn over a bed by scattered, so a song can differ each time it is heard.
 */
#include "kit/filters.h"
#include "noises.h"

namespace sounds {

namespace {

// One tone of a bird's song.
struct Chirp {
    double from_hz, to_hz, ms, gap_ms;
    // bird treats counts above 2 as a rough number and keeps 1 and 2 exact.
    int times = 1;
    double arch = 0; // share by which the pitch bows up between its ends
    double db = 0;
};

// Adds one tone to song at at_s and moves at_s on to where the next one starts, so calls have to
// come in the order of the song. up shifts the pitch of the whole tone.
void sing(Wave &song, double &at_s, const Chirp &chirp, double up, Rng &rng) {
    Wave tone(frames(chirp.ms / 1000 * rng.about(1, 0.06)));
    double phase = 0, from_hz = chirp.from_hz * up * rng.about(1, 0.012),
           to_hz = chirp.to_hz * up * rng.about(1, 0.012);
    for (size_t i = 0; i < tone.size(); i++) {
        double along = double(i) / double(tone.size()), hump = std::sin(along * TAU / 2);
        // The pitch glides by equal ratios, as the ear hears it: from 5000 to 3900 Hz it passes
        // about 4416 halfway. arch bends that path upwards; with 0.28 a glide from 3300 to 3500 Hz
        // reaches about 4350 in the middle.
        phase += TAU * from_hz * std::pow(to_hz / from_hz, along) * (1 + chirp.arch * hump) / RATE;
        // hump is 0 at the start and close to 0 at the end, so tones don't click. along stays
        // below 1, so hump is never negative, which matters because pow with the exponent 0.8
        // would then give NaN.
        double level = std::pow(hump, 0.8) * (1.1 - 0.35 * along);
        tone[i] = float((std::sin(phase) + 0.04 * std::sin(2 * phase)) * level);
    }
    mix(song, tone, frames(at_s), gain(chirp.db) * rng.about(1, 0.15));
    // Counts the length the tone really got, not chirp.ms, so a stretched tone can't run into the
    // next. The gap only moves the cursor: after the last tone it adds no silence to the song.
    at_s += double(tone.size()) / RATE + chirp.gap_ms / 1000 * rng.about(1, 0.1);
}

// A song, a little different every time it's sung.
Source bird(std::vector<Chirp> chirps) {
    return [=](Take &take) {
        Wave song;
        // Drawn once for each song, so all its tones shift together and the intervals between them
        // survive.
        double at_s = 0, up = take.rng.about(1, 0.02);
        for (const Chirp &chirp : chirps) {
            // The count varies by one either way, so 6 becomes 5, 6 or 7. Tones written once or
            // twice keep their count, which is why the alternating pairs of GREAT_TIT stay in
            // step.
            int times = chirp.times > 2 ? chirp.times - int(take.rng.pick(3)) + 1 : chirp.times;
            for (int i = 0; i < times; i++) sing(song, at_s, chirp, up, take.rng);
        }
        return song;
    };
}

// The robin makes it up as it goes: thin high tones, quick ripples, long falls.
Source robin() {
    return [](Take &take) {
        Wave song;
        double at_s = 0;
        // The limit is drawn again at each check. Four parts are certain, a fifth comes two times
        // in three, a sixth follows a fifth one time in three, and there is no seventh.
        for (int part = 0; part < 4 + int(take.rng.pick(3)); part++) {
            // The clamp holds glides in the bird's range: 5600 * 1.35 would be 7560 Hz and ends at
            // 6000, 2700 * 0.65 would be 1755 and ends at 2500.
            double hz = take.rng.between_hz(2700, 5600),
                   to_hz = std::clamp(hz * take.rng.range(0.65, 1.35), 2500.0, 6000.0);
            Chirp chirp = {hz, to_hz, take.rng.range(45, 190), take.rng.range(12, 60), 1, take.rng.range(-0.06, 0.1)};
            // Tones under 90 ms are repeated two to six times and become ripples; longer ones are
            // sung once.
            int times = chirp.ms < 90 ? 2 + int(take.rng.pick(5)) : 1;
            for (int i = 0; i < times; i++) sing(song, at_s, chirp, 1, take.rng);
        }
        return song;
    };
}

// clang-format off
const Source GREAT_TIT = bird({{5100, 4950, 75, 35}, {3700, 3600, 115, 60}, {5100, 4950, 75, 35}, {3700, 3600, 115, 60},
                               {5100, 4950, 75, 35}, {3700, 3600, 115, 60}, {5100, 4950, 75, 35}, {3700, 3600, 115, 60}});
// The first three tones are trills that step down, with 6, 6 and 4 repeats that bird varies. The
// last two come once each and form the flourish at the end.
const Source CHAFFINCH = bird({{5000, 3900, 48, 42, 6, 0, -3}, {4500, 3300, 52, 34, 6, 0, -1}, {3900, 2900, 60, 24, 4}, {2900, 4600, 75, 12}, {4700, 2700, 130, 0, 1, 0.05}});
const Source WARBLER = bird({{5400, 4700, 70, 45, 3, 0.03, -3}, {4700, 3900, 90, 45, 3, 0.03}, {3900, 3100, 120, 40, 3, 0.02}, {3100, 2600, 160, 0, 1, 0, -3}});
const Source SPARROW = bird({{3300, 3500, 85, 160, 3, 0.28}});
const Source COAL_TIT = bird({{4900, 4800, 130, 60}, {3900, 3850, 170, 90}, {4900, 4800, 130, 60}, {3900, 3850, 170, 0}});
// clang-format on

// Wings drawn over each other: three short pulses to a chirp, a chirp every half second or so.
Source cricket(double hz) {
    // The pulses are written straight into a buffer of 0.08 s and not mixed, so they have to fit
    // it. The third ends at 0.044 + 0.015 = 0.059 s; a fourth would end at 0.081 s and write past
    // the end.
    return [=](Take &take) {
        Wave chirp(frames(0.08), 0.0f);
        double f = take.rng.about(hz, 0.004);
        for (int pulse = 0; pulse < 3; pulse++)
            for (size_t i = 0; i < frames(0.015); i++) {
                double t = double(i) / RATE, hump = std::sin(t / 0.015 * TAU / 2);
                // Each pulse is stronger than the one before: 0.6, 0.8, then 1.
                chirp[frames(0.022 * pulse) + i] = float(std::sin(TAU * f * t) * hump * hump * (0.6 + 0.2 * pulse));
            }
        return chirp;
    };
}

Source frog(double hz) {
    // The upper mode sits at 1.9 times hz, for 760 at 1444 Hz, just under the 1500 given to
    // muffled. A much higher frog would lose it.
    return muffled(1500, rub({.length_s = 0.42,
                              .a_second = {{0, 30}, {1, 38}},
                              .modes = {{hz, 0, 22}, {1.9 * hz, -5, 14}},
                              .uneven = 0.05}));
}

// length_s has to be the length of the bed: 60 gives 1500 pulses, which are 25 a second only when
// spread over 60 s.
Source cicadas(double length_s) { // 25 pulses a second, rising and sinking with the heat
    return paced(int(25 * length_s), {{0, 0.25}, {0.4, 1}, {0.7, 0.5}, {1, 0.25}},
                 air({.band = {5000, 6600}, .swell_db = -14, .swells_a_second = 0.16, .sharp = 1.6}));
}

// Wrapped in a function so that each drop draws its own pitch; a plain bubble(...) here would
// settle on one pitch for good.
const Source DROP = [](Take &take) { return bubble(take.rng.between_hz(1000, 4000), 0.08)(take); };
const Source ICE = [](Take &take) {
    return run(Bell{.ring = 0.35, .force = 0.4}, take.rng.chance(0.5) ? "E7 B7" : "A7 D8 B7", {.gap_s = 0.07})(take);
};

} // namespace

// clang-format off
Family beds() {
    // Rates are low because a bed is long: 0.15 a second over 60 s is about nine chaffinch songs.
    // The three crickets run at 2.1, 1.85 and 2.35 a second, so they drift against each other and
    // don't lock into one beat. Muffled birds at -13 dB stand for those farther off.
    return {BED, {
        {"amb_spring_day", 0, 60, {
            {air({.band = {250, 1300}, .swell_db = -9, .swells_a_second = 0.2, .move = 0.2}), 0, -15, 0, true},
            {scattered({.a_second = 0.15, .vary_db = 5}, CHAFFINCH), 0, 0, -0.55},
            {scattered({.a_second = 0.13, .vary_db = 5}, GREAT_TIT), 0, -3, 0.6},
            {scattered({.a_second = 0.1, .vary_db = 5}, WARBLER), 0, -4, 0.15},
            {scattered({.a_second = 0.1, .vary_db = 4}, muffled(3800, WARBLER)), 0, -13, -0.8},
            {scattered({.a_second = 0.12, .vary_db = 4}, muffled(3800, SPARROW)), 0, -13, 0.85}}, -11},
        {"amb_summer_day", 0, 60, {
            {air({.band = {220, 1500}, .swell_db = -9, .swells_a_second = 0.2, .move = 0.25}), 0, 0, 0, true},
            {air({.band = {1600, 4800}, .swell_db = -14, .swells_a_second = 0.2, .move = 0.15}), 0, -13, 0, true},
            {cicadas(60), 0, -17, 0.4},
            {cicadas(60), 0, -20, -0.6},
            {scattered({.a_second = 0.1, .vary_db = 6}, SPARROW), 0, -2, -0.5},
            {scattered({.a_second = 0.05, .vary_db = 4}, WARBLER), 0, -5, 0.5}}, -14},
        {"amb_autumn_day", 0, 60, {
            {air({.band = {160, 1000}, .swell_db = -13, .swells_a_second = 0.17, .move = 0.35}), 0, 0, 0, true},
            {air({.band = {1800, 5200}, .swell_db = -20, .swells_a_second = 0.17, .move = 0.1}), 0, -13, 0, true},
            {paced(7, {{0, 0.1}, {0.4, 1}, {0.6, 0.5}, {1, 0.1}}, grains({.a_second = 130, .band = {2000, 6000}, .ms = 4, .rare = 0.8})), 0, -11, 0, true},
            {scattered({.a_second = 0.09, .vary_db = 4}, robin()), 0, -3, 0.45}}, -14},
        {"amb_winter_day", 0, 60, {
            {howl({400, 900}, 5), 0, -3, -0.4},
            {howl({430, 860}, 6), 0, -4, 0.4},
            {air({.band = {250, 1100}, .swell_db = -6, .swells_a_second = 0.25}), 0, -4, 0, true},
            {scattered({.a_second = 0.04, .vary_db = 4}, COAL_TIT), 0, -5, 0.5}}, -14},
        {"amb_night", 0, 60, {
            {scattered({.a_second = 2.1, .vary_db = 2, .even = 0.95}, cricket(4200)), 0, 0, -0.6},
            {scattered({.a_second = 1.85, .vary_db = 2, .even = 0.95}, cricket(4090)), 0, -3, 0.65},
            {scattered({.a_second = 2.35, .vary_db = 2, .even = 0.95}, cricket(4330)), 0, -6, 0.1},
            {scattered({.a_second = 0.45, .vary_db = 8}, frog(760)), 0, -8, 0.35},
            {scattered({.a_second = 0.3, .vary_db = 8}, frog(620)), 0, -9, -0.3},
            {air({.band = {180, 800}, .swell_db = -5, .swells_a_second = 0.15}), 0, -10, 0, true}}, -14},
        {"amb_winter_night", 0, 60, {
            {air({.band = {110, 480}, .swell_db = -8, .swells_a_second = 0.16, .move = 0.3}), 0, 0, 0, true},
            {howl({260, 520}, 4), 0, -8, 0.2},
            {scattered({.a_second = 0.07, .vary_db = 6}, ICE), 0, -15, -0.4},
            {scattered({.a_second = 0.05, .vary_db = 6}, ICE), 0, -17, 0.5}}, -9},
        {"rain", 0, 48, {
            {air({.band = {400, 3200}, .swell_db = -2, .swells_a_second = 0.4}), 0, 0, 0, true},
            {air({.band = {3000, 9000}, .swell_db = -2, .swells_a_second = 0.4}), 0, -8, 0, true},
            {grains({.a_second = 320, .band = {1200, 6500}, .ms = 3, .rare = 0.7}), 0, -5, 0, true},
            {scattered({.a_second = 60, .vary_db = 14}, DROP), 0, -6, 0, true}}},
        {"storm_layer", 0, 48, {
            {air({.band = {45, 260}, .swell_db = -12, .swells_a_second = 0.3, .move = 0.3}), 0, 0, 0, true},
            {howl({140, 290}, 3), 0, -4, -0.3},
            {howl({120, 250}, 3), 0, -5, 0.3}}},
        {"snow", 0, 48, {
            {air({.band = {220, 1000}, .swell_db = -5, .swells_a_second = 0.2, .move = 0.15}), 0, 0, 0, true},
            {grains({.a_second = 5, .band = {4500, 8000}, .ms = 9, .rare = 0.5, .tone = 0.8}), 0, -21, 0, true}}},
    }};
}
// clang-format on

} // namespace sounds
