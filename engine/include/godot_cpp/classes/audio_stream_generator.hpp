#pragma once

#include <godot_cpp/classes/audio_stream.hpp>

namespace godot {

// Plays the sound that the game computes and pushes into the AudioStreamGeneratorPlayback.
class AudioStreamGenerator : public AudioStream {
    GDCLASS(AudioStreamGenerator, AudioStream)

    double mix_rate = 44100;    // frames per second
    double buffer_length = 0.5; // seconds

protected:
    static void _bind_methods();

public:
    void set_mix_rate(double hz) { mix_rate = hz; } // set the mix rate and the buffer length before play()
    double get_mix_rate() const { return mix_rate; }
    void set_buffer_length(double seconds) { buffer_length = seconds; }
    double get_buffer_length() const { return buffer_length; }

    Ref<AudioStreamPlayback> _begin(double from) const override;
};

} // namespace godot
