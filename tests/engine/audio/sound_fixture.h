#pragma once

#include "engine/audio/audio_state.h"
#include "engine/audio/offline.h"
#include "engine/audio/wav.h"
#include "tests/engine/scene/scene_fixture.h"

#include <godot_cpp/classes/audio_server.hpp>
#include <godot_cpp/classes/audio_stream_player.hpp>
#include <godot_cpp/classes/audio_stream_player3d.hpp>
#include <godot_cpp/classes/audio_stream_wav.hpp>

#include <cmath>
#include <numbers>

// What was heard, and what can be measured on it.
struct Heard {
    int rate = 48000;
    std::vector<float> left, right;

    Heard part(double from, double to) const {
        const auto cut = [&](const std::vector<float> &side) {
            const auto at = [&](double seconds) {
                return side.begin() + std::min<int64_t>(int64_t(seconds * rate), int64_t(side.size()));
            };
            return std::vector<float>(at(from), at(to));
        };
        return {rate, cut(left), cut(right)};
    }
};

// Height of one tone in it.
inline double tone_in(const std::vector<float> &samples, double hz, double rate = 48000) {
    double real = 0, imaginary = 0, weights = 0;
    for (size_t i = 0; i < samples.size(); i++) { // with soft ends, so that other tones don't leak in
        const double x = (double(i) + 0.5) / double(samples.size()) * 2 * std::numbers::pi;
        const double weight = 0.42 - 0.5 * std::cos(x) + 0.08 * std::cos(2 * x),
                     turn = 2 * std::numbers::pi * hz * double(i) / rate;
        real += weight * samples[i] * std::cos(turn);
        imaginary += weight * samples[i] * std::sin(turn);
        weights += weight;
    }
    return weights > 0 ? 2 * std::hypot(real, imaginary) / weights : 0;
}
inline double loudest(const std::vector<float> &samples) {
    double most = 0;
    for (float sample : samples) most = std::max(most, double(std::abs(sample)));
    return most;
}
inline double steepest(const std::vector<float> &samples) { // between neighbours
    double most = 0;
    for (size_t i = 1; i < samples.size(); i++) most = std::max(most, double(std::abs(samples[i] - samples[i - 1])));
    return most;
}
inline double steepness(double height, double hz, double rate = 48000) {
    return height * 2 * std::numbers::pi * hz / rate;
}

inline godot::Ref<godot::AudioStreamWAV> tone(double hz, double seconds, double height = 0.5, int rate = 48000) {
    auto sound = std::make_shared<engine::WavSound>();
    sound->rate = rate;
    sound->frames = int64_t(std::lround(seconds * rate));
    for (int64_t i = 0; i < sound->frames; i++)
        sound->wide.push_back(float(height * std::sin(2 * std::numbers::pi * hz * double(i) / rate)));
    godot::Ref<godot::AudioStreamWAV> stream(memnew(godot::AudioStreamWAV));
    stream->_set_sound(sound);
    return stream;
}

// Sound is computed frame by frame, so that every run hears the same.
class SoundTest : public SceneTest {
protected:
    godot::AudioServer *server = nullptr;
    engine::SoundOutput output = engine::SoundOutput::COMPUTE;

    virtual void prepare() {} // the last chance before the server is made

    void SetUp() override {
        engine::choose_sound_output(output);
        SceneTest::SetUp();
        if (!godot::ClassDB::class_exists("Camera3D")) engine::register_render_classes();
        if (!godot::ClassDB::class_exists("AudioServer")) engine::register_audio_classes();
        engine::frame_hooks = {};
        engine::frame_hooks.update_audio = engine::update_sound;
        prepare();
        server = godot::AudioServer::get_singleton();
    }

    template <typename P = godot::AudioStreamPlayer>
    P *player(const godot::Ref<godot::AudioStream> &stream, const char *bus = "Master", godot::Node *parent = nullptr) {
        P *node = memnew(P);
        (parent ? parent : root)->add_child(node);
        node->set_stream(stream);
        node->set_bus(bus);
        return node;
    }

    Heard hear(double seconds, const std::function<void(double)> &each_frame = nullptr) {
        Heard heard;
        for (int i = 0; i < int(std::lround(seconds * 60)); i++) {
            if (each_frame) each_frame(i / 60.0);
            frame();
            const std::vector<float> sound = engine::render_sound(800);
            for (size_t s = 0; s < sound.size(); s += 2) {
                heard.left.push_back(sound[s]);
                heard.right.push_back(sound[s + 1]);
            }
        }
        return heard;
    }
};
