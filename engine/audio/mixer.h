#pragma once

#include "engine/audio/bus_effect.h"
#include "engine/audio/voice.h"

#include <mutex>

namespace engine {

// Adds up all voices. mix() runs on the sound card's thread, or on SoundCard's `clock` thread while no card works. All
// other public functions are called on the main thread and never make it wait.
class Mixer {
public:
    static constexpr int MOST_BUSES = 64;

    struct EffectSlot {
        std::unique_ptr<BusEffect> effect;
        std::atomic<bool> enabled{true};
        Ramp share; // how much of the effect is heard, from 0 to 1; used only by mix()
    };
    struct Bus {
        std::atomic<float> level{1};
        std::atomic<int> send{0}; // index of the receiving bus, always a lower one
        using Effects = std::vector<EffectSlot *>;
        std::atomic<const Effects *> effects{nullptr};

        // Used only by mix():
        Ramp ramp;
        bool heard = false;  // the bus reaches the output, or an effect needs its sound
        bool sounds = false; // the bus holds more than silence
        bool busy = false;   // something is playing on the bus, heard or not; on an idle bus, new levels apply at once
        alignas(16) float left[BLOCK], right[BLOCK];
    };

    explicit Mixer(double mix_rate);

    int add_bus(); // returns the new bus's index; -1 if there are too many buses
    Bus &bus(int index) { return *buses[index]; }
    EffectSlot *add_effect(int bus, int at, std::unique_ptr<BusEffect> effect);

    void start(std::shared_ptr<Voice> voice);
    void forget_released(); // frees the voices that have ended

    // With `out` null, nothing is heard and the voices only advance.
    void mix(Frame *out, int frames);

    const double mix_rate;

private:
    std::unique_ptr<Bus> buses[MOST_BUSES];
    std::atomic<int> bus_count{0};
    std::vector<std::shared_ptr<Voice>> living; // keeps the voices alive for the mixer
    std::vector<std::unique_ptr<EffectSlot>> slots;
    std::vector<std::unique_ptr<Bus::Effects>> effect_lists; // the mixer may still be reading a replaced list
    std::atomic<Voice *> arriving{nullptr};

    std::mutex mixing; // only contended when the sound card takes over from the clock or fails
    Voice *voices = nullptr;
    Frame ready[BLOCK];
    int ready_left = 0; // unused frames at the end of `ready`

    void mix_block(Frame *out);
    void find_listeners(int count, bool heard);
    void mix_voices(int count);
    void run_effects(Bus &bus);
};

} // namespace engine
