/*
 * Turns a dry mono wave into the stereo echo of a room, without the dry sound itself. Each frame
 * loses its lows, then enters eight delay lines that feed one another, and a separate delay that
 * gives the first reflections. Even lines sound on the left, odd ones on the right.
 */
#include "room.h"

#include "filters.h"

#include <array>

namespace sounds {

namespace {

struct DelayLine {
    Wave line;
    size_t at = 0;

    explicit DelayLine(size_t length) : line(length, 0.0f) {}
    double read() const { return line[at]; }
    // Called before the frame's write, so 1 means the previous frame. `back` must not exceed the
    // length of the line.
    double tap(size_t back) const { return line[(at + line.size() - back) % line.size()]; }
    void write(double sample) {
        line[at] = float(sample);
        if (++at == line.size()) at = 0;
    }
};

constexpr std::array WALLS_MS = {13.7, 16.9, 20.3, 23.9, 27.1, 31.3, 35.9, 41.3}; // no common divisors: no ringing
constexpr std::array FIRST_LEFT_MS = {4.3, 9.1, 13.9, 21.7}, FIRST_RIGHT_MS = {5.9, 7.7, 16.3, 19.1};

} // namespace

Clip Room::echo(const Wave &dry, bool ring) const {
    std::vector<DelayLine> walls;
    std::vector<Softener> air;
    std::array<double, 8> keep{};
    for (size_t i = 0; i < 8; i++) {
        double delay_s = WALLS_MS[i] * size / 1000;
        walls.emplace_back(frames(delay_s));
        air.emplace_back(bright_hz);
        // Loses 60 dB over tail_s whatever the delay: 0.02 s in a tail of 1 s keeps 0.87 a pass.
        keep[i] = std::pow(10.0, -3 * delay_s / tail_s);
    }
    DelayLine first(frames(0.03 * size) + 8);
    Biquad low_cut = high_pass(160);

    // For a loop, the end of the wave is played in first, unheard, so its echo already hangs over
    // the start. Otherwise the output grows by the tail.
    size_t lead = ring ? std::min(dry.size(), frames(2 * tail_s)) : 0, tail = ring ? 0 : frames(tail_s);
    Clip out;
    out.left.resize(dry.size() + tail);
    out.right.resize(dry.size() + tail);
    for (size_t i = 0; i < lead + dry.size() + tail; i++) {
        size_t at = ring ? (i + dry.size() - lead) % dry.size() : i;
        double in = low_cut(at < dry.size() ? double(dry[at]) : 0.0);
        std::array<double, 8> back{};
        double sum = 0;
        for (size_t w = 0; w < 8; w++) sum += back[w] = air[w](walls[w].read()) * keep[w];
        // Taking off a quarter of the sum mixes eight lines without adding or losing energy, so
        // the decay is left to `keep` and `air`.
        for (size_t w = 0; w < 8; w++) walls[w].write(in * (w & 1 ? -0.5 : 0.5) + back[w] - sum / 4);
        if (i >= lead) {
            double left = 0, right = 0;
            for (size_t t = 0; t < 4; t++) {
                double fade = 0.55 / (double(t) + 1.5);
                left += fade * first.tap(frames(FIRST_LEFT_MS[t] * size / 1000));
                right += fade * first.tap(frames(FIRST_RIGHT_MS[t] * size / 1000));
            }
            out.left[i - lead] = float(left + 0.5 * (back[0] - back[2] + back[4] - back[6]));
            out.right[i - lead] = float(right + 0.5 * (back[1] - back[3] + back[5] - back[7]));
        }
        first.write(in);
    }
    return out;
}

} // namespace sounds
