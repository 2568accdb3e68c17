#pragma once

#include "engine/audio/source.h"

namespace engine {

// Reads a source at any speed, which may change smoothly.
class Resampler {
    static constexpr int HISTORY = 72; // frames that the widest kernel reads before the position
    static constexpr int ROOM = 1536;

    float frames[2][ROOM] = {};
    int filled = HISTORY;
    int at = HISTORY;      // index of the next frame to be heard
    uint32_t fraction = 0; // position between frame `at` and the next one, in units of 2^-32
    int end = -1;          // index after the last frame, once it is known

    void fill(Source &source, int until);
    void drop_heard();

public:
    static void prepare(); // computes the tables

    // The speed glides from `from` to `to` (in source frames per written frame). Writes `count` frames, fewer at the
    // end of the sound, and returns how many. If `heard` is false, it only advances and writes nothing.
    int read(Source &source, float *left, float *right, int count, double from, double to, bool heard);
};

} // namespace engine
