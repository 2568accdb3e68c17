#pragma once

#include <godot_cpp/classes/audio_stream.hpp>

#include <memory>

namespace engine {
struct WavFile;
struct WavSound;
} // namespace engine

namespace godot {

class AudioStreamWAV : public AudioStream {
    GDCLASS(AudioStreamWAV, AudioStream)

public:
    enum LoopMode { LOOP_DISABLED, LOOP_FORWARD, LOOP_PINGPONG, LOOP_BACKWARD };

private:
    std::shared_ptr<engine::WavFile> file; // shared with duplicates
    LoopMode loop_mode = LOOP_DISABLED;
    int64_t loop_begin = 0, loop_end = 0; // in frames; the end is exclusive
    int64_t mix_rate = 44100;

protected:
    static void _bind_methods();

public:
    AudioStreamWAV();
    ~AudioStreamWAV() override;

    void set_loop_mode(LoopMode mode) { loop_mode = mode; } // ping-pong and backward loops also play forward
    LoopMode get_loop_mode() const { return loop_mode; }
    void set_loop_begin(int64_t frame) { loop_begin = frame; }
    int64_t get_loop_begin() const { return loop_begin; }
    void set_loop_end(int64_t frame) { loop_end = frame; }
    int64_t get_loop_end() const { return loop_end; }
    void set_mix_rate(int64_t frames_per_second);
    int64_t get_mix_rate() const { return mix_rate; }

    double get_length() const override; // rounded up, so that length * rate covers every frame
    Ref<Resource> duplicate(bool deep = false) const override;
    Ref<AudioStreamPlayback> _begin(double from) const override;
    void _set_sound(std::shared_ptr<const engine::WavSound> sound);
    void _set_file(std::shared_ptr<engine::WavFile> new_file); // also sets the file's rate and loop
};

} // namespace godot
