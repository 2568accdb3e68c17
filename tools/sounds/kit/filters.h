/*
 * Filters sound one sample at a time. They carry their past in their own state, so separate
 * channels need separate copies. The free functions turn a pitch and a sharpness or decay into the
 * fixed numbers of a Biquad, while MovingFilter may be retuned between steps and gives three
 * outputs at once.
 */
#pragma once

#include "wave.h"

#include <algorithm>

namespace sounds {

// Two poles, two zeros; fixed once made.
struct Biquad {
    double b0 = 1, b1 = 0, b2 = 0, a1 = 0, a2 = 0;
    double z1 = 0, z2 = 0;

    double operator()(double in) {
        double out = b0 * in + z1;
        z1 = b1 * in - a1 * out + z2;
        z2 = b2 * in - a2 * out;
        return out;
    }
};

inline Biquad make_biquad(double b0, double b1, double b2, double a0, double a1, double a2) {
    return {b0 / a0, b1 / a0, b2 / a0, a1 / a0, a2 / a0};
}

inline Biquad low_pass(double hz, double q = 0.7071) {
    // Kept under half the sample rate: beyond it the sine turns negative and the filter would grow
    // without end.
    double w = TAU * std::min(hz, 0.49 * RATE) / RATE, c = std::cos(w), a = std::sin(w) / (2 * q);
    return make_biquad((1 - c) / 2, 1 - c, (1 - c) / 2, 1 + a, -2 * c, 1 - a);
}

inline Biquad high_pass(double hz, double q = 0.7071) {
    double w = TAU * hz / RATE, c = std::cos(w), a = std::sin(w) / (2 * q);
    return make_biquad((1 + c) / 2, -1 - c, (1 + c) / 2, 1 + a, -2 * c, 1 - a);
}

inline Biquad band_pass(double hz, double q) { // 0 dB at its peak
    double w = TAU * std::min(hz, 0.49 * RATE) / RATE, c = std::cos(w), a = std::sin(w) / (2 * q);
    return make_biquad(a, 0, -a, 1 + a, -2 * c, 1 - a);
}

inline Biquad bell_curve(double hz, double q, double db) {
    // 40 rather than 20, because g raises the top and lowers the bottom of the fraction: for 6 dB
    // g is 1.41, and the peak gain is g * g, about 2.
    double w = TAU * hz / RATE, c = std::cos(w), a = std::sin(w) / (2 * q), g = std::pow(10.0, db / 40.0);
    return make_biquad(1 + a * g, -2 * c, 1 - a * g, 1 + a / g, -2 * c, 1 - a / g);
}

// A struck body: rings at hz and has lost 40 dB after decay_s.
inline Biquad resonator(double hz, double decay_s) {
    // r is the loss per frame: after decay_s * RATE frames it has multiplied up to 1/100.
    double r = std::exp(-std::log(100.0) / (decay_s * RATE)), w = TAU * hz / RATE;
    return {0.5, 0, -0.5, -2 * r * std::cos(w), r * r};
}

// State-variable filter: stays calm while it is being retuned.
class MovingFilter {
    double g = 0, k = 1, a = 1, s1 = 0, s2 = 0;

public:
    double low = 0, band = 0, high = 0; // band: 0 dB at its peak

    void tune(double hz, double q) {
        g = std::tan(TAU / 2 * std::clamp(hz, 10.0, 0.45 * RATE) / RATE);
        k = 1 / q;
        a = 1 / (1 + g * (g + k));
    }
    void step(double in) {
        // `high` depends on the band and low values it is about to produce. Multiplying by `a`
        // solves that equation directly, without a frame of delay.
        high = a * (in - (g + k) * s1 - s2);
        double v1 = g * high + s1, v2 = g * v1 + s2;
        s1 = g * high + v1;
        s2 = g * v1 + v2;
        band = k * v1;
        low = v2;
    }
};

// One pole, 6 dB an octave.
class Softener {
    double amount, state = 0;

public:
    explicit Softener(double hz) : amount(1 - std::exp(-TAU * hz / RATE)) {}
    double operator()(double in) { return state += amount * (in - state); }
};

} // namespace sounds
