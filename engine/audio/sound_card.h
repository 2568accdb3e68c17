#pragma once

#include "engine/audio/mixer.h"

#include <condition_variable>
#include <functional>
#include <thread>

namespace engine {

// Passes the microphone's sound to all its listeners.
class Microphone {
    mutable std::mutex guard;
    std::vector<std::shared_ptr<FrameRing>> listeners;

public:
    std::function<void()> on_change; // called when a listener joins or leaves
    std::shared_ptr<FrameRing> listen();
    void leave(const std::shared_ptr<FrameRing> &ring);
    bool is_wanted() const;
    void hear(const float *samples, int count); // passes on samples of one channel
};

std::unique_ptr<Source> play_microphone(std::shared_ptr<Microphone> microphone, double mix_rate);

// Drives the mixer: the sound card asks it for frames; without a card, or while the card is stuck, the `clock` thread
// does. Cards are opened and closed on a separate thread, since that can be slow.
class SoundCard {
    Mixer &mixer;
    const std::shared_ptr<Microphone> microphone;
    std::atomic<int64_t> last_asked{0}; // when the card last asked for frames, in ns of the steady clock; 0: never
    unsigned output = 0, input = 0;     // the opened devices

    std::mutex guard;
    std::condition_variable wake;
    bool ending = false;
    bool microphone_changed = false;
    std::thread clock, opener;

    void keep_time();
    void keep_devices();
    void open_output();
    void open_input();
    static void ask(void *self, uint8_t *bytes, int size);
    static void hear(void *self, uint8_t *bytes, int size);

public:
    SoundCard(Mixer &mixer, std::shared_ptr<Microphone> microphone, bool use_devices);
    ~SoundCard();
};

} // namespace engine
