#include "engine/audio/audio_state.h"
#include "engine/audio/wav.h"

#include <godot_cpp/classes/audio_stream_generator.hpp>
#include <godot_cpp/classes/audio_stream_generator_playback.hpp>
#include <godot_cpp/classes/audio_stream_microphone.hpp>
#include <godot_cpp/classes/audio_stream_ogg_vorbis.hpp>
#include <godot_cpp/classes/audio_stream_wav.hpp>
#include <godot_cpp/classes/project_settings.hpp>

#include <algorithm>

namespace godot {

using engine::AudioState;

void AudioStream::_bind_methods() { ClassDB::bind_method(D_METHOD("get_length"), &AudioStream::get_length); }

AudioStreamPlayback::AudioStreamPlayback() = default;
AudioStreamPlayback::AudioStreamPlayback(std::unique_ptr<engine::Source> source, bool cut_in)
    : _voice(std::make_shared<engine::Voice>(std::move(source), cut_in)) {}
AudioStreamPlayback::~AudioStreamPlayback() = default;

bool AudioStreamPlayback::_is_sounding() const {
    return _voice && !_voice->stopped.load(std::memory_order_relaxed) &&
           !_voice->finished.load(std::memory_order_acquire);
}

// ---- WAV

AudioStreamWAV::AudioStreamWAV() = default;
AudioStreamWAV::~AudioStreamWAV() = default;

void AudioStreamWAV::_bind_methods() {
    BIND_PROPERTY(AudioStreamWAV, loop_mode);
    BIND_PROPERTY(AudioStreamWAV, loop_begin);
    BIND_PROPERTY(AudioStreamWAV, loop_end);
    BIND_PROPERTY(AudioStreamWAV, mix_rate);
    BIND_ENUM_CONSTANT(LOOP_DISABLED);
    BIND_ENUM_CONSTANT(LOOP_FORWARD);
    BIND_ENUM_CONSTANT(LOOP_PINGPONG);
    BIND_ENUM_CONSTANT(LOOP_BACKWARD);
}

void AudioStreamWAV::set_mix_rate(int64_t frames_per_second) {
    ERR_FAIL_COND(frames_per_second <= 0);
    mix_rate = frames_per_second;
}

double AudioStreamWAV::get_length() const {
    if (!file || !file->sound) return 0;
    const auto frames = double(file->sound->frames), rate = double(mix_rate);
    double seconds = frames / rate;
    while (seconds * rate < frames) seconds = std::nextafter(seconds, INFINITY);
    return seconds;
}

Ref<Resource> AudioStreamWAV::duplicate(bool deep) const {
    Ref<AudioStreamWAV> copy = AudioStream::duplicate(deep);
    copy->file = file;
    return copy;
}

Ref<AudioStreamPlayback> AudioStreamWAV::_begin(double from) const {
    const std::shared_ptr<const engine::WavSound> sound = file ? file->get_samples() : nullptr;
    if (!sound) return nullptr;
    const auto first = int64_t(std::min(from, 1e9) * double(mix_rate));
    const engine::Loop loop = loop_mode == LOOP_DISABLED ? engine::Loop() : engine::Loop{loop_begin, loop_end};
    return memnew(AudioStreamPlayback(engine::play_wav(sound, double(mix_rate), first, loop), first > 0));
}

void AudioStreamWAV::_set_sound(std::shared_ptr<const engine::WavSound> sound) {
    _set_file(std::make_shared<engine::WavFile>(engine::WavFile{std::move(sound), {}}));
}

void AudioStreamWAV::_set_file(std::shared_ptr<engine::WavFile> new_file) {
    file = std::move(new_file);
    const engine::WavSound &sound = *file->sound;
    mix_rate = sound.rate;
    loop_mode = sound.loops ? LOOP_FORWARD : LOOP_DISABLED;
    loop_begin = sound.loop_begin;
    loop_end = sound.loop_end;
}

// ---- Ogg

AudioStreamOggVorbis::AudioStreamOggVorbis() = default;
AudioStreamOggVorbis::~AudioStreamOggVorbis() = default;

void AudioStreamOggVorbis::_bind_methods() { BIND_PROPERTY_AS(AudioStreamOggVorbis, "loop", set_loop, has_loop); }

double AudioStreamOggVorbis::get_length() const { return sound ? double(sound->frames) / sound->rate : 0; }

Ref<Resource> AudioStreamOggVorbis::duplicate(bool deep) const {
    Ref<AudioStreamOggVorbis> copy = AudioStream::duplicate(deep);
    copy->sound = sound;
    return copy;
}

Ref<AudioStreamPlayback> AudioStreamOggVorbis::_begin(double from) const {
    if (!sound) return nullptr;
    auto first = int64_t(std::min(from, 1e9) * sound->rate);
    first = loop ? first % sound->frames : std::min(first, sound->frames);
    return memnew(AudioStreamPlayback(AudioState::get().unpacking->play(sound, first, loop), first > 0));
}

// ---- Generator

void AudioStreamGenerator::_bind_methods() {
    BIND_PROPERTY(AudioStreamGenerator, mix_rate);
    BIND_PROPERTY(AudioStreamGenerator, buffer_length);
}

namespace {

class GeneratorSource final : public engine::Source {
    std::shared_ptr<engine::FrameRing> ring;
    engine::LiveFeed feed;

public:
    GeneratorSource(std::shared_ptr<engine::FrameRing> ring, double rate) : Source(2, rate), ring(std::move(ring)) {}
    int read(float *left, float *right, int count) override {
        feed.read(*ring, left, right, count);
        return count;
    }
};

} // namespace

Ref<AudioStreamPlayback> AudioStreamGenerator::_begin(double) const {
    ERR_FAIL_COND_V(!(mix_rate >= 1000 && mix_rate <= 768000 && buffer_length > 0 && buffer_length <= 10), nullptr);
    // In frames, rounded up to a power of two. So a buffer of 0.1 s at 16 kHz has room for three of the game's voice
    // packets, not just for two.
    uint32_t room = 64;
    while (room < mix_rate * buffer_length) room *= 2;
    auto ring = std::make_shared<engine::FrameRing>(room);
    return memnew(AudioStreamGeneratorPlayback(std::make_unique<GeneratorSource>(ring, mix_rate), ring));
}

AudioStreamGeneratorPlayback::AudioStreamGeneratorPlayback() = default;
AudioStreamGeneratorPlayback::AudioStreamGeneratorPlayback(std::unique_ptr<engine::Source> source,
                                                           std::shared_ptr<engine::FrameRing> ring)
    : AudioStreamPlayback(std::move(source), false), ring(std::move(ring)) {}
AudioStreamGeneratorPlayback::~AudioStreamGeneratorPlayback() = default;

void AudioStreamGeneratorPlayback::_bind_methods() {
    ClassDB::bind_method(D_METHOD("can_push_buffer", "amount"), &AudioStreamGeneratorPlayback::can_push_buffer);
    ClassDB::bind_method(D_METHOD("push_buffer", "frames"), &AudioStreamGeneratorPlayback::push_buffer);
    ClassDB::bind_method(D_METHOD("get_frames_available"), &AudioStreamGeneratorPlayback::get_frames_available);
}

int64_t AudioStreamGeneratorPlayback::get_frames_available() const { return _is_sounding() ? ring->room() : 0; }
bool AudioStreamGeneratorPlayback::can_push_buffer(int64_t frames) const { return frames <= get_frames_available(); }

bool AudioStreamGeneratorPlayback::push_buffer(const PackedVector2Array &frames) {
    if (!can_push_buffer(frames.size())) return false;
    const Vector2 *from = frames.ptr();
    ring->write(uint32_t(frames.size()), [from](uint32_t i) {
        return engine::Frame{engine::clean_sample(from[i].x), engine::clean_sample(from[i].y)};
    });
    return true;
}

// ---- Microphone

Ref<AudioStreamPlayback> AudioStreamMicrophone::_begin(double) const {
    const AudioState &state = AudioState::get();
    const bool allowed = ProjectSettings::get_singleton()->get_setting("audio/driver/enable_input", false);
    // If the project doesn't enable input, the stream gets a microphone that stays silent.
    const auto microphone = allowed ? state.microphone : std::make_shared<engine::Microphone>();
    return memnew(AudioStreamPlayback(engine::play_microphone(microphone, state.mixer.mix_rate), false));
}

} // namespace godot
