#pragma once

#include <godot_cpp/classes/audio_stream.hpp>

#include <memory>

namespace engine {
struct OggSound;
}

namespace godot {

// The sound stays compressed in memory; each player decodes it for itself, ahead of time and on another thread.
class AudioStreamOggVorbis : public AudioStream {
    GDCLASS(AudioStreamOggVorbis, AudioStream)

    std::shared_ptr<const engine::OggSound> sound;
    bool loop = false;

protected:
    static void _bind_methods();

public:
    AudioStreamOggVorbis();
    ~AudioStreamOggVorbis() override;

    void set_loop(bool on) { loop = on; } // takes effect at the next play()
    bool has_loop() const { return loop; }

    double get_length() const override;
    Ref<Resource> duplicate(bool deep = false) const override;
    Ref<AudioStreamPlayback> _begin(double from) const override;
    void _set_sound(std::shared_ptr<const engine::OggSound> new_sound) { sound = std::move(new_sound); }
};

} // namespace godot
