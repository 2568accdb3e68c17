/*
 * Describes short interface sounds as layers of sources, the tap in one family and the rest in
 * another, and builds a steam whistle sample by sample for one of them. The tables render nothing
 * themselves; a source does its work once it's called with a Take.
 */
#include "kit/filters.h"
#include "noises.h"

namespace sounds {

namespace {

// Steam through three pipes: it comes up to pitch as the pressure does, and sags at the end.
Source steam_whistle(double length_s) {
    return [=](Take &take) {
        Wave out(frames(length_s));
        // Both curves run over the share of the length, not over seconds. Three semitones flat at
        // the start turns 440 Hz into 370.
        const Curve slide = {{0, -3}, {0.13, -0.2}, {0.25, 0}, {0.85, 0}, {1, -1.2}}; // semitones
        const Curve level = {{0, 0}, {0.09, 0.9}, {0.2, 1}, {0.78, 0.95}, {1, 0}};
        // One waver serves all three pipes, so the chord sways as a whole.
        Drift waver(take.rng, length_s, 14, -0.05, 0.05);
        for (double hz : {440.0, 554.4, 659.3}) {
            MovingFilter pipe;
            double phase = 0;
            for (size_t i = 0; i < out.size(); i++) {
                double along = double(i) / double(out.size()),
                       now_hz = hz * std::pow(2.0, (slide(along) + waver.at(double(i))) / 12);
                phase += TAU * now_hz / RATE;
                if (i % 32 == 0) pipe.tune(2 * now_hz, 5);
                pipe.step(take.rng.noise());
                double tone = std::sin(phase) + 0.16 * std::sin(2 * phase) + 0.1 * std::sin(3 * phase);
                // Breath leads and tone follows: the sines start at 40% and near full strength as
                // the exponential dies.
                out[i] += float((tone * (1 - 0.6 * std::exp(-along * 18)) + 1.8 * pipe.band + 0.1 * pipe.high) *
                                level(along));
            }
        }
        return out;
    };
}

const Source CARDBOARD_KNOCK = muffled(1500, hit({{250, 0, 30}, {390, -1, 28}, {600, -3, 22}}, -12, 0.16));

} // namespace

// clang-format off
Family interface_taps() {
    return {TAP, {
        {"ui_tap", 2, 0.05, {
            {hit({{700, 0, 32}, {1500, -7, 18}}, -22, 0.01)}}},
    }};
}

Family interface_sounds() {
    // CARDBOARD_KNOCK is a global, so call this once globals are set up, not from another file's
    // initialiser.
    return {EFFECT, {
        {"ui_open", 0, 0.18, {
            {whoosh({0.12, {{0, 500}, {1, 1500}}}), 0, -7},
            {Mar{.ring = 0.8, .force = 0.7}("G5"), 0.04}}},
        {"ui_toggle_on", 0, 0.12, {
            {run(Mar{.ring = 0.5, .force = 0.7}, "G5 D6", {.gap_s = 0.05})}}},
        {"ui_toggle_off", 0, 0.12, {
            {run(Mar{.ring = 0.5, .force = 0.7}, "D6 G5", {.gap_s = 0.05})}}},
        {"ui_deny", 0, 0.22, {
            {again(2, 0.09, Mar{.ring = 0.5, .force = 0.7}(165), 0, -1)},
            {again(2, 0.09, Mar{.ring = 0.35, .force = 0.6}(330), 0, -1), 0, -9}}},
        {"travel", 0, 0.6, {
            {whoosh({0.5, {{0, 300}, {0.55, 2500}, {1, 600}}, {{0, 0}, {0.5, 1}, {1, 0}}}), 0, -3},
            {run(Pan{.ring = 0.7}, "D5 G5 B5", {.gap_s = 0.08}), 0.14}}},
        {"gift_rattle", 3, 0.13, {
            {again(5, 0.023, CARDBOARD_KNOCK, 0.3, -1)}}},
        {"lunch_whistle", 0, 1.3, {
            {steam_whistle(1.3)}}},
    }};
}
// clang-format on

} // namespace sounds
