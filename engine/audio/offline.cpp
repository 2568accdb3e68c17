#include "engine/audio/offline.h"

#include "engine/audio/audio_state.h"
#include "engine/audio/output_choice.h"
#include "engine/audio/wav.h"
#include "engine/core/monitors.h"
#include "engine/scene/frame_hooks.h"
#include "engine/scene/tree_state.h"

#include <godot_cpp/classes/scene_tree.hpp>

#include <algorithm>
#include <cstdio>
#include <optional>

namespace engine {

namespace {

std::optional<SoundOutput> chosen;

struct Recording {
    std::FILE *file = nullptr;
    uint32_t frames = 0;
    double rest = 0; // fraction of an audio frame, carried over to the next call
} recording;

} // namespace

void choose_sound_output(SoundOutput output) { chosen = output; }
SoundOutput chosen_sound_output() { return chosen.value_or(headless ? SoundOutput::CLOCK : SoundOutput::CARD); }

std::vector<float> render_sound(int frames) {
    AudioState &state = AudioState::get();
    std::vector<float> sound(size_t(frames) * 2);
    for (int at = 0; at < frames; at += BLOCK) {
        state.unpacking->catch_up();
        state.mixer.mix(reinterpret_cast<Frame *>(sound.data()) + at, std::min(BLOCK, frames - at));
    }
    return sound;
}

bool record_sound(const std::string &wav_file) {
    recording = {std::fopen(wav_file.c_str(), "wb")};
    if (!recording.file) return false;
    choose_sound_output(SoundOutput::COMPUTE);
    const std::vector<uint8_t> header = wav_header(0, 48000); // rewritten at the end with the real length
    return std::fwrite(header.data(), 1, header.size(), recording.file) == header.size();
}

void record_frame() {
    if (!recording.file) return;
    auto *tree = godot::Object::cast_to<godot::SceneTree>(monitors().main_loop);
    if (!tree) return;
    const double due = tree->_state().real_delta * AudioState::get().mixer.mix_rate + recording.rest;
    const int frames = int(due);
    recording.rest = due - frames;
    const std::vector<float> sound = render_sound(frames);
    std::vector<int16_t> samples(sound.size());
    for (size_t i = 0; i < sound.size(); i++) samples[i] = int16_t(std::clamp(sound[i], -1.0f, 1.0f) * 32767);
    std::fwrite(samples.data(), 2, samples.size(), recording.file);
    recording.frames += uint32_t(frames);
}

void end_recording(double mix_rate) {
    if (!recording.file) return;
    const std::vector<uint8_t> header = wav_header(recording.frames, int(mix_rate));
    std::rewind(recording.file);
    std::fwrite(header.data(), 1, header.size(), recording.file);
    std::fclose(recording.file);
    recording = {};
}

} // namespace engine
