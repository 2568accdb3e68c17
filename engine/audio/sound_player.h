#pragma once

#include "engine/audio/voice.h"

#include <godot_cpp/classes/audio_stream.hpp>
#include <godot_cpp/classes/audio_stream_playback.hpp>
#include <godot_cpp/classes/node.hpp>

namespace engine {

// What both kinds of player nodes are made of. Costs something only while it sounds.
class SoundPlayer {
public:
    godot::Ref<godot::AudioStream> stream;
    godot::StringName bus;
    double volume_db = 0;
    double pitch_scale = 1;
    godot::Ref<godot::AudioStreamPlayback> playback; // the last one

    explicit SoundPlayer(godot::Node *node);
    virtual ~SoundPlayer();

    void set_stream(const godot::Ref<godot::AudioStream> &new_stream);
    void play(double from);
    void stop();
    bool is_playing() const { return playback.is_valid() && playback->_is_sounding(); }
    bool update(); // hands the mixer what the node says now; false once it is over

protected:
    godot::Node *const node;
    virtual void set_levels(Voice &voice) const; // the same on both sides
};

} // namespace engine
