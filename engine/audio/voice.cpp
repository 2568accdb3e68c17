#include "engine/audio/voice.h"

#include <algorithm>
#include <numbers>

namespace engine {

constexpr double SLOWEST = 0.001, FASTEST = 64; // limits of the playback speed, in source frames per mixed frame
constexpr double HIGHEST_SPLIT = 0.45;          // highest `treble_hz`, as a share of the mix rate

// Splits the sound at `treble_hz` and turns the upper part down.
void Voice::dull(float *samples, int side, int count, Ramp level) {
    float memory = bass[side];
    for (int i = 0; i < count; i++) {
        const float change = bass_share * (samples[i] - memory), low = memory + change;
        memory = low + change;
        samples[i] = low + level.next() * (samples[i] - low);
    }
    bass[side] = memory;
}

void Voice::turn_treble(float *left_samples, float *right_samples, int count, float level, double mix_rate) {
    if (level_treble.now == 1 && level == 1) return;
    const float hz = treble_hz.load(std::memory_order_relaxed);
    if (hz != bass_hz) {
        bass_hz = hz;
        const double warped = std::tan(std::numbers::pi * std::min(double(hz), mix_rate * HIGHEST_SPLIT) / mix_rate);
        bass_share = float(warped / (1 + warped));
    }
    if (level_treble.now == 1 && count > 0) { // the filter wasn't in use: start from the first sample
        bass[0] = left_samples[0];
        bass[1] = right_samples ? right_samples[0] : 0;
    }
    level_treble.aim(level, int(RAMP_SECONDS * mix_rate));
    if (right_samples) dull(right_samples, 1, count, level_treble);
    dull(left_samples, 0, count, level_treble);
    for (int i = 0; i < count && level_treble.left; i++) level_treble.next();
}

void Voice::begin(float new_left, float new_right, float new_treble, double new_speed) {
    begun = true;
    speed = new_speed;
    level_treble.jump(new_treble);
    if (cut_in) return;
    level_left.jump(new_left);
    level_right.jump(new_right);
}

bool Voice::mix(float *to_left, float *to_right, int count, double mix_rate, bool heard) {
    const bool halt = paused.load(std::memory_order_relaxed) || stopped.load(std::memory_order_relaxed);
    const float new_left = halt ? 0 : left.load(std::memory_order_relaxed),
                new_right = halt ? 0 : right.load(std::memory_order_relaxed),
                new_treble = treble.load(std::memory_order_relaxed);
    const double new_speed =
        std::clamp(double(pitch.load(std::memory_order_relaxed)) * source->rate / mix_rate, SLOWEST, FASTEST);
    moved = false;
    if (!begun) {
        if (halt || !source->is_ready()) return !stopped.load(std::memory_order_relaxed);
        begin(new_left, new_right, new_treble, new_speed);
    }
    const int ramp = int(RAMP_SECONDS * mix_rate);
    if (heard) {
        level_left.aim(new_left, ramp);
        level_right.aim(new_right, ramp);
    } else {
        level_left.jump(new_left);
        level_right.jump(new_right);
    }
    if (halt) { // a paused or stopped voice only fades out, then keeps its position
        count = std::min(count, std::max(level_left.left, level_right.left));
        if (count == 0) return !stopped.load(std::memory_order_relaxed);
    }
    moved = true;
    heard = heard && !(level_left.is_silent() && level_right.is_silent());

    float sound_left[BLOCK], sound_right[BLOCK];
    const int got = resampler.read(*source, sound_left, sound_right, count, speed, new_speed, heard);
    speed = new_speed;
    if (heard) {
        const bool stereo = source->channels == 2;
        turn_treble(sound_left, stereo ? sound_right : nullptr, got, new_treble, mix_rate);
        level_left.add(to_left, sound_left, got);
        level_right.add(to_right, stereo ? sound_right : sound_left, got);
    } else {
        level_treble.jump(new_treble);
    }
    if (got < count) {
        finished.store(true, std::memory_order_release);
        return false;
    }
    return true;
}

} // namespace engine
