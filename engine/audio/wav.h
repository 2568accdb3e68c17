#pragma once

#include "engine/audio/source.h"

#include <cstddef>

namespace engine {

struct WavSound {
    int channels = 1;
    int rate = 44100;
    int64_t frames = 0;
    std::vector<int16_t> narrow;          // up to 16 bits a sample
    std::vector<float> wide;              // else
    bool loops = false;                   // forward, as the file says
    int64_t loop_begin = 0, loop_end = 0; // frames, the end exclusive
};

std::shared_ptr<const WavSound> read_wav(const uint8_t *bytes, size_t size); // null when damaged or of another kind

struct Loop {
    int64_t begin = 0, end = 0; // frames; none when the end isn't behind the begin
};
std::unique_ptr<Source> play_wav(std::shared_ptr<const WavSound> sound, double rate, int64_t from, Loop loop);

// 16 bits a sample, stereo. The header of so many frames.
std::vector<uint8_t> wav_header(uint32_t frames, int rate);

} // namespace engine
