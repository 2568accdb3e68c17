#include "wave.h"

#include <algorithm>

namespace sounds {

void mix(Wave &into, const Wave &what, size_t at, double by, bool ring) {
    if (ring) {
        size_t to = at % into.size();
        for (float sample : what) {
            into[to] += float(sample * by);
            if (++to == into.size()) to = 0;
        }
        return;
    }
    if (into.size() < at + what.size()) into.resize(at + what.size());
    for (size_t i = 0; i < what.size(); i++) into[at + i] += float(what[i] * by);
}

void scale(Wave &wave, double by) {
    for (float &sample : wave) sample = float(sample * by);
}

static double fade_curve(size_t i, size_t n) { return 0.5 - 0.5 * std::cos(std::numbers::pi * double(i) / double(n)); }

void fade_in(Wave &wave, double seconds) {
    size_t n = std::min(frames(seconds), wave.size());
    for (size_t i = 0; i < n; i++) wave[i] *= float(fade_curve(i, n));
}

void fade_out(Wave &wave, double seconds) {
    size_t n = std::min(frames(seconds), wave.size());
    for (size_t i = 0; i < n; i++) wave[wave.size() - 1 - i] *= float(fade_curve(i, n));
}

double loudest_rms(const Wave &wave, double window_s) {
    size_t window = std::min(frames(window_s), wave.size());
    if (!window) return 0;
    double sum = 0, most = 0;
    for (size_t i = 0; i < wave.size(); i++) {
        sum += double(wave[i]) * wave[i];
        if (i >= window) sum -= double(wave[i - window]) * wave[i - window];
        if (i + 1 >= window) most = std::max(most, sum);
    }
    return std::sqrt(most / double(window));
}

} // namespace sounds
