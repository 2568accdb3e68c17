/*
 * Puts numbers on a clip without changing it: level, loudness, silence, spectrum, likeness and the
 * state of a loop's seam. Levels rest on means of power over both channels. The spectral figures
 * mix to mono and share one windowed Fourier transform, whose sums have no absolute scale, so they
 * are used for ratios and places of peaks. Small floors under divisions and logarithms keep the
 * ratios finite for silence.
 */
#include "measure.h"

#include "filters.h"

#include <array>
#include <complex>

namespace sounds {

static Wave to_mono(const Clip &clip) {
    Wave mono = clip.left;
    for (size_t i = 0; i < clip.right.size(); i++) mono[i] = 0.5f * (mono[i] + clip.right[i]);
    return mono;
}

// The mean of both channels, not the sum, and a mono clip counts as two equal channels. So the
// same sound has the same level in mono and in stereo.
static double power(const Clip &clip, size_t i) {
    double left = clip.left[i], right = clip.stereo() ? clip.right[i] : left;
    return 0.5 * (left * left + right * right);
}

double peak_db(const Clip &clip) {
    double peak = 0;
    for (const Wave *wave : {&clip.left, &clip.right})
        for (float sample : *wave) peak = std::max(peak, std::abs(double(sample)));
    return decibels(peak);
}

struct Extremes {
    double least = 1e9, most = 0;
};

static Extremes window_power(const Clip &clip, double window_s) {
    // A clip shorter than the window is measured as a whole.
    size_t length = clip.left.size(), window = std::min(frames(window_s), length);
    Extremes found;
    double sum = 0;
    for (size_t i = 0; i < length; i++) {
        sum += power(clip, i);
        // The sum slides along: the new frame comes in and the one that left the window goes out,
        // so the cost does not grow with the window.
        if (i >= window) sum -= power(clip, i - window);
        // No result until the first window is full: with 3 frames, from i = 2 on.
        if (i + 1 < window) continue;
        found.least = std::min(found.least, sum / double(window));
        found.most = std::max(found.most, sum / double(window));
    }
    return found;
}

double loudest_db(const Clip &clip, double window_s) { return decibels(std::sqrt(window_power(clip, window_s).most)); }

double quietest_db(const Clip &clip, double window_s) {
    // Adding and subtracting can leave a rounding error just below 0, and its root would not be a
    // number.
    return decibels(std::sqrt(std::max(0.0, window_power(clip, window_s).least)));
}

// The two filters of the broadcasters' loudness measure, for any sample rate.
static Biquad ear_shelf() {
    // The tangent makes up for the way a digital filter squeezes high pitches, so the corner stays
    // in place at any rate.
    double k = std::tan(TAU / 2 * 1681.974450955533 / RATE), q = 0.7071752369554196;
    double high = gain(3.999843853973347), band = std::pow(high, 0.4996667741545416);
    return make_biquad(high + band * k / q + k * k, 2 * (k * k - high), high - band * k / q + k * k, 1 + k / q + k * k,
                       2 * (k * k - 1), 1 - k / q + k * k);
}

static Biquad ear_high_pass() {
    double k = std::tan(TAU / 2 * 38.13547087602444 / RATE), q = 0.5003270373238773, a0 = 1 + k / q + k * k;
    // Just the feedback side is divided by a0. The other side, 1, -2, 1, sums to 0 and so blocks a
    // constant offset.
    return {1, -2, 1, 2 * (k * k - 1) / a0, (1 - k / q + k * k) / a0};
}

double loudness_lufs(const Clip &clip) {
    size_t step = frames(0.1);
    // A remainder shorter than a tenth is left out. Under 0.4 s there is no block at all, and the
    // result is the floor of about -120.7.
    std::vector<double> tenths(clip.left.size() / step, 0.0); // power by tenths of a second, channels summed
    for (const Wave *wave : {&clip.left, &clip.right}) {
        if (wave->empty()) continue;
        // Fresh filters for each channel, or the end of the left would ring into the right.
        Biquad shelf = ear_shelf(), pass = ear_high_pass();
        for (size_t i = 0; i < tenths.size() * step; i++) {
            double heard = pass(shelf((*wave)[i]));
            tenths[i / step] += heard * heard / double(step);
        }
    }
    auto lufs = [](double mean) { return -0.691 + 10 * std::log10(std::max(mean, 1e-12)); };
    std::vector<double> blocks; // 400 ms each, overlapping by 300
    for (size_t i = 0; i + 4 <= tenths.size(); i++)
        blocks.push_back((tenths[i] + tenths[i + 1] + tenths[i + 2] + tenths[i + 3]) / 4);
    auto mean_above = [&](double gate) {
        double sum = 0;
        size_t count = 0;
        for (double block : blocks)
            if (lufs(block) > gate) sum += block, count++;
        return count ? sum / double(count) : 0.0;
    };
    // Read from the inside out: the mean of the blocks over -70 sets a second gate 10 below
    // itself, and the blocks over that one give the result. A first mean of -20 puts the gate at
    // -30, so long pauses don't pull the loudness down.
    return lufs(mean_above(lufs(mean_above(-70)) - 10));
}

double offset_db(const Clip &clip) {
    double sum = 0;
    // Summed with its sign, so the swings of a wave cancel and the constant part remains.
    for (float sample : to_mono(clip)) sum += sample;
    return decibels(std::abs(sum / double(clip.left.size())));
}

// Counts frames from the chosen end up to the first one over the limit; if there is none, the
// whole clip is silence.
static double heard_from(const Clip &clip, double below_db, bool from_end) {
    double limit = gain(below_db);
    for (size_t i = 0; i < clip.left.size(); i++) {
        size_t at = from_end ? clip.left.size() - 1 - i : i;
        if (std::sqrt(power(clip, at)) > limit) return double(i) / RATE;
    }
    return clip.length_s();
}

double silence_at_start_s(const Clip &clip, double below_db) { return heard_from(clip, below_db, false); }
double silence_at_end_s(const Clip &clip, double below_db) { return heard_from(clip, below_db, true); }

static void transform(std::vector<std::complex<double>> &data) { // in place; a power of two long
    size_t n = data.size();
    // Sorts the data by reversed bits, with j counting in that order: for 8 values, 1 swaps with
    // 4. The test i < j keeps a pair from being swapped back.
    for (size_t i = 1, j = 0; i < n; i++) {
        size_t bit = n >> 1;
        for (; j & bit; bit >>= 1) j ^= bit;
        j |= bit;
        if (i < j) std::swap(data[i], data[j]);
    }
    // Joins neighbouring transforms into ones twice as wide until a single one covers all the
    // data.
    for (size_t width = 2; width <= n; width *= 2) {
        std::complex<double> turn = std::polar(1.0, -TAU / double(width));
        for (size_t i = 0; i < n; i += width) {
            std::complex<double> w = 1;
            for (size_t j = 0; j < width / 2; j++, w *= turn) {
                std::complex<double> even = data[i + j], odd = data[i + j + width / 2] * w;
                data[i + j] = even + odd;
                data[i + j + width / 2] = even - odd;
            }
        }
    }
}

static std::vector<double> spectrum(const Wave &wave, size_t size) { // mean power by frequency
    std::vector<double> bins(size / 2, 0.0);
    std::vector<std::complex<double>> data(size);
    // The pieces overlap by half, since the window fades their edges. 5000 samples at size 4096
    // give pieces from 0 and 2048; the second has 2952 samples and is filled up with zeros.
    for (size_t start = 0; start < std::max<size_t>(1, wave.size()); start += size / 2) {
        size_t length = std::min(size, wave.size() - start);
        for (size_t i = 0; i < size; i++) {
            // The window spans the samples present, so a short last piece fades out too instead of
            // breaking off.
            double window = 0.5 - 0.5 * std::cos(TAU * (double(i) + 0.5) / double(length));
            data[i] = i < length ? window * wave[start + i] : 0.0;
        }
        transform(data);
        for (size_t i = 0; i < bins.size(); i++) bins[i] += std::norm(data[i]);
        if (start + size >= wave.size()) break;
    }
    return bins;
}

double spectral_centre_hz(const Clip &clip) {
    std::vector<double> bins = spectrum(to_mono(clip), 4096);
    double sum = 0, weighted = 0;
    // Starts at 1 because bin 0 holds the constant offset, which has no pitch.
    for (size_t i = 1; i < bins.size(); i++) sum += bins[i], weighted += bins[i] * double(i);
    return weighted / std::max(sum, 1e-18) * RATE / 4096;
}

double share_above(const Clip &clip, double hz) {
    std::vector<double> bins = spectrum(to_mono(clip), 4096);
    double sum = 0, above = 0;
    for (size_t i = 1; i < bins.size(); i++) {
        sum += bins[i];
        if (double(i) * RATE / 4096 > hz) above += bins[i];
    }
    return above / std::max(sum, 1e-18);
}

double strongest_tone_hz(const Clip &clip, double low_hz, double high_hz) {
    constexpr size_t SIZE = 1 << 16;
    std::vector<double> bins = spectrum(to_mono(clip), SIZE);
    size_t best = size_t(low_hz * SIZE / RATE);
    for (size_t i = best; i < size_t(high_hz * SIZE / RATE); i++)
        if (bins[i] > bins[best]) best = i;
    // A parabola through the logarithms of the best bin and its neighbours finds the peak between
    // bins: 1, 3, 2 moves it up by 1/6 of a bin. The range must leave a bin free on either side.
    // Without a downward bend the bin itself is taken.
    double left = std::log(bins[best - 1] + 1e-18), middle = std::log(bins[best] + 1e-18);
    double right = std::log(bins[best + 1] + 1e-18), bend = left - 2 * middle + right;
    return (double(best) + (bend < 0 ? 0.5 * (left - right) / bend : 0.0)) * RATE / SIZE;
}

double share_in_key(const Clip &clip) {
    constexpr size_t SIZE = 1 << 14;
    constexpr std::array IN_KEY = {1, 0, 1, 0, 1, 1, 0, 1, 0, 1, 0, 1}; // by semitones, from G up
    constexpr double G3_HZ = 196, OFF = 0.3;                            // semitones
    std::vector<double> bins = spectrum(to_mono(clip), SIZE);
    double sum = 0, in_key = 0;
    for (size_t i = size_t(250.0 * SIZE / RATE); i < size_t(2500.0 * SIZE / RATE); i++) {
        // Starting at 250 Hz keeps this above 0, which the remainder needs. 440 Hz lies 14
        // semitones up, so it lands on entry 2, in key.
        double semitones = 12 * std::log2(double(i) * RATE / SIZE / G3_HZ), nearest = std::round(semitones);
        sum += bins[i];
        // Seven tones out of twelve, each 0.6 semitones wide, cover 0.35 of the scale.
        if (IN_KEY[size_t(nearest) % 12] && std::abs(semitones - nearest) < OFF) in_key += bins[i];
    }
    return in_key / std::max(sum, 1e-18);
}

static double correlation(const Wave &a, const Wave &b) {
    double both = 0, first = 0, second = 0;
    for (size_t i = 0; i < std::min(a.size(), b.size()); i++)
        both += double(a[i]) * b[i], first += double(a[i]) * a[i], second += double(b[i]) * b[i];
    // Dividing by both energies takes the level out: a quieter copy still gives 1. Silence gives
    // 0.
    return both / std::sqrt(first * second + 1e-18);
}

// Without sign, so a copy turned upside down counts as the same; the stereo width instead takes
// opposite channels as fully wide.
double similarity(const Clip &a, const Clip &b) { return std::abs(correlation(to_mono(a), to_mono(b))); }

double stereo_width(const Clip &clip) {
    return clip.stereo() ? 1 - std::max(0.0, correlation(clip.left, clip.right)) : 0.0;
}

double seam_click(const Clip &clip) {
    double worst = 0;
    size_t near = std::min(frames(0.25), clip.left.size() / 3);
    for (const Wave *wave : {&clip.left, &clip.right}) {
        if (wave->empty()) continue;
        size_t n = wave->size();
        auto bend = [&](size_t i) { // how far sample i lies off the line through its neighbours
            auto at = [&](size_t j) { return double((*wave)[j % n]); };
            // 0 on a straight line, 2 for 0, 1, 0. Adding n keeps the index from going below 0 at
            // the first sample, and the remainder joins end to start.
            return std::abs(at(i + n - 1) - 2 * at(i) + at(i + 1));
        };
        // The floor keeps tiny bends in near silence from counting as clicks. The search starts 4
        // samples from either end, clear of the seam it is compared with.
        double usual = 1e-5;
        for (size_t i = 4; i < near; i++) usual = std::max({usual, bend(i), bend(n - 1 - i)});
        worst = std::max({worst, bend(n - 2) / usual, bend(n - 1) / usual, bend(0) / usual, bend(1) / usual});
    }
    return worst;
}

double seam_step_db(const Clip &clip, double window_s) {
    size_t window = frames(window_s), n = clip.left.size();
    double before = 1e-12, after = 1e-12;
    // The window must not be longer than the clip, or the index from the end would run below 0.
    for (size_t i = 0; i < window; i++) before += power(clip, n - 1 - i), after += power(clip, i);
    return std::abs(10 * std::log10(before / after));
}

} // namespace sounds
