#pragma once

#include <atomic>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <memory>
#include <vector>

// Helpers for mixing. Sound passes through the mixer in blocks of frames, with a separate array for each channel.

namespace engine {

constexpr int BLOCK = 256;             // frames that are mixed at once
constexpr float RAMP_SECONDS = 0.008f; // length of every level change while a sound is playing

struct Frame {
    float left, right;
};

// Converts decibels to a factor: 0 at -80 dB and below, at most +40 dB, and never NaN, which would stay in a filter for
// good.
inline float gain_of_db(double db) {
    if (!(db > -80)) return 0;
    return float(std::pow(10.0, std::min(db, 40.0) / 20));
}
inline float clean_sample(float sample) { return std::abs(sample) <= 8 ? sample : 0; } // NaN gives 0, too

using Four = float __attribute__((vector_size(16)));
inline Four load_four(const float *from) {
    Four four;
    std::memcpy(&four, from, sizeof four);
    return four;
}
inline void store_four(float *to, const Four &four) { std::memcpy(to, &four, sizeof four); }

inline void add_scaled(float *to, const float *from, float gain, int count) {
    int i = 0;
    for (; i + 4 <= count; i += 4) store_four(to + i, load_four(to + i) + load_four(from + i) * gain);
    for (; i < count; i++) to[i] += from[i] * gain;
}

// A level that moves to its target frame by frame.
struct Ramp {
    float now = 0, target = 0, step = 0;
    int left = 0; // frames until the target is reached

    void jump(float to) {
        now = target = to;
        left = 0;
    }
    void aim(float to, int frames) {
        if (to == target) return;
        target = to;
        left = frames;
        step = (to - now) / float(frames);
    }
    bool is_silent() const { return now == 0 && target == 0; }
    float next() {
        if (left == 0) return now;
        now = --left == 0 ? target : now + step;
        return now;
    }
    void add(float *to, const float *from, int count) {
        int i = 0;
        for (; i < count && left; i++) to[i] += from[i] * next();
        if (i < count && now != 0) add_scaled(to + i, from + i, now, count - i);
    }
};

// Passes frames from one thread to another; neither waits.
class FrameRing {
    struct Store {
        explicit Store(uint32_t size) : mask(size - 1), frames(new Frame[size]) {}
        uint32_t mask;
        std::unique_ptr<Frame[]> frames;
        std::atomic<uint32_t> written{0}, taken{0};
    };
    std::vector<std::unique_ptr<Store>> stores; // the last is in use; a write to an older one may still be under way
    std::atomic<Store *> store{nullptr};
    std::atomic<uint32_t> limit{0}; // most frames that may wait in the ring

    static uint32_t waiting(const Store *s) {
        return s->written.load(std::memory_order_acquire) - s->taken.load(std::memory_order_acquire);
    }

public:
    explicit FrameRing(uint32_t frames) { resize(frames); }

    // Called by the reading thread. The frames in the ring are lost when it grows.
    void resize(uint32_t frames) {
        Store *old = store.load(std::memory_order_relaxed);
        if (!old || frames > old->mask + 1) {
            uint32_t size = 64;
            while (size < frames) size *= 2;
            stores.push_back(std::make_unique<Store>(size));
            store.store(stores.back().get(), std::memory_order_release);
        }
        limit.store(frames, std::memory_order_relaxed);
    }
    uint32_t available() const { return waiting(store.load(std::memory_order_acquire)); }
    uint32_t room() const {
        const uint32_t most = limit.load(std::memory_order_relaxed), used = available();
        return used < most ? most - used : 0;
    }

    // Writes up to `count` frames, as many as fit, and returns their number. `frame(i)` supplies each one.
    template <typename F> uint32_t write(uint32_t count, F &&frame) {
        Store *s = store.load(std::memory_order_acquire);
        const uint32_t most = limit.load(std::memory_order_relaxed), used = waiting(s);
        count = used < most ? std::min(count, most - used) : 0;
        const uint32_t at = s->written.load(std::memory_order_relaxed);
        count = std::min(count, s->mask + 1 - std::min(used, s->mask + 1)); // `limit` may already be a newer store's
        for (uint32_t i = 0; i < count; i++) s->frames[(at + i) & s->mask] = frame(i);
        s->written.store(at + count, std::memory_order_release);
        return count;
    }
    // Reads up to `count` frames, as many as are waiting, and returns their number. `take(i, frame)` receives each one.
    template <typename F> uint32_t read(uint32_t count, F &&take) {
        Store *s = store.load(std::memory_order_acquire);
        count = std::min(count, waiting(s));
        const uint32_t at = s->taken.load(std::memory_order_relaxed);
        for (uint32_t i = 0; i < count; i++) take(i, s->frames[(at + i) & s->mask]);
        s->taken.store(at + count, std::memory_order_release);
        return count;
    }
    void clear() {
        Store *s = store.load(std::memory_order_acquire);
        s->taken.store(s->written.load(std::memory_order_acquire), std::memory_order_release);
    }
};

} // namespace engine
