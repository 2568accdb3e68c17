#pragma once

#include "wave.h"

#include <cstdint>
#include <string_view>

namespace sounds {

// Chance that comes out the same on every machine: a sound's name is its seed. So no two arguments of one
// call may draw from it: compilers differ in which comes first.
class Rng {
    uint64_t state;

public:
    explicit Rng(std::string_view name) : state(14695981039346656037ull) {
        for (char c : name) state = (state ^ uint8_t(c)) * 1099511628211ull;
    }

    uint64_t next() {
        uint64_t z = (state += 0x9e3779b97f4a7c15ull);
        z = (z ^ (z >> 30)) * 0xbf58476d1ce4e5b9ull;
        z = (z ^ (z >> 27)) * 0x94d049bb133111ebull;
        return z ^ (z >> 31);
    }
    double unit() { return double(next() >> 11) * 0x1p-53; } // 0 to 1
    double noise() { return 2.0 * unit() - 1.0; }            // -1 to 1
    double range(double low, double high) { return low + (high - low) * unit(); }
    double between_hz(double low, double high) { return low * std::pow(high / low, unit()); } // even by ear
    double about(double middle, double share) { return middle * (1.0 + share * noise()); }
    bool chance(double share) { return unit() < share; }
    size_t pick(size_t count) { return size_t(next() % count); }
};

// A slow random curve between two values whose end meets its start.
class Drift {
    std::vector<double> knots;
    double knots_a_frame;

public:
    Drift(Rng &rng, double length_s, double knots_a_second, double low, double high) {
        knots.resize(std::max<size_t>(2, size_t(std::lround(length_s * knots_a_second))));
        for (double &knot : knots) knot = rng.range(low, high);
        knots_a_frame = double(knots.size()) / (length_s * RATE);
    }

    double at(double frame) const {
        double x = frame * knots_a_frame;
        size_t i = size_t(x);
        double t = x - double(i);
        t = t * t * (3 - 2 * t);
        return knots[i % knots.size()] * (1 - t) + knots[(i + 1) % knots.size()] * t;
    }
};

} // namespace sounds
