#pragma once

#include <bit>
#include <cmath>
#include <cstdint>

// PCG32. The numbers are those of Godot: players on either engine see the same shared map.

namespace engine {

struct Pcg32 {
    uint64_t state = 0;

    uint32_t next() {
        uint64_t old = state;
        state = old * 6364136223846793005ull + 2885390081777926815ull;
        uint32_t x = uint32_t(((old >> 18) ^ old) >> 27), turn = uint32_t(old >> 59);
        return x >> turn | x << (-turn & 31);
    }
    void seed(int64_t seed) {
        state = 0;
        next();
        state += uint64_t(seed);
        next();
    }
    // From 0 to 1. The zeros at the head of a first draw are the exponent, so small numbers are as fine as large ones.
    float unit() {
        const int zeros = std::countl_zero(next());
        return std::ldexp(float(next() | 1u << 31 | 1), -32 - zeros);
    }
};

// Turns a draw into a number between `from` and `to`, both included; they may come in either order.
constexpr int64_t between(uint32_t draw, int64_t from, int64_t to) {
    if (from > to) {
        int64_t lower = to;
        to = from;
        from = lower;
    }
    uint64_t last = uint64_t(to) - uint64_t(from);
    if (last <= UINT32_MAX) return int64_t(uint64_t(from) + draw % (last + 1));
    // The range is wider than 32 bits: spreads one draw over all of it.
    return int64_t(uint64_t(from) + uint64_t(((unsigned __int128)(last) + 1) * draw >> 32));
}

int64_t seed_from_system();

} // namespace engine
