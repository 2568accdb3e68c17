// What the session asks of the sources that are still to come.

#include "src/game/net.h"
#include "src/game/voice.h"

#include <godot_cpp/classes/audio_effect_capture.hpp>

// ---- voices

class VoiceEncoder {};
VoiceChat::VoiceChat() = default;
VoiceChat::~VoiceChat() = default;
void VoiceChat::_bind_methods() { ADD_SIGNAL(MethodInfo("mic_changed")); }
void VoiceChat::_ready() {}
void VoiceChat::_process(double) {}
void VoiceChat::_notification(int) {}
bool VoiceChat::speaking(int) const { return false; }
bool VoiceChat::capturing() const { return false; }
void VoiceChat::receive(int, const PackedByteArray &) {}
void VoiceChat::reset() {}
void VoiceChat::set_live(bool) {}
void VoiceChat::talk(bool) {}
void VoiceChat::test_start() {}
String VoiceChat::test_stop() { return ""; }
String VoiceChat::bench() { return ""; }

// ---- chat and pictures

String Net::avatar_of(int) const { return ""; }
String Net::say(const String &, const String &, const String &) { return ""; }
void Net::_av_check() {}
void Net::_got_av_data(const Dictionary &) {}
void Net::_got_av_req(int, const String &) {}
bool Net::_got_chat(const Dictionary &, bool) { return false; }
void Net::_got_chat_hist(const Dictionary &) {}
void Net::_got_event(int, const String &, int, const String &) {}
void Net::_host_chat(int, const Dictionary &) {}
void Net::_reset_chat() {}
void Net::_reset_pictures() {}
void Net::_send_chat_hist(int) {}


void Net::seen_events(int) {}
void Net::_add_chat(const Dictionary &, bool) {}
