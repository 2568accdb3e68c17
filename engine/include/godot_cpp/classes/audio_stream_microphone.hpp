#pragma once

#include <godot_cpp/classes/audio_stream.hpp>

namespace godot {

// The system's default microphone, open only while the stream is played. Silence if there is none.
class AudioStreamMicrophone : public AudioStream {
    GDCLASS(AudioStreamMicrophone, AudioStream)

protected:
    static void _bind_methods() {}

public:
    Ref<AudioStreamPlayback> _begin(double from) const override;
};

} // namespace godot
