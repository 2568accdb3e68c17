#pragma once

#include "engine/audio/ogg.h"
#include "engine/audio/sound_card.h"

#include <godot_cpp/classes/audio_effect.hpp>
#include <godot_cpp/variant/string_name.hpp>

namespace godot {
class AudioServer;
}

namespace engine {

class SoundPlayer;

// The state behind the AudioServer.
struct AudioState {
    struct Slot {
        godot::Ref<godot::AudioEffect> effect;
        Mixer::EffectSlot *mixed;
    };
    struct Bus {
        godot::StringName name, send;
        double volume_db = 0;
        bool mute = false;
        std::vector<Slot> effects;
    };

    explicit AudioState(double mix_rate);
    ~AudioState();
    static AudioState &get();        // starts the AudioServer if necessary
    static AudioState *if_running(); // null once the AudioServer is gone: players may outlive it

    int find_bus(const godot::StringName &name) const; // -1 if there is no such bus
    int add_bus();                                     // returns the new bus's index; -1 if there are too many buses
    void resolve_sends();
    void load_buses(godot::AudioServer *server, const godot::String &path);
    void start(); // call it after the buses have been set up

    std::vector<Bus> buses;
    std::vector<SoundPlayer *> sounding;
    Mixer mixer;
    const std::shared_ptr<Microphone> microphone = std::make_shared<Microphone>();
    std::unique_ptr<UnpackAhead> unpacking;
    std::unique_ptr<SoundCard> card; // null with SoundOutput::COMPUTE
};

void update_sound(double delta); // once a frame
void record_frame();             // while recording, appends this frame's sound to the file

} // namespace engine
