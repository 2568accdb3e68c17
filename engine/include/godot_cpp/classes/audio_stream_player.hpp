#pragma once

#include <godot_cpp/classes/audio_stream.hpp>
#include <godot_cpp/classes/audio_stream_playback.hpp>
#include <godot_cpp/classes/node.hpp>

#include <memory>

namespace engine {
class SoundPlayer;
}

namespace godot {

// Plays one sound at a time, equally loud wherever the listener is. The node's process mode decides whether a paused
// game freezes the sound.
class AudioStreamPlayer : public Node {
    GDCLASS(AudioStreamPlayer, Node)

    std::unique_ptr<engine::SoundPlayer> sound;

protected:
    static void _bind_methods();
    void _notification(int what);

public:
    AudioStreamPlayer();
    ~AudioStreamPlayer() override;

    void set_stream(const Ref<AudioStream> &stream); // stops the current sound
    Ref<AudioStream> get_stream() const;
    void set_bus(const StringName &bus); // an unknown bus: plays on "Master"
    StringName get_bus() const;
    void set_volume_db(double volume_db);
    double get_volume_db() const;
    void set_pitch_scale(double pitch_scale); // changes speed and pitch together
    double get_pitch_scale() const;

    void play(double from_position = 0); // seconds into the stream, as played at pitch 1
    void stop();
    bool is_playing() const;                        // also true while a paused game freezes the sound
    Ref<AudioStreamPlayback> get_stream_playback(); // valid after play()
};

} // namespace godot
