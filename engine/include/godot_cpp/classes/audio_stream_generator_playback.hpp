#pragma once

#include <godot_cpp/classes/audio_stream_playback.hpp>
#include <godot_cpp/variant/packed_vector2_array.hpp>

namespace engine {
class FrameRing;
}

namespace godot {

class AudioStreamGeneratorPlayback : public AudioStreamPlayback {
    GDCLASS(AudioStreamGeneratorPlayback, AudioStreamPlayback)

    std::shared_ptr<engine::FrameRing> ring;

protected:
    static void _bind_methods();

public:
    AudioStreamGeneratorPlayback();
    AudioStreamGeneratorPlayback(std::unique_ptr<engine::Source> source, std::shared_ptr<engine::FrameRing> ring);
    ~AudioStreamGeneratorPlayback() override;

    // Both return false once the audio player has stopped.
    bool can_push_buffer(int64_t frames) const;
    bool push_buffer(const PackedVector2Array &frames); // all or nothing; x left, y right
    int64_t get_frames_available() const;               // free space in the buffer
};

} // namespace godot
