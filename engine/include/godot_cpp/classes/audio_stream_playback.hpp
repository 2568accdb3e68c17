#pragma once

#include <godot_cpp/classes/ref_counted.hpp>

#include <memory>

namespace engine {
class Source;
class Voice;
} // namespace engine

namespace godot {

// One playback of a stream, from play() to its end.
class AudioStreamPlayback : public RefCounted {
    GDCLASS(AudioStreamPlayback, RefCounted)

protected:
    static void _bind_methods() {}

public:
    std::shared_ptr<engine::Voice> _voice;

    AudioStreamPlayback();
    // `cut_in`: the sound starts somewhere in the middle, and so has to fade in.
    AudioStreamPlayback(std::unique_ptr<engine::Source> source, bool cut_in);
    ~AudioStreamPlayback() override;

    bool _is_sounding() const; // neither stopped nor finished
};

} // namespace godot
