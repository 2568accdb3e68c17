// The session of somebody who plays alone: it is off, the room is empty, and there is nobody to tell anything.

#include "src/game/coop.h"
#include "src/game/net.h"
#include "src/game/voice.h"
#include "src/game/world.h"

#include <godot_cpp/classes/audio_effect_capture.hpp>
#include <godot_cpp/classes/time.hpp>

Net *Net::inst = nullptr;

void Net::_bind_methods() {
    const PropertyInfo peer(Variant::INT, "peer"), id(Variant::STRING, "id"), text(Variant::STRING, "msg");
    ADD_SIGNAL(MethodInfo("changed"));
    ADD_SIGNAL(MethodInfo("note", text));
    ADD_SIGNAL(MethodInfo("urgent", text));
    ADD_SIGNAL(MethodInfo("join_requested", peer, PropertyInfo(Variant::STRING, "who")));
    ADD_SIGNAL(MethodInfo("rekeyed", PropertyInfo(Variant::DICTIONARY, "map")));
    ADD_SIGNAL(MethodInfo("offer_received", PropertyInfo(Variant::DICTIONARY, "offer")));
    ADD_SIGNAL(MethodInfo("offer_closed", id));
    ADD_SIGNAL(MethodInfo("ship_started", PropertyInfo(Variant::DICTIONARY, "ship")));
    ADD_SIGNAL(MethodInfo("ship_ended", id));
    ADD_SIGNAL(
        MethodInfo("friend_event", peer, PropertyInfo(Variant::STRING, "text"), PropertyInfo(Variant::INT, "level")));
    ADD_SIGNAL(MethodInfo("chat_changed"));
    ADD_SIGNAL(MethodInfo("chat_received", PropertyInfo(Variant::DICTIONARY, "msg")));
    ADD_SIGNAL(MethodInfo("avatar_ready", PropertyInfo(Variant::STRING, "hash")));
    ADD_SIGNAL(MethodInfo("slots_changed", PropertyInfo(Variant::DICTIONARY, "slots")));
    ADD_SIGNAL(MethodInfo("plot_changed", peer));
    ADD_SIGNAL(MethodInfo("follow_asked", peer));
    ADD_SIGNAL(
        MethodInfo("follow_answer", peer, PropertyInfo(Variant::BOOL, "ok"), PropertyInfo(Variant::STRING, "why")));
    ADD_SIGNAL(MethodInfo("visit_ready", peer, PropertyInfo(Variant::DICTIONARY, "farm")));
}

Net::Net() { inst = this; }

Net::~Net() {
    if (inst == this) inst = nullptr;
}

void Net::_ready() {
    set_process_mode(PROCESS_MODE_ALWAYS);
    voice = memnew(VoiceChat);
    voice->set_name("Voice");
    add_child(voice);
    coop = memnew(FarmCoop);
    coop->set_name("Coop");
    add_child(coop);
}

float Net::now() { return float(Time::get_singleton()->get_ticks_msec()) / 1000; }

// ---- the farm

void Net::world_ready(World *farm) {
    world = farm;
    coop->apply_unlocks(farm);
}

World *Net::_live_world() const { return world; }

bool Net::away() const { return !world || world->visiting || World::visit_peer != 0; }

// ---- the room

String Net::name_of(int peer) const { return Dictionary(roster.get(peer, Dictionary())).get("n", "?"); }

void Net::activity(const String &, int, const String &) {}
void Net::sold(const String &, int) {}

// ---- its companions

class VoiceEncoder {};
VoiceChat::VoiceChat() = default;
VoiceChat::~VoiceChat() = default;
void VoiceChat::_bind_methods() { ADD_SIGNAL(MethodInfo("mic_changed")); }
void VoiceChat::_ready() {}
void VoiceChat::_process(double) {}
void VoiceChat::_notification(int) {}
bool VoiceChat::speaking(int) const { return false; }

// ---- what the session asks of its other sources

Net::Transport Net::_real_transport() { return {}; }
void Net::_process(double) {}
void Net::_notification(int) {}

// ---- the shared map

int Net::my_id() const { return 1; }
bool Net::shared_map() const { return false; }
int Net::slot_of(int) const { return -1; }
Dictionary Net::map_slots() const { return Dictionary(); }

// ---- what the trades ask of the session

int Net::_key_of_tok(const String &) const { return 0; }
void Net::_send(int, const String &, const Dictionary &) {}
void Net::_to_all(const String &, const Dictionary &) {}
void Net::_test_log(const String &) const {}
String Net::avatar_of(int) const { return ""; }
String Net::tok_of(int) const { return ""; }
Dictionary Net::member(int) const { return Dictionary(); }
bool Net::live(int) const { return false; }
bool Net::lost(int) const { return true; }
void Net::loading() {}
