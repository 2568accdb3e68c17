#pragma once

#include <cmath>
#include <cstddef>
#include <numbers>
#include <vector>

namespace sounds {

constexpr int RATE = 44100; // frames a second, everywhere
constexpr double TAU = 2.0 * std::numbers::pi;

using Wave = std::vector<float>;

// A finished or half-finished recording. Mono keeps `right` empty.
struct Clip {
    Wave left, right;
    bool loop = false; // the end meets the start

    bool stereo() const { return !right.empty(); }
    double length_s() const { return double(left.size()) / RATE; }
};

inline size_t frames(double seconds) { return size_t(std::lround(seconds * RATE)); }
inline double gain(double db) { return std::pow(10.0, db / 20.0); }
inline double decibels(double gain) { return 20.0 * std::log10(std::max(gain, 1e-9)); }

// Adds a wave into another from frame `at` on. In a ring, what sticks out beyond the end goes on at the start;
// otherwise the target grows.
void mix(Wave &into, const Wave &what, size_t at, double by = 1.0, bool ring = false);
void scale(Wave &wave, double by);
void fade_in(Wave &wave, double seconds);
void fade_out(Wave &wave, double seconds);

// The loudest stretch of a wave, as plain RMS.
double loudest_rms(const Wave &wave, double window_s);

// Runs a filter over a wave. In a ring it has gone through the last part once before, so that its state at the seam
// is that of a sound without beginning.
template <class Step> void run_filter(Wave &wave, Step &&step, bool ring = false) {
    if (ring)
        for (size_t i = wave.size() - std::min(wave.size(), frames(2.5)); i < wave.size(); i++) step(wave[i]);
    for (float &sample : wave) sample = float(step(sample));
}

} // namespace sounds
