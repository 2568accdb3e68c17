#pragma once

#include "engine/audio/source.h"

#include <cstddef>
#include <string>

namespace engine {

struct WavSound {
    int channels = 1;
    int rate = 44100;
    int64_t frames = 0;
    std::vector<int16_t> narrow;          // the samples, if they have up to 16 bits
    std::vector<float> wide;              // the samples, if they have more than 16 bits
    bool loops = false;                   // the file defines a forward loop
    int64_t loop_begin = 0, loop_end = 0; // in frames; `loop_end` is exclusive
};

// Null if the data is damaged or not in a supported format.
std::shared_ptr<const WavSound> read_wav(const uint8_t *bytes, size_t size, bool with_samples = true);

// A sound that stays in its file until it is first played: a session plays only a few of the game's many sounds.
struct WavFile {
    std::shared_ptr<const WavSound> sound; // without samples until get_samples() reads them from `path`
    std::string path;

    const std::shared_ptr<const WavSound> &get_samples();
};
std::shared_ptr<WavFile> open_wav(const std::string &path); // null if the file is damaged or not supported

struct Loop {
    int64_t begin = 0, end = 0; // frames; no loop unless `end` lies after `begin`
};
std::unique_ptr<Source> play_wav(std::shared_ptr<const WavSound> sound, double rate, int64_t from, Loop loop);

// The header of a stereo WAV file with this many frames and 16 bits per sample.
std::vector<uint8_t> wav_header(uint32_t frames, int rate);

} // namespace engine
