/*
 * Builds the recipes for owls, thunder, a rooster, crows, creaking wood and a squeaking screw as
 * one table of named effects. Nothing is rendered while the table is built: hoot, rumble and crack
 * return Sources, functions that fill a Wave once they are called with a Take, which brings the
 * random numbers. The voices and creaks take another way: constant Cry and Rub settings go through
 * cry and rub and are then layered with start times and levels.
 */
#include "kit/filters.h"
#include "noises.h"
#include "voice.h"

namespace sounds {

namespace {

// Cupped and breathy: a sine with a trace of its octave.
Source hoot(double hz, double length_s) {
    // Captures by value because the Source is called after hoot has returned, when references to
    // its parameters would dangle.
    return [=](Take &take) {
        Wave out(frames(length_s));
        // Both curves run over the share of the hoot that is done, from 0 to 1. For 380 Hz the
        // pitch starts at 361, reaches 380 after a quarter and sinks to about 357.
        const Curve bend = {{0, 0.95}, {0.25, 1}, {0.7, 0.99}, {1, 0.94}},
                    level = {{0, 0}, {0.2, 0.9}, {0.5, 1}, {1, 0}};
        Drift waver(take.rng, length_s, 10, 0.992, 1.008);
        Biquad breath = band_pass(hz * 1.5, 1.2);
        double phase = 0;
        for (size_t i = 0; i < out.size(); i++) {
            double along = double(i) / double(out.size());
            // The pitch changes from frame to frame, so its steps are summed; working the phase
            // out afresh from the current pitch would make the wave jump.
            phase += TAU * hz * bend(along) * waver.at(double(i)) / RATE;
            out[i] = float((std::sin(phase) + 0.09 * std::sin(2 * phase) + 0.03 * std::sin(3 * phase) +
                            0.22 * breath(take.rng.noise())) *
                           level(along));
        }
        return out;
    };
}

// Air torn open and falling shut, thrown back by clouds and hills in swells of uneven size.
Source rumble(Curve level, Curve dark_hz, int swells) {
    return [=](Take &take) {
        Wave out(frames(take.length_s));
        std::vector<std::array<double, 3>> rolls; // when, how long, how strong
        // Swells start in the first 85 % of the take, for 3 s before 2.55 s, which leaves the last
        // ones time to die away.
        for (int i = 0; i < swells; i++)
            rolls.push_back(
                {take.rng.range(0, take.length_s * 0.85), take.rng.range(0.1, 0.35), take.rng.range(0.4, 1)});
        MovingFilter first, second;
        Softener brown(60);
        Biquad low_cut = high_pass(52);
        for (size_t i = 0; i < out.size(); i++) {
            double t = double(i) / RATE, along = t / take.length_s, swell = 0.3;
            // Frame 0 passes this test too, so both filters are tuned before their first step.
            if (i % 32 == 0) {
                first.tune(dark_hz(along), 0.7);
                second.tune(dark_hz(along) * 1.6, 0.7);
            }
            // With strong 1 and long_s 0.2 a swell peaks near 0.54, about 0.08 s after its start.
            // Overlapping swells add up, on top of the 0.3 that is left between them.
            for (auto &[at_s, long_s, strong] : rolls)
                if (t > at_s) swell += strong * (1 - std::exp(-(t - at_s) / 0.05)) * std::exp(-(t - at_s) / long_s);
            double noise = take.rng.noise();
            first.step(noise * 0.25 + brown(noise) * 6);
            second.step(first.low);
            out[i] = float(low_cut(second.low) * swell * level(along));
        }
        return out;
    };
}

Source crack() {
    return [](Take &take) {
        Wave out;
        for (int i = 0; i < 5; i++) {
            Whoosh tear = {take.rng.range(0.15, 0.5),
                           {{0, take.rng.range(1500, 3200)}, {0.4, 700}, {1, 300}},
                           {{0, 1}, {0.1, 0.5}, {0.35, 0.12}, {1, 0}},
                           0.4};
            // The first tear starts at 0 so that the crack is heard at once; the other four follow
            // within 0.15 s.
            const double force = take.rng.range(0.5, 1), at_s = i ? take.rng.range(0, 0.15) : 0;
            mix(out, whoosh(tear)(take), frames(at_s), force);
        }
        return out;
    };
}

const Cry COCK = {
    .length_s = 0.19,
    .pitch = {{0, 430}, {0.4, 520}, {1, 480}},
    .f1 = {{0, 800}, {0.4, 1100}, {1, 900}},
    .f2 = 2100,
    .f3 = 3400,
    .level = {{0, 0}, {0.12, 1}, {0.7, 0.8}, {1, 0}},
    .mouth = {{0, 0.5}, {0.3, 1}, {1, 0.8}},
    .breath = 0.08,
    .press_hz = 3200,
    .growl = 0.14,
    .hollow_db = {0, -2, -8},
};
const Cry DOO = {
    .length_s = 0.88,
    .pitch = {{0, 620}, {0.12, 720}, {0.4, 700}, {0.7, 610}, {1, 440}},
    .f1 = {{0, 900}, {0.2, 1200}, {0.7, 1050}, {1, 800}},
    .f2 = {{0, 1900}, {0.2, 2250}, {1, 1800}},
    .f3 = {{0, 3300}, {1, 3050}},
    .level = {{0, 0}, {0.07, 1}, {0.5, 0.9}, {0.8, 0.5}, {1, 0}},
    .mouth = {{0, 0.6}, {0.12, 1}, {0.7, 0.9}, {1, 0.5}},
    .breath = {{0, 0.06}, {0.6, 0.1}, {1, 0.3}},
    .press_hz = 3200,
    .rough_hz = 31,
    .rough = 0.18,
    .growl = 0.18,
    .hollow_db = {0, -2, -8},
};

// The third argument of cry scales the length: the second syllable lasts 0.8 * 0.19 = 0.152 s and
// is over at 0.382 s, before the third starts at 0.42. DOO ends at 0.72 + 0.88 = 1.6 s, inside the
// 1.7 s of the effect.
Source crow(double up) {
    return together({{cry(COCK, up)},
                     {cry(COCK, 1.46 * up, 0.8), 0.23, -1},
                     {cry(COCK, 1.8 * up, 1.15), 0.42},
                     {cry(DOO, up), 0.72, 0.5}});
}

const Cry CAW = {
    .length_s = 0.42,
    .pitch = {{0, 440}, {0.25, 505}, {0.7, 470}, {1, 400}},
    .f1 = {{0, 1000}, {0.3, 1350}, {1, 1050}},
    .f2 = {{0, 2000}, {0.3, 2300}, {1, 2000}},
    .f3 = 3300,
    .level = {{0, 0}, {0.1, 1}, {0.65, 0.8}, {1, 0}},
    .mouth = {{0, 0.5}, {0.25, 1}, {1, 0.7}},
    .breath = 0.3,
    .press_hz = 3000,
    .rough_hz = 70,
    .rough = 0.75,
    .growl = 0.35,
    .rasp = 0.05,
    .hollow_db = {0, -2, -9},
};

const Rub BEAM = {
    .length_s = 0.7,
    .a_second = {{0, 15}, {0.5, 40}, {1, 19}},
    .modes = {{350, 0, 45}, {820, -2, 45}, {1600, -7, 30}},
    .level = {{0, 0}, {0.3, 1}, {0.55, 0.5}, {0.75, 0.9}, {1, 0}},
};
// The level peaks twice, at 0.125 s and 0.35 s, so one turn is heard as two strains.
const Rub SCREW = {
    .length_s = 0.5,
    .a_second = {{0, 90}, {0.6, 140}, {1, 112}},
    .modes = {{1200, 0, 30}, {2100, -2, 28}, {3300, -8, 20}},
    .level = {{0, 0}, {0.25, 1}, {0.5, 0.6}, {0.7, 1}, {1, 0}},
    .uneven = 0.06,
};

} // namespace

// clang-format off
Family ambience() {
    // The parts of an effect have to fit the seconds in its entry: the last hoot of "owl" ends at
    // 1.12 + 0.62 = 1.74 s of 2.
    return {EFFECT, {
        {"owl", 0, 2.0, {{echoed(0.29, -13, together({{hoot(380, 0.55)}, {hoot(378, 0.2), 0.85, -3}, {hoot(382, 0.62), 1.12}}))}}, -14},
        {"owl_2", 0, 2.0, {{echoed(0.29, -13, together({{hoot(342, 0.2), 0, -3}, {hoot(345, 0.2), 0.28, -3}, {hoot(340, 0.75), 0.6}}))}}, -14},
        {"thunder_near", 2, 3.0, {
            {crack(), 0, 0},
            {rumble({{0, 0.3}, {0.06, 1}, {0.4, 0.75}, {1, 0.03}}, {{0, 2600}, {0.07, 1100}, {0.3, 360}, {1, 130}}, 9), 0, 0}}},
        {"thunder_far", 2, 3.0, {
            {rumble({{0, 0.08}, {0.25, 0.9}, {0.5, 1}, {1, 0.02}}, {{0, 150}, {0.4, 190}, {1, 110}}, 6)}}},
        {"rooster_crow_1", 0, 1.7, {{echoed(0.17, -19, crow(1))}}},
        {"rooster_crow_2", 0, 1.7, {{echoed(0.19, -19, crow(0.92))}}},
        {"crow_far_1", 0, 1.2, {{echoed(0.23, -12, muffled(3000, together({{cry(CAW)}, {cry(CAW, 0.97, 0.95), 0.58, -2}})))}}},
        {"crow_far_2", 0, 1.2, {{echoed(0.26, -12, muffled(3000, together({{cry(CAW, 0.9, 0.8), 0, -2}, {cry(CAW, 0.93, 1.1), 0.5}})))}}},
        {"wood_creak", 3, 0.7, {{rub(BEAM)}}},
        {"press_squeak", 2, 0.5, {{rub(SCREW)}}},
    }};
}
// clang-format on

} // namespace sounds
