#pragma once

#include "wave.h"

namespace sounds {

// The one room that the band, the jingles and the far animals share.
struct Room {
    double tail_s = 0.55; // until the echo has lost 60 dB
    double size = 1.0;    // 1: a small wooden hall
    double bright_hz = 5200;

    // The echo alone, in stereo. In a ring, the tail of the end lies under the start.
    Clip echo(const Wave &dry, bool ring) const;
};

} // namespace sounds
