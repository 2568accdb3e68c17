#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <map>
#include <memory>

namespace godot {
class AudioEffectCapture;
class AudioStreamPlayer;
} // namespace godot
class VoiceEncoder;

using namespace godot;

// Talking to the other players. A child of the session, whose clock it uses and whose signal "note" reports refusals.
// Sources: net/voice/. The microphone is open only while the player is in a room and `talking` or `live`.
// Signal "mic_changed": the microphone's state has changed.
class VoiceChat : public Node {
    GDCLASS(VoiceChat, Node)

public:
    static constexpr int PACKET_BYTES = 648; // 40 ms; the first four are the speaker's peer id, written by the host

    VoiceChat();
    ~VoiceChat() override;
    void _ready() override;
    void _process(double delta) override;
    void reset(); // called when the session ends; muted players stay muted

    // --- capture.cpp: from the microphone to the session.
    bool open_mic = false; // the setting: a tap turns the microphone on or off, instead of holding a button
    bool live = false;     // the open microphone is switched on
    bool talking = false;  // push-to-talk is held

    void talk(bool on);
    void set_live(bool on);
    void set_open_mic(bool on); // also saves the setting
    bool capturing() const;
    bool sending() const; // an open microphone sends while it is loud enough, and for a moment after

private:
    AudioStreamPlayer *microphone = nullptr;
    Ref<AudioEffectCapture> capture;
    std::unique_ptr<VoiceEncoder> encoder;
    uint16_t sequence = 0;
    float gate_until = 0, loud_until = 0;
    Callable when_allowed; // what to do once the phone allows the use of the microphone

    bool _refused_by_host();
    void _with_mic(const Callable &action);
    void _on_permission(const String &permission, bool granted);
    void _start_mic();
    void _stop_mic();
    void _all_off();
    void _capture_tick();
    void _frame_done();
    void _mic_changed() { emit_signal("mic_changed"); }

    // --- playback.cpp: from the session to the loudspeaker.
public:
    void receive(int peer, const PackedByteArray &packet);
    bool speaking(int peer) const; // true while the player speaks; works for muted players and this player, too
    bool is_muted(int peer) const; // for this player only; remembered by token
    void set_muted(int peer, bool on);

private:
    struct Speaker;
    std::map<int, std::shared_ptr<Speaker>> speakers; // by peer
    Dictionary muted;                                 // tokens
    PackedVector2Array decoded;                       // one packet's sound

    Speaker &_speaker(int peer);
    void _play_tick();
    void _feed(Speaker &speaker, float now);
    void _forget_speakers();

    // --- dev/voice_test.cpp: measures processor time and lost packets.
public:
    struct Counts {
        int sent = 0, received = 0, played = 0, late = 0, lost = 0, encoded = 0; // packets
        int64_t encode_us = 0, decode_us = 0;
    };
    Counts counts;

    void test_start();  // resets the counts, and starts talking
    String test_stop(); // the report
    String test_report() const;
    static String bench();

protected:
    static void _bind_methods();
    void _notification(int what);
};
