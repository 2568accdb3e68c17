#include "src/game/hud.h"
#include "src/game/hud/kit/boxes.h"
#include "src/game/net.h"
#include "src/game/presses.h"
#include "src/game/team/team_ui/pieces.h"
#include "src/game/team_ui.h"
#include "src/game/voice.h"

#include <godot_cpp/classes/panel.hpp>
#include <godot_cpp/classes/property_tweener.hpp>

static constexpr double RING_S = 0.6;

static Control *put_mark(Button *button, const Ref<StyleBox> &look, const Vector2 &size) {
    Panel *mark = put(button, untouchable<Panel>());
    set_styles(mark, {"panel"}, look);
    mark->set_size(size);
    mark->set_position((Vector2(team::SIDE_BUTTON, team::SIDE_BUTTON) - size) / 2);
    mark->set_pivot_offset(size / 2);
    mark->hide();
    return mark;
}

void TeamUI::_dress_mic_button() {
    const float across = team::SIDE_BUTTON;
    ring = put_mark(mic_button, UI::flat(C_CLEAR, int(across / 2), team::TALK_RING(), 4), Vector2(across, across));
    slash = put_mark(mic_button, UI::flat(team::BADGE(), 4, C_WHITE, 2), Vector2(across * 0.8f, 9));
    slash->set_rotation(float(Math::PI) / 4);
    _refresh_voice();
}

void TeamUI::_pulse_ring(bool on) {
    if (on == ring->is_visible()) return;
    ring->set_visible(on);
    if (ring_tween.is_valid()) ring_tween->kill();
    ring_tween.unref();
    if (!on) return;
    ring_tween = ring->create_tween()->set_loops()->set_parallel();
    ring_tween->tween_property(ring, "scale", Vector2(1.25f, 1.25f), RING_S)->from(Vector2(1, 1));
    ring_tween->tween_property(ring, "modulate:a", 0.0, RING_S)->from(1.0);
}

void TeamUI::_refresh_voice() {
    const VoiceChat &voice = *Net::inst->voice;
    const bool host_muted = Net::inst->in_game() && Net::inst->host_muted(Net::inst->my_id());
    const VoiceState state{voice.open_mic, voice.live, voice.sending(), host_muted};
    if (state == voice_shown) return;
    voice_shown = state;

    const bool on = state.sending || (state.open_mic && state.live);
    const bool barred = state.host_muted || (state.open_mic && !state.live);
    const auto fill = [&](const Color &idle) { return on ? Color("43a047") : barred ? Hud::ROOM_MUTE() : idle; };
    team::paint_side(mic_button, fill(Hud::ROOM_BACK()), state.sending);
    Presses::tell_apart(mic_button, state.live);
    slash->set_visible(barred);
    _pulse_ring(state.sending);
    if (!chat_mic) return;

    team::paint_round(chat_mic, fill(team::CHAT_MIC()), state.sending);
    Presses::tell_apart(chat_mic, state.live);
    open_mic_button->set_text(state.open_mic ? "OPEN MIC: ON" : "OPEN MIC: OFF");
    voice_label->set_text(state.status());
    voice_row->set_visible(!state.status().is_empty());
}

String TeamUI::VoiceState::status() const {
    if (host_muted) return "THE HOST MUTED YOU";
    if (open_mic) return live ? "MIC ON" : "MIC OFF";
    return sending ? "TALKING..." : "";
}
