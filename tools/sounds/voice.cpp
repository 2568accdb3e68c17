/*
 * Renders an animal's call sample by sample. A softened saw wave, mixed with breath noise, goes
 * side by side through four moving band filters; their sum passes a low-pass for the mouth and a
 * fixed low cut, and is then scaled by the level. Pitch, filters and level are worked out anew
 * every 16 samples from the curves, with slow random drift on top, while the unevenness of the
 * cords is drawn once a swing.
 */
#include "voice.h"

#include "kit/filters.h"
#include "noises.h"

namespace sounds {

Source cry(const Cry &cry, double up, double stretch) {
    return [=](Take &take) {
        Rng &rng = take.rng;
        const double length_s = cry.length_s * stretch * rng.about(1, 0.04);
        Wave out(frames(length_s));
        // The throat follows size less than the pitch does: an `up` of 1.5 shifts the hollows by
        // 1.5^0.6, about 1.28.
        const double own_pitch = up * rng.about(1, 0.03), own_throat = std::pow(up, 0.6) * rng.about(1, 0.03);
        Drift wander(rng, length_s, 9, 0.98, 1.02), ease(rng, length_s, 12, 0.86, 1);
        Drift speed(rng, length_s, 5, 0.85, 1.15);

        Saw cords;
        Softener tilt(cry.press_hz);
        std::array<MovingFilter, 4> hollows;
        std::array<double, 4> strength = {gain(cry.hollow_db[0]), gain(cry.hollow_db[1]), gain(cry.hollow_db[2]),
                                          gain(cry.hollow_db[2] - 8)};
        MovingFilter lips;
        Biquad low_cut = high_pass(70);
        double jitter = 1, shimmer = 1, rough_phase = 0, shake_phase = 0, pitch = 0, level = 0, breath = 0;
        bool odd = false;
        for (size_t i = 0; i < out.size(); i++) {
            double along = double(i) / double(out.size());
            if (i % 16 == 0) {
                double rate = speed.at(double(i));
                // The factor 16 makes up for coming here only every 16th sample; the two must
                // match.
                rough_phase += TAU * cry.rough_hz * rate * 16 / RATE;
                shake_phase += TAU * cry.shake_hz * rate * 16 / RATE;
                double shake = std::sin(shake_phase);
                pitch = cry.pitch(along) * own_pitch * wander.at(double(i)) * (1 + cry.shake_pitch * shake);
                level = cry.level(along) * ease.at(double(i)) * (1 - cry.shake_level * (0.5 + 0.5 * shake));
                double flap = 0.5 + 0.5 * std::sin(rough_phase);
                level *= 1 - cry.rough * flap * flap;
                breath = cry.breath(along);
                const std::array<double, 4> centres = {cry.f1(along), cry.f2(along), cry.f3(along),
                                                       1.38 * cry.f3(along)};
                constexpr std::array WIDTHS_HZ = {90.0, 120.0, 200.0, 320.0};
                for (size_t f = 0; f < 4; f++) {
                    double hz = centres[f] * own_throat * (1 + 0.02 * shake);
                    // A hollow is at least 0.3 of the pitch wide, so that a high voice, with its
                    // overtones far apart, still sets it ringing. At 600 Hz the first gets 180 Hz
                    // instead of 90.
                    hollows[f].tune(hz, hz / (std::max(WIDTHS_HZ[f], 0.3 * pitch) * cry.width));
                }
                lips.tune(420 * std::pow(24.0, std::clamp(cry.mouth(along), 0.0, 1.0)), 0.7);
            }
            double swing = cords(pitch * jitter);
            if (cords.turned) {
                jitter = 1 + cry.rasp * rng.noise();
                odd = !odd;
                shimmer = rng.about(1, 0.06) * (odd ? 1 - cry.growl : 1);
            }
            // Breath comes in puffs, while the cords are open.
            double puff = rng.noise() * (0.35 + 0.65 * std::sin(cords.where() * TAU / 2));
            double source = tilt(swing * shimmer) * (1 - breath) + puff * breath * 0.9;
            double sum = 0.03 * source;
            for (size_t f = 0; f < 4; f++) {
                hollows[f].step(source);
                // The signs alternate because neighbouring band filters are out of phase between
                // their peaks and would cancel there if simply added.
                sum += (f % 2 ? -1 : 1) * strength[f] * hollows[f].band;
            }
            lips.step(sum);
            out[i] = float(low_cut(lips.low) * level);
        }
        fade_in(out, 0.003);
        fade_out(out, 0.012);
        return out;
    };
}

} // namespace sounds
