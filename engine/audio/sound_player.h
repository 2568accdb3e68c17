#pragma once

#include "engine/audio/voice.h"

#include <godot_cpp/classes/audio_stream.hpp>
#include <godot_cpp/classes/audio_stream_playback.hpp>
#include <godot_cpp/classes/node.hpp>

namespace engine {

// What AudioStreamPlayer and AudioStreamPlayer3D have in common. Costs nothing while no sound is playing.
class SoundPlayer {
public:
    godot::Ref<godot::AudioStream> stream;
    godot::StringName bus;
    double volume_db = 0;
    double pitch_scale = 1;
    godot::Ref<godot::AudioStreamPlayback> playback; // the one started by the last play()

    explicit SoundPlayer(godot::Node *node);
    virtual ~SoundPlayer();

    void set_stream(const godot::Ref<godot::AudioStream> &new_stream);
    void play(double from);
    void stop();
    bool is_playing() const { return playback.is_valid() && playback->_is_sounding(); }
    godot::Ref<godot::AudioStreamPlayback> get_playback() const;
    bool update(); // passes the node's settings to the mixer; false once the sound is over

protected:
    godot::Node *const node;
    virtual void set_levels(Voice &voice) const; // by default, left and right are equal
};

} // namespace engine
