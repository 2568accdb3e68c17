/*
 * Turns a small set of voice settings into many animal calls, and adds breath, snorts and
 * hoofbeats made from noise and struck tones. Each Cry is a constant that the tables reuse at
 * other pitches and lengths, so one setting yields several variants of an animal and a change to
 * it is heard in all of them. The helpers return Sources that draw their random numbers from the
 * Take they are called with. The one-shot calls and the two 8 s loops are handed out as separate
 * families, and hooves serves both loops.
 */
#include "noises.h"
#include "voice.h"

namespace sounds {

namespace {

// A pair in a curve is a place in the call, from 0 to 1, and the value there; a lone number holds
// throughout. Designated initialisers have to keep the order in which Cry declares its fields, so
// a new line can't go just anywhere.
const Cry BOK = {
    .length_s = 0.1,
    .pitch = {{0, 340}, {0.35, 590}, {1, 300}},
    .f1 = {{0, 600}, {0.35, 980}, {1, 720}},
    .f2 = {{0, 1500}, {0.35, 2050}, {1, 1700}},
    .f3 = 3300,
    .level = {{0, 0}, {0.1, 1}, {0.45, 0.75}, {1, 0}},
    .mouth = {{0, 0.35}, {0.25, 1}, {1, 0.6}},
    .breath = 0.12,
    .press_hz = 2200,
    .growl = 0.12,
};
const Cry BEGAWK = {
    .length_s = 0.24,
    .pitch = {{0, 420}, {0.3, 760}, {0.7, 690}, {1, 430}},
    .f1 = {{0, 700}, {0.35, 1150}, {1, 850}},
    .f2 = {{0, 1600}, {0.35, 2250}, {1, 1800}},
    .f3 = 3400,
    .level = {{0, 0}, {0.12, 0.9}, {0.4, 1}, {0.75, 0.6}, {1, 0}},
    .mouth = {{0, 0.4}, {0.3, 1}, {1, 0.7}},
    .breath = 0.14,
    .press_hz = 2600,
    .growl = 0.15,
};
// Roughness makes this call: 20 a second over 0.8 s gives about 16 pulses, and at 0.85 they cut
// deep. The mouth stays at 0.62 throughout, so the movement comes from pitch and level.
const Cry BROOD = {
    .length_s = 0.8,
    .pitch = {{0, 255}, {0.35, 310}, {0.7, 285}, {1, 235}},
    .f1 = {{0, 560}, {0.5, 780}, {1, 600}},
    .f2 = {{0, 1350}, {0.5, 1650}, {1, 1400}},
    .f3 = 2800,
    .level = {{0, 0}, {0.12, 0.8}, {0.45, 1}, {0.8, 0.7}, {1, 0}},
    .mouth = 0.62,
    .breath = 0.12,
    .press_hz = 1500,
    .rough_hz = 20,
    .rough = 0.85,
};

// The mouth stays nearly shut for the first fifth and opens from 0.2 to 0.95 between 0.38 s and
// 0.76 s. Level and pitch climb in the same stretch, so these curves need to be moved together.
const Cry MOO = {
    .length_s = 1.9,
    .pitch = {{0, 92}, {0.2, 118}, {0.5, 152}, {0.8, 138}, {1, 104}},
    .f1 = {{0, 270}, {0.2, 320}, {0.45, 640}, {0.8, 520}, {1, 370}},
    .f2 = {{0, 760}, {0.3, 860}, {0.5, 1160}, {0.75, 1040}, {1, 820}},
    .f3 = {{0, 1750}, {0.35, 2000}, {0.6, 2120}, {1, 1800}},
    .level = {{0, 0}, {0.08, 0.45}, {0.25, 0.6}, {0.45, 1}, {0.8, 0.85}, {1, 0}},
    .mouth = {{0, 0.1}, {0.2, 0.2}, {0.4, 0.95}, {0.8, 0.85}, {1, 0.3}},
    .breath = {{0, 0.04}, {0.5, 0.08}, {1, 0.16}},
    .press_hz = 1700,
    .rough_hz = 27,
    .rough = 0.14,
    .growl = 0.22,
    .rasp = 0.025,
    .hollow_db = {0, -3, -8},
};
const Cry CALF = {
    .length_s = 1.0,
    .pitch = {{0, 185}, {0.35, 262}, {0.75, 235}, {1, 185}},
    .f1 = {{0, 400}, {0.35, 770}, {0.8, 700}, {1, 480}},
    .f2 = {{0, 1050}, {0.35, 1350}, {1, 1100}},
    .f3 = {{0, 2800}, {0.5, 3050}, {1, 2850}},
    .level = {{0, 0}, {0.1, 0.5}, {0.35, 1}, {0.75, 0.8}, {1, 0}},
    .mouth = {{0, 0.2}, {0.3, 1}, {0.8, 0.8}, {1, 0.4}},
    .breath = {{0, 0.05}, {1, 0.15}},
    .press_hz = 1500,
    .growl = 0.12,
};

// The tremble carries this call: 8.5 shakes a second make between seven and eight in 0.9 s. It
// works far more on the level, at 0.5, than on the pitch, where 0.03 of 272 Hz is about 8 Hz.
const Cry BAA = {
    .length_s = 0.9,
    .pitch = {{0, 235}, {0.15, 272}, {0.6, 258}, {1, 218}},
    .f1 = {{0, 420}, {0.13, 760}, {0.7, 700}, {1, 600}},
    .f2 = {{0, 1100}, {0.15, 1420}, {1, 1250}},
    .f3 = {{0, 2500}, {0.5, 2700}, {1, 2500}},
    .level = {{0, 0}, {0.1, 0.9}, {0.3, 1}, {0.75, 0.7}, {1, 0}},
    .mouth = {{0, 0.15}, {0.12, 0.95}, {1, 0.8}},
    .breath = {{0, 0.05}, {1, 0.14}},
    .press_hz = 2600,
    .growl = 0.08,
    .shake_hz = 8.5,
    .shake_pitch = 0.03,
    .shake_level = 0.5,
    .hollow_db = {0, -3, -9},
};

const Cry BARK = {
    .length_s = 0.15,
    .pitch = {{0, 250}, {0.3, 430}, {0.6, 330}, {1, 200}},
    .f1 = {{0, 450}, {0.3, 860}, {1, 520}},
    .f2 = {{0, 1100}, {0.3, 1550}, {1, 1200}},
    .f3 = 2800,
    .level = {{0, 0}, {0.05, 0.9}, {0.25, 1}, {0.6, 0.45}, {1, 0}},
    .mouth = {{0, 0.4}, {0.2, 1}, {0.6, 0.8}, {1, 0.3}},
    .breath = {{0, 0.45}, {0.2, 0.25}, {1, 0.35}},
    .press_hz = 1900,
    .growl = 0.35,
    .rasp = 0.06,
    .hollow_db = {0, -3, -9},
};
// Far lower than BARK, with a peak of 188 Hz against 430, and with the mouth held at 0.26 where
// BARK opens to 1. That keeps it soft and closed.
const Cry WOOF = {
    .length_s = 0.24,
    .pitch = {{0, 150}, {0.25, 188}, {1, 138}},
    .f1 = {{0, 320}, {0.3, 430}, {1, 340}},
    .f2 = 820,
    .f3 = 2300,
    .level = {{0, 0}, {0.1, 1}, {0.45, 0.6}, {1, 0}},
    .mouth = 0.26,
    .breath = 0.25,
    .press_hz = 1000,
    .growl = 0.25,
};

const Cry MEOW = {
    .length_s = 0.7,
    .pitch = {{0, 480}, {0.35, 745}, {0.6, 700}, {1, 510}},
    .f1 = {{0, 380}, {0.2, 480}, {0.5, 980}, {0.8, 700}, {1, 480}},
    .f2 = {{0, 2350}, {0.25, 2250}, {0.55, 1600}, {1, 950}},
    .f3 = {{0, 3300}, {0.5, 3600}, {1, 3000}},
    .level = {{0, 0}, {0.12, 0.45}, {0.4, 1}, {0.7, 0.75}, {1, 0}},
    .mouth = {{0, 0.2}, {0.15, 0.5}, {0.45, 1}, {0.8, 0.7}, {1, 0.3}},
    .breath = {{0, 0.06}, {0.5, 0.05}, {1, 0.14}},
    .press_hz = 2600,
    .shake_hz = 5.5,
    .shake_pitch = 0.012,
    .hollow_db = {0, -1, -8},
};

const Cry OINK = {
    .length_s = 0.2,
    .pitch = {{0, 108}, {0.6, 172}, {1, 140}},
    .f1 = {{0, 400}, {0.6, 560}, {1, 430}},
    .f2 = {{0, 900}, {0.65, 1450}, {1, 1200}},
    .f3 = {{0, 2100}, {0.6, 2500}, {1, 2200}},
    .level = {{0, 0}, {0.12, 0.9}, {0.55, 1}, {1, 0}},
    .mouth = {{0, 0.45}, {0.5, 0.8}, {1, 0.45}},
    .breath = {{0, 0.45}, {0.5, 0.3}, {1, 0.5}},
    .press_hz = 1700,
    .rough_hz = 65,
    .rough = 0.6,
    .growl = 0.3,
    .rasp = 0.05,
    .hollow_db = {0, -2, -8},
};

// Shakes the pitch much more than BAA does: 0.11 of the 1080 Hz peak is about 119 Hz, 11 times a
// second. The level ends at 0.1 and not at 0, because neigh lays a snort over the end.
const Cry NEIGH = {
    .length_s = 1.45,
    .pitch = {{0, 590}, {0.12, 1020}, {0.3, 1080}, {0.65, 720}, {1, 400}},
    .f1 = {{0, 850}, {0.2, 1150}, {0.7, 950}, {1, 750}},
    .f2 = {{0, 1800}, {0.2, 2150}, {1, 1600}},
    .f3 = {{0, 3100}, {0.3, 3400}, {1, 2800}},
    .level = {{0, 0}, {0.06, 0.8}, {0.25, 1}, {0.7, 0.75}, {1, 0.1}},
    .mouth = {{0, 0.6}, {0.1, 1}, {0.8, 0.85}, {1, 0.6}},
    .breath = {{0, 0.12}, {0.5, 0.12}, {1, 0.35}},
    .press_hz = 2400,
    .growl = 0.12,
    .shake_hz = 11,
    .shake_pitch = 0.11,
    .shake_level = 0.45,
    .hollow_db = {0, -3, -10},
};

// Loose lips in a stream of air.
Source snort(double length_s, double flap_hz, double low_hz, double high_hz) {
    // Mixes a low and a high band of noise and then opens and shuts both with one flapping gate.
    return [=](Take &take) {
        Wave out = whoosh({length_s,
                           {{0, low_hz}, {0.4, low_hz * 1.2}, {1, low_hz * 0.8}},
                           {{0, 0}, {0.15, 1}, {0.6, 0.7}, {1, 0}},
                           1.6})(take);
        Wave nose = whoosh({length_s, high_hz, {{0, 0}, {0.1, 1}, {0.6, 0.6}, {1, 0}}, 1.8})(take);
        mix(out, nose, 0, 0.7);
        double phase = 0;
        // Lets the flapping wander between 0.75 and 1.25 of its rate, for 45 Hz about 34 to 56, so
        // that it doesn't sound like a motor.
        Drift speed(take.rng, length_s, 10, 0.75, 1.25);
        for (size_t i = 0; i < out.size(); i++) {
            phase += TAU * flap_hz * speed.at(double(i)) / RATE;
            double open = 0.5 + 0.5 * std::sin(phase);
            // Squaring keeps the gate low for most of a flap: half open lets through 0.12 + 0.88 *
            // 0.25 = 0.34. The 0.12 leaves some air when the lips are shut. The gate comes after
            // the mix so that both bands flutter as one.
            out[i] *= float(0.12 + 0.88 * open * open);
        }
        return out;
    };
}

Source pant(int pairs) {
    std::vector<Layer> breaths;
    for (int i = 0; i < pairs; i++) {
        // Pairs start 0.303 s apart and hold two breaths of 0.15 s, so they follow each other
        // almost without a gap. Five pairs end at 1.212 + 0.3 = 1.512 s, inside the 1.6 s of
        // "dog_pant".
        double at_s = i / 3.3;
        // Adds one breath as two layers of noise, around a and around b Hz, with the higher one 4
        // dB softer. The capture by reference holds because the lambda is called only inside this
        // turn of the loop.
        auto breath = [&](double from_s, double a, double b, double db) {
            const Curve level = {{0, 0}, {0.35, 1}, {0.6, 0.7}, {1, 0}};
            breaths.push_back({whoosh({0.15, {{0, 0.85 * a}, {0.5, a}, {1, 0.9 * a}}, level, 2.2}), from_s, db});
            breaths.push_back({whoosh({0.15, {{0, 0.9 * b}, {0.5, b}, {1, 0.95 * b}}, level, 2.5}), from_s, db - 4});
        };
        breath(at_s, 900, 2600, -2 - i % 2);
        // The minus binds before %, and a remainder in C++ keeps the sign of the left side, so odd
        // pairs get -1 dB and even ones 0.
        breath(at_s + 0.15, 700, 1900, -i % 2);
    }
    return together(breaths);
}

// The snort comes in at 1.42 s, just before the voice stops at 1.45, and ends at 1.76 of 1.8 s.
// Only the voice follows up; the snort stays the same for each horse.
Source neigh(double up) { return together({{cry(NEIGH, up)}, {snort(0.34, 24, 620, 1900), 1.42, -7}}); }

// A horse walks in four beats; hind hooves fall lighter, and none of them quite on time.
const Source HOOF_LOW = hit({{190, -6, 90}, {420, 0, 80}, {790, -7, 50}, {1350, -12, 25}}, -17, 0.06);
// Built before main starts, like the other constants here. A global in another file must not call
// animals() or animal_loops() while it is being initialised, since the order between files isn't
// fixed.
const Source HOOF_HIGH = hit({{230, -7, 80}, {560, 0, 70}, {910, -1, 60}, {1680, -10, 25}}, -17, 0.06);
Source hooves(int strides) {
    return [=](Take &take) {
        Wave out(frames(take.length_s), 0.0f);
        constexpr std::array BEATS = {0.0, 0.27, 0.5, 0.76}, FORCE = {1.0, 0.7, 0.92, 0.64};
        for (int stride = 0; stride < strides; stride++)
            for (size_t leg = 0; leg < 4; leg++) {
                // A stride lasts length_s / strides, for 8 s and 7 strides 1.143 s, so the third
                // hoof of the first stride falls near 0.52 * 1.143 = 0.594 s. The added 0.02
                // outweighs the jitter of 0.018, which keeps the first hoof from falling before
                // frame 0.
                double at_s = (stride + BEATS[leg] + 0.018 * take.rng.noise() + 0.02) * take.length_s / strides;
                double force = FORCE[leg] * take.rng.about(1, 0.12);
                // Odd legs have the smaller values in FORCE and take the higher hoof, so weight
                // and tone change together.
                mix(out, (leg % 2 ? HOOF_HIGH : HOOF_LOW)(take), frames(at_s), force, true);
            }
        return out;
    };
}

} // namespace

// clang-format off
Family animals() {
    // Start times follow from the scaled lengths. In "hen_brood_2" the first call lasts 0.45 * 0.8
    // = 0.36 s, the second starts at 0.4 and lasts 0.4, which fills the 0.8 s exactly.
    return {EFFECT, {
        {"chicken_cluck_1", 0, 0.5, {{together({{cry(BOK), 0, -2}, {cry(BOK, 1.06), 0.17, -3}, {cry(BOK, 1.12, 1.2), 0.34}})}}},
        {"chicken_cluck_2", 0, 0.5, {{together({{cry(BOK, 1.05), 0, -4}, {cry(BOK, 1, 0.9), 0.13, -4}, {cry(BEGAWK), 0.25}})}}},
        {"chicken_cluck_3", 0, 0.5, {{together({{cry(BOK, 0.93, 1.1)}, {cry(BOK, 0.97, 0.8), 0.15, -5}, {cry(BOK, 0.9, 0.8), 0.26, -6}, {cry(BOK, 0.95, 1.1), 0.38, -3}})}}},
        {"hen_brood_1", 0, 0.8, {{cry(BROOD)}}},
        {"hen_brood_2", 0, 0.8, {{together({{cry(BROOD, 1.06, 0.45)}, {cry(BROOD, 0.97, 0.5), 0.4, -1}})}}},
        {"hen_brood_3", 0, 0.8, {{together({{cry(BROOD, 0.94, 0.7)}, {cry(BROOD, 1.04, 0.3), 0.56, -3}})}}},
        {"cow_moo_1", 0, 1.9, {{cry(MOO)}}},
        {"cow_moo_2", 0, 1.9, {{cry(MOO, 0.93, 1.04)}}},
        {"cow_moo_3", 0, 1.9, {{cry(MOO, 1.09, 0.87)}}},
        {"calf_moo_1", 0, 1.0, {{cry(CALF)}}},
        {"calf_moo_2", 0, 1.0, {{cry(CALF, 1.1, 0.9)}}},
        {"sheep_baa_1", 0, 0.9, {{cry(BAA)}}},
        {"sheep_baa_2", 0, 0.9, {{cry(BAA, 0.88, 1.08)}}},
        {"sheep_baa_3", 0, 0.9, {{cry(BAA, 1.16, 0.86)}}},
        {"dog_bark_1", 0, 0.5, {{together({{cry(BARK)}, {cry(BARK, 1.04), 0.3, -1}})}}},
        {"dog_bark_2", 0, 0.5, {{together({{cry(BARK, 0.94), 0, -1}, {cry(BARK, 1.02, 1.15), 0.27}})}}},
        {"dog_bark_3", 0, 0.5, {{together({{cry(BARK, 1.08, 0.85), 0, -3}, {cry(BARK, 1, 1.1), 0.32}})}}},
        {"dog_woof_soft", 0, 0.25, {{cry(WOOF)}}},
        {"dog_pant", 0, 1.6, {{pant(5)}}},
        {"cat_meow_1", 0, 0.7, {{cry(MEOW)}}},
        {"cat_meow_2", 0, 0.7, {{cry(MEOW, 1.08, 0.85)}}},
        {"cat_meow_3", 0, 0.7, {{cry(MEOW, 0.93, 1.12)}}},
        {"pig_oink_1", 0, 0.5, {{together({{cry(OINK)}, {cry(OINK, 1.1), 0.27, -1}})}}},
        {"pig_oink_2", 0, 0.5, {{together({{cry(OINK, 0.9, 0.8), 0, -3}, {cry(OINK, 1.05, 1.3), 0.21}})}}},
        {"pig_oink_3", 0, 0.5, {{together({{cry(OINK, 1.15, 1.1)}, {cry(OINK, 0.95, 0.8), 0.3, -3}})}}},
        {"pig_snort", 1, 0.5, {{snort(0.5, 45, 500, 1500)}}},
        {"horse_neigh_1", 0, 1.8, {{neigh(1)}}},
        {"horse_neigh_2", 0, 1.8, {{neigh(0.9)}}},
        {"horse_neigh_far", 0, 1.8, {{echoed(0.21, -13, muffled(2200, neigh(1.03)))}}},
    }};
}

Family animal_loops() {
    // The rates are chosen to give whole counts in 8 s, so that the rhythm carries on across the
    // seam: 1.25 a second makes 10 bumps and 9 a second 72 rattles. In "horse_steps" 3.5 a second
    // makes 28 rustles, as many as 7 strides have hooves. A new length needs new rates and a new
    // number of strides.
    return {LOOP, {
        {"cart_roll", 0, 8, {
            {air({.band = {60, 240}, .swell_db = -3, .swells_a_second = 1.25}), 0, -4},
            {scattered({.a_second = 1.25, .vary_db = 2, .even = 0.94}, hit({{95, 0, 90}, {210, -2, 60}, {480, -9, 40}}, -20, 0.08)), 0, -2},
            {scattered({.a_second = 9, .vary_db = 10, .even = 0.4}, hit({{640, 0, 28}, {1120, -3, 22}, {1900, -9, 14}}, -12, 0.15)), 0, -11},
            {hooves(7), 0, -2}}},
        {"horse_steps", 0, 8, {
            {hooves(7)},
            {scattered({.a_second = 3.5, .vary_db = 6, .even = 0.9}, grains({.a_second = 700, .band = {1500, 4500}, .ms = 2, .length_s = 0.06, .level = {{0, 1}, {1, 0}}})), 0, -19}}},
    }};
}
// clang-format on

} // namespace sounds
