#pragma once

#include "engine/audio/frames.h"

namespace engine {

// Where a voice gets its frames from. Read by the mixer, which must never wait and never creates or destroys a source.
class Source {
public:
    const int channels; // 1: only `left` is written
    const double rate;  // frames a second at pitch 1

    Source(int channels, double rate) : channels(channels), rate(rate) {}
    virtual ~Source() = default;
    virtual bool is_ready() { return true; }                    // false: the voice can't begin yet
    virtual int read(float *left, float *right, int count) = 0; // returns fewer than `count` at the end of the sound
};

// Smooths the jump where a stream breaks off or resumes, over a few milliseconds.
class Seam {
    float last = 0, offset = 0;

public:
    void join(float *samples, int count, bool torn) {
        if (count == 0) return;
        if (torn) offset = last - samples[0];
        if (std::abs(offset) > 1e-5f)
            for (int i = 0; i < count; i++, offset *= 0.97f) samples[i] += offset;
        else
            offset = 0;
        last = samples[count - 1];
    }
};

// Takes live frames from a ring. When the ring runs dry, silence follows, but the sound doesn't end.
class LiveFeed {
    Seam seams[2];
    bool dry;

public:
    explicit LiveFeed(bool dry = true) : dry(dry) {}
    void read(FrameRing &ring, float *left, float *right, int count) {
        const int got = int(ring.read(uint32_t(count), [&](uint32_t i, const Frame &frame) {
            left[i] = frame.left;
            if (right) right[i] = frame.right;
        }));
        std::fill(left + got, left + count, 0.0f);
        if (right) std::fill(right + got, right + count, 0.0f);
        for (int side = 0; side < (right ? 2 : 1); side++) {
            float *samples = side ? right : left;
            seams[side].join(samples, got, dry);
            seams[side].join(samples + got, count - got, got > 0 || !dry);
        }
        dry = got < count;
    }
};

} // namespace engine
