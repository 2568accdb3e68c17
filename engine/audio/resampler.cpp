#include "engine/audio/resampler.h"

#include <algorithm>
#include <array>
#include <numbers>

namespace engine {

namespace {

// Windowed sinc filters, 32 taps wide at speeds up to 1. Higher speeds need a lower cutoff to avoid aliasing, so there
// is a wider kernel for every sixth of an octave up to speed 4. Nothing in the game plays faster.
constexpr int TAPS = 32, PHASES = 128, PER_OCTAVE = 6, KERNELS = 2 * PER_OCTAVE + 1;

struct Kernel {
    int taps = 0;
    std::vector<float> rows; // one for each phase, and one more: the filter is interpolated between two rows

    const float *row(int phase) const { return rows.data() + size_t(phase) * size_t(taps); }
};

double bessel(double x) {
    double sum = 1, term = 1;
    for (int k = 1; k < 32; k++) sum += term *= (x / 2 / k) * (x / 2 / k);
    return sum;
}

constexpr int WINDOW = 1024;

std::array<double, WINDOW + 2> make_window() { // one half of a Kaiser window, from the middle to the edge
    constexpr double SHAPE = 6;
    std::array<double, WINDOW + 2> window = {};
    for (int i = 0; i <= WINDOW; i++)
        window[size_t(i)] = bessel(SHAPE * std::sqrt(1 - std::pow(double(i) / WINDOW, 2)));
    return window;
}

Kernel make_kernel(double speed, const std::array<double, WINDOW + 2> &window) {
    constexpr double CUTOFF = 0.455; // as a share of the sample rate
    Kernel kernel;
    kernel.taps = int(std::lround(TAPS * speed / 4)) * 4;
    kernel.rows.resize(size_t(PHASES + 1) * size_t(kernel.taps));
    std::vector<double> exact(size_t(kernel.taps));
    const int half = kernel.taps / 2;
    for (int phase = 0; phase <= PHASES; phase++) {
        float *row = kernel.rows.data() + size_t(phase) * size_t(kernel.taps);
        double sum = 0;
        for (int i = 0; i < kernel.taps; i++) {
            const double t = i - half + 1 - double(phase) / PHASES, x = 2 * std::numbers::pi * CUTOFF / speed * t;
            const double outward = std::min(std::abs(t) / half, 1.0) * WINDOW;
            const size_t w = size_t(outward);
            const double weight = window[w] + (window[w + 1] - window[w]) * (outward - double(w));
            exact[size_t(i)] = (std::abs(x) < 1e-9 ? 1 : std::sin(x) / x) * weight;
            sum += exact[size_t(i)];
        }
        for (int i = 0; i < kernel.taps; i++) row[i] = float(exact[size_t(i)] / sum);
    }
    return kernel;
}

const std::array<Kernel, KERNELS> &kernels() {
    static const std::array<Kernel, KERNELS> &all = *[] {
        auto *made = new std::array<Kernel, KERNELS>;
        const auto window = make_window();
        for (int i = 0; i < KERNELS; i++) (*made)[size_t(i)] = make_kernel(std::exp2(double(i) / PER_OCTAVE), window);
        return made;
    }();
    return all;
}

const Kernel &kernel_for(double speed) {
    const int i = speed <= 1 ? 0 : int(std::lround(std::log2(speed) * PER_OCTAVE));
    return kernels()[size_t(std::min(i, KERNELS - 1))];
}

constexpr double ONE = 4294967296.0; // 1.0 in fixed point, with 32 bits for the fraction

float sum_of(const Four &four) { return four[0] + four[1] + four[2] + four[3]; }

} // namespace

void Resampler::prepare() { kernels(); }

void Resampler::fill(Source &source, int until) {
    if (filled >= until) return;
    int got = end >= 0 ? 0 : source.read(frames[0] + filled, frames[1] + filled, until - filled);
    if (end < 0 && filled + got < until) end = filled + got;
    for (int side = 0; side < source.channels; side++)
        std::fill(frames[side] + filled + got, frames[side] + until, 0.0f);
    filled = until;
}

void Resampler::drop_heard() {
    const int heard = at - HISTORY;
    if (heard <= 0) return;
    for (float *side : frames) std::memmove(side, side + heard, size_t(filled - heard) * sizeof(float));
    filled -= heard;
    at = HISTORY;
    if (end >= 0) end -= heard;
}

int Resampler::read(Source &source, float *left, float *right, int count, double from, double to, bool heard) {
    const double fastest = std::max(from, to);
    const Kernel &kernel = kernel_for(fastest);
    const int half = kernel.taps / 2, quads = kernel.taps / 4;
    // How many mixed frames one full buffer lasts for.
    const int most = std::max(1, int((ROOM - 2 * HISTORY - 2) / fastest));
    const bool stereo = source.channels == 2;

    uint64_t speed = uint64_t(from * ONE);
    const int64_t glide = int64_t((to - from) * ONE / count);
    int done = 0;
    while (done < count) {
        const int part = std::min(count - done, most);
        drop_heard();
        if (glide == 0 && speed == uint64_t(ONE) && fraction == 0) { // at the original speed, frames are simply copied
            fill(source, at + part + half);
            const int whole = end >= 0 ? std::min(part, std::max(end - at, 0)) : part;
            if (heard) {
                std::memcpy(left + done, frames[0] + at, size_t(whole) * sizeof(float));
                if (stereo) std::memcpy(right + done, frames[1] + at, size_t(whole) * sizeof(float));
            }
            at += whole;
            done += whole;
            if (whole < part) return done;
            continue;
        }
        fill(source, at + int(double(part) * fastest) + half + 2);
        for (int i = 0; i < part; i++, done++) {
            if (end >= 0 && at >= end) return done;
            if (heard) {
                const float *row = kernel.row(int(fraction >> 25)), *next = row + kernel.taps;
                const float between = float(fraction & 0x1FFFFFF) / float(1 << 25);
                const float *l = frames[0] + at - half + 1, *r = frames[1] + at - half + 1;
                Four sum_left = {}, sum_right = {};
                for (int q = 0; q < quads; q++) {
                    const Four first = load_four(row + 4 * q);
                    const Four taps = first + (load_four(next + 4 * q) - first) * between;
                    sum_left += taps * load_four(l + 4 * q);
                    if (stereo) sum_right += taps * load_four(r + 4 * q);
                }
                left[done] = sum_of(sum_left);
                if (stereo) right[done] = sum_of(sum_right);
            }
            const uint64_t moved = uint64_t(fraction) + speed;
            at += int(moved >> 32);
            fraction = uint32_t(moved);
            speed = uint64_t(int64_t(speed) + glide);
        }
    }
    return done;
}

} // namespace engine
