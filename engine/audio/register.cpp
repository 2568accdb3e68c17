#include "engine/audio/audio_state.h"
#include "engine/audio/ogg.h"
#include "engine/audio/wav.h"
#include "engine/core/registration.h"
#include "engine/core/resource_formats.h"
#include "engine/core/startup.h"
#include "engine/scene/frame_hooks.h"

#include <godot_cpp/classes/audio_effect_capture.hpp>
#include <godot_cpp/classes/audio_effect_hard_limiter.hpp>
#include <godot_cpp/classes/audio_effect_low_pass_filter.hpp>
#include <godot_cpp/classes/audio_listener3d.hpp>
#include <godot_cpp/classes/audio_server.hpp>
#include <godot_cpp/classes/audio_stream_generator.hpp>
#include <godot_cpp/classes/audio_stream_generator_playback.hpp>
#include <godot_cpp/classes/audio_stream_microphone.hpp>
#include <godot_cpp/classes/audio_stream_ogg_vorbis.hpp>
#include <godot_cpp/classes/audio_stream_player.hpp>
#include <godot_cpp/classes/audio_stream_player3d.hpp>
#include <godot_cpp/classes/audio_stream_wav.hpp>

namespace engine {

using namespace godot;

namespace {

Ref<Resource> load_wav(const String &path) {
    auto file = open_wav(system_path(path));
    if (!file) return nullptr;
    Ref<AudioStreamWAV> stream(memnew(AudioStreamWAV));
    stream->_set_file(std::move(file));
    return stream;
}

Ref<Resource> load_ogg(const String &path) {
    auto sound = open_ogg(system_path(path));
    if (!sound) return nullptr;
    Ref<AudioStreamOggVorbis> stream(memnew(AudioStreamOggVorbis));
    stream->_set_sound(std::move(sound));
    return stream;
}

} // namespace

void register_audio_classes() {
    GDREGISTER_VIRTUAL_CLASS(AudioServer);
    GDREGISTER_ABSTRACT_CLASS(AudioEffect);
    GDREGISTER_ABSTRACT_CLASS(AudioEffectFilter);
    GDREGISTER_CLASS(AudioEffectLowPassFilter);
    GDREGISTER_CLASS(AudioEffectCapture);
    GDREGISTER_CLASS(AudioEffectHardLimiter);

    GDREGISTER_ABSTRACT_CLASS(AudioStream);
    GDREGISTER_CLASS(AudioStreamWAV);
    GDREGISTER_CLASS(AudioStreamOggVorbis);
    GDREGISTER_CLASS(AudioStreamGenerator);
    GDREGISTER_CLASS(AudioStreamMicrophone);
    GDREGISTER_VIRTUAL_CLASS(AudioStreamPlayback);
    GDREGISTER_VIRTUAL_CLASS(AudioStreamGeneratorPlayback);

    GDREGISTER_CLASS(AudioStreamPlayer);
    GDREGISTER_CLASS(AudioStreamPlayer3D);
    GDREGISTER_CLASS(AudioListener3D);

    register_resource_format("wav", load_wav);
    register_resource_format("ogg", load_ogg);
    frame_hooks.update_audio = update_sound;
}

} // namespace engine
