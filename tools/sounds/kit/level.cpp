/*
 * Brings clips to a level, keeps their peaks under a ceiling and cuts them to length, all in
 * place. Holding peaks takes loudness away, so the levelling repeats: scale the untouched copy,
 * hold, measure, correct. Both channels get the same gain curve, which keeps the stereo image
 * still.
 */
#include "level.h"

#include "measure.h"

#include <deque>

namespace sounds {

// `reach_s` must come to at least one frame, as the mean divides by it. On a loop the search wraps
// round, so the gain runs on smoothly over the seam.
void hold_peaks(Clip &clip, double ceiling_db, double reach_s) {
    const size_t n = clip.left.size(), reach = frames(reach_s);
    const double ceiling = gain(ceiling_db);
    auto index = [&](size_t i) {
        return clip.loop ? (i + 2 * n - 2 * reach) % n : i - 2 * reach;
    }; // i counts from -2 reach
    auto need = [&](size_t i) -> double {
        if (!clip.loop && (i < 2 * reach || i >= n + 2 * reach)) return 1.0;
        size_t at = index(i);
        double peak = std::abs(clip.left[at]);
        if (clip.stereo()) peak = std::max(peak, double(std::abs(clip.right[at])));
        return peak > ceiling ? ceiling / peak : 1.0;
    };
    if (peak_db(clip) <= ceiling_db) return;

    // The least gain needed within reach, then its mean within reach: never above what any sample needs.
    std::vector<double> least(n + 2 * reach);
    // Holds the candidates for the least gain, smallest in front. An older value that is no
    // smaller than the new one can't be the least again and is dropped.
    std::deque<std::pair<size_t, double>> window;
    for (size_t i = 0; i < n + 4 * reach; i++) {
        double wanted = need(i);
        while (!window.empty() && window.back().second >= wanted) window.pop_back();
        window.emplace_back(i, wanted);
        if (window.front().first + 2 * reach < i) window.pop_front();
        if (i >= 2 * reach) least[i - 2 * reach] = window.front().second;
    }
    std::vector<double> before(least.size() + 1, 0.0);
    for (size_t i = 0; i < least.size(); i++) before[i + 1] = before[i] + least[i];
    for (size_t i = 0; i < n; i++) {
        // With a reach of 2, least[j] covers samples j-4 to j. Sample i averages least[i] to
        // least[i+3], and all four windows contain i.
        double by = (before[i + 2 * reach] - before[i]) / double(2 * reach);
        clip.left[i] = float(clip.left[i] * by);
        if (clip.stereo()) clip.right[i] = float(clip.right[i] * by);
    }
}

double set_level(Clip &clip, double target_db, const std::function<double(const Clip &)> &measure, double ceiling_db,
                 double reach_s) {
    const Clip raw = clip;
    const double raw_peak_db = peak_db(raw);
    double by_db = target_db - measure(raw);
    for (int round = 0; round < 6; round++) {
        clip = raw;
        scale(clip.left, gain(by_db));
        scale(clip.right, gain(by_db));
        hold_peaks(clip, ceiling_db, reach_s);
        double missing_db = target_db - measure(clip);
        if (std::abs(missing_db) < 0.05) break;
        // A raw peak of -6 dB under a ceiling of -1.6 limits the corrected gain to 13.4 dB.
        by_db = std::min(by_db + missing_db, ceiling_db - raw_peak_db + 9); // rather too quiet than squashed
    }
    return std::max(0.0, raw_peak_db + by_db - ceiling_db);
}

void trim(Clip &clip, double longest_s) {
    double loud_db = loudest_db(clip, 0.02);
    // Both limits are relative to the loudest 20 ms, so quiet clips are treated like loud ones.
    // The lead keeps the 1.5 ms before the onset.
    size_t from = frames(silence_at_start_s(clip, loud_db - 40)), lead = frames(0.0015);
    from = from > lead ? from - lead : 0;
    size_t to = clip.left.size() - frames(silence_at_end_s(clip, loud_db - 54));
    const bool cut = to > from + frames(longest_s);
    if (cut) to = from + frames(longest_s);
    for (Wave *wave : {&clip.left, &clip.right}) {
        if (wave->empty()) continue;
        *wave = Wave(wave->begin() + long(from), wave->begin() + long(to));
        fade_in(*wave, 0.002);
        // A tail cut short gets a longer fade: 0.1 s for a limit of 0.4 s, and at most 0.25 s.
        fade_out(*wave, cut ? std::min(0.25, longest_s * 0.25) : 0.02);
    }
}

} // namespace sounds
