#pragma once

#include <godot_cpp/classes/audio_effect.hpp>
#include <godot_cpp/variant/packed_vector2_array.hpp>

namespace engine {
class FrameRing;
}

namespace godot {

// Passes the sound through and keeps a copy of it, silence included. When the buffer is full, new frames are dropped.
class AudioEffectCapture : public AudioEffect {
    GDCLASS(AudioEffectCapture, AudioEffect)

    double buffer_length = 0.1; // seconds
    std::shared_ptr<engine::FrameRing> ring;

protected:
    static void _bind_methods();

public:
    AudioEffectCapture();
    ~AudioEffectCapture() override;

    void set_buffer_length(double seconds); // takes effect at once, even while the effect is on a bus
    double get_buffer_length() const { return buffer_length; }
    int64_t get_frames_available() const;
    bool can_get_buffer(int64_t frames) const;
    PackedVector2Array get_buffer(int64_t frames); // oldest first, x left, y right; empty when fewer are available
    void clear_buffer();

    std::unique_ptr<engine::BusEffect> _make_bus_effect() const override;
};

} // namespace godot
