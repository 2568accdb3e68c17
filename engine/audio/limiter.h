#pragma once

#include "engine/audio/frames.h"

namespace engine {

// Turns the whole mix down before it would clip, and slowly up again. Looks PIECE frames ahead.
class Limiter {
    static constexpr int PIECE = 64;
    static_assert(BLOCK % PIECE == 0);

    Frame waiting[PIECE] = {};
    float waiting_most = 1; // highest level at which `waiting` doesn't clip
    float level = 1;        // volume factor at the start of `waiting`

public:
    void run(const float *left, const float *right, Frame *out, double mix_rate); // processes one block
};

} // namespace engine
