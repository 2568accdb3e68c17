#include "engine/audio/sound_player.h"

#include "engine/audio/audio_state.h"

#include <algorithm>

namespace engine {

using namespace godot;

SoundPlayer::SoundPlayer(Node *node) : bus("Master"), node(node) {}
SoundPlayer::~SoundPlayer() { stop(); }

void SoundPlayer::set_stream(const Ref<AudioStream> &new_stream) {
    stop();
    stream = new_stream;
}

void SoundPlayer::play(double from) {
    if (stream.is_null()) return;
    ERR_FAIL_COND_MSG(!node->is_inside_tree(), "A player outside the tree can't play.");
    stop();
    playback = stream->_begin(from > 0 ? from : 0);
    if (playback.is_null()) return;
    update();
    AudioState &state = AudioState::get();
    state.sounding.push_back(this);
    state.mixer.start(playback->_voice);
}

void SoundPlayer::stop() {
    if (playback.is_null() || !playback->_voice || playback->_voice->stopped) return;
    playback->_voice->stopped = true;
    if (AudioState *state = AudioState::if_running()) std::erase(state->sounding, this);
}

Ref<AudioStreamPlayback> SoundPlayer::get_playback() const {
    ERR_FAIL_COND_V_MSG(!is_playing(), Ref<AudioStreamPlayback>(), "Only a playing player has a playback.");
    return playback;
}

bool SoundPlayer::update() {
    if (!is_playing()) return false;
    Voice &voice = *playback->_voice;
    voice.paused.store(!node->can_process(), std::memory_order_relaxed);
    voice.bus.store(std::max(AudioState::get().find_bus(bus), 0), std::memory_order_relaxed);
    voice.pitch.store(std::isfinite(pitch_scale) ? float(pitch_scale) : 1, std::memory_order_relaxed);
    set_levels(voice);
    return true;
}

void SoundPlayer::set_levels(Voice &voice) const {
    const float level = gain_of_db(volume_db);
    voice.left.store(level, std::memory_order_relaxed);
    voice.right.store(level, std::memory_order_relaxed);
}

void update_sound(double /* delta */) {
    if (AudioState *state = AudioState::if_running()) {
        std::erase_if(state->sounding, [](SoundPlayer *player) { return !player->update(); });
        state->mixer.forget_released();
    }
    record_frame();
}

} // namespace engine
