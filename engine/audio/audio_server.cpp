#include <godot_cpp/classes/audio_server.hpp>

#include "engine/audio/audio_state.h"
#include "engine/audio/output_choice.h"
#include "engine/audio/sound_player.h"
#include "engine/core/service.h"
#include "engine/core/text_format.h"

#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/variant/array.hpp>

#include <algorithm>

namespace engine {

using namespace godot;

namespace {
AudioState *running = nullptr;
}

AudioState::AudioState(double mix_rate) : mixer(mix_rate) {
    running = this;
    buses.emplace_back().name = "Master";
}

AudioState::~AudioState() {
    card.reset();
    running = nullptr;
    end_recording(mixer.mix_rate);
}

AudioState *AudioState::if_running() { return running; }
AudioState &AudioState::get() { return running ? *running : AudioServer::get_singleton()->_state(); }

int AudioState::find_bus(const StringName &name) const {
    for (size_t i = 0; i < buses.size(); i++)
        if (buses[i].name == name) return int(i);
    return -1;
}

int AudioState::add_bus() {
    const int index = mixer.add_bus();
    if (index >= 0) buses.emplace_back().send = "Master";
    return index;
}

void AudioState::resolve_sends() {
    for (int i = 1; i < int(buses.size()); i++) {
        const int to = find_bus(buses[size_t(i)].send);
        mixer.bus(i).send.store(to > 0 && to < i ? to : 0, std::memory_order_relaxed);
    }
}

// The keys in the bus layout file are "bus/INDEX/name", "bus/INDEX/effect/SLOT/effect" and so on.
void AudioState::load_buses(AudioServer *server, const String &path) {
    TextResource layout;
    if (!FileAccess::file_exists(path) || !read_resource(path, layout)) return;
    for (int bus = 0; bus < Mixer::MOST_BUSES; bus++) {
        const String key = "bus/" + String::num_int64(bus) + "/";
        if (bus > 0) {
            if (!layout.properties.has(key + "name")) break;
            server->add_bus();
            server->set_bus_name(bus, layout.properties[key + "name"]);
            server->set_bus_send(bus, layout.properties.get(key + "send", StringName("Master")));
        }
        server->set_bus_volume_db(bus, layout.properties.get(key + "volume_db", 0.0));
        server->set_bus_mute(bus, layout.properties.get(key + "mute", false));
        for (int slot = 0;; slot++) {
            const String effect_key = key + "effect/" + String::num_int64(slot) + "/";
            const Variant description = layout.properties.get(effect_key + "effect", Variant());
            if (description.get_type() != Variant::DICTIONARY) break;
            const Dictionary properties = description;
            Ref<AudioEffect> effect(
                Object::cast_to<AudioEffect>(ClassDB::instantiate(StringName(String(properties["_type"])))));
            ERR_FAIL_COND_MSG(effect.is_null(),
                              "The bus layout has an effect of unknown kind \"" + String(properties["_type"]) + "\".");
            const Array names = properties.keys();
            for (int64_t i = 0; i < names.size(); i++)
                if (String(names[i]) != "_type") effect->set(StringName(String(names[i])), properties[names[i]]);
            server->add_bus_effect(bus, effect);
            server->set_bus_effect_enabled(bus, slot, layout.properties.get(effect_key + "enabled", true));
        }
    }
}

void AudioState::start() {
    const SoundOutput output = chosen_sound_output();
    unpacking = std::make_unique<UnpackAhead>(output != SoundOutput::COMPUTE);
    if (output != SoundOutput::COMPUTE)
        card = std::make_unique<SoundCard>(mixer, microphone, output == SoundOutput::CARD);
}

} // namespace engine

namespace godot {

using engine::AudioState;

AudioServer *AudioServer::get_singleton() { return engine::Service<AudioServer>::get(); }

AudioServer::AudioServer() {
    const ProjectSettings *settings = ProjectSettings::get_singleton();
    const double rate = settings->get_setting("audio/driver/mix_rate", 48000);
    state = std::make_unique<AudioState>(rate >= 8000 && rate <= 192000 ? rate : 48000);
    state->load_buses(this, settings->get_setting("audio/buses/default_bus_layout", "res://default_bus_layout.tres"));
    state->start();
}

AudioServer::~AudioServer() = default;

void AudioServer::_bind_methods() {
    ClassDB::bind_method(D_METHOD("add_bus", "at_position"), &AudioServer::add_bus, DEFVAL(int64_t(-1)));
    ClassDB::bind_method(D_METHOD("get_bus_count"), &AudioServer::get_bus_count);
    ClassDB::bind_method(D_METHOD("get_bus_index", "bus_name"), &AudioServer::get_bus_index);
    ClassDB::bind_method(D_METHOD("set_bus_name", "bus_idx", "name"), &AudioServer::set_bus_name);
    ClassDB::bind_method(D_METHOD("set_bus_send", "bus_idx", "send"), &AudioServer::set_bus_send);
    ClassDB::bind_method(D_METHOD("set_bus_volume_db", "bus_idx", "volume_db"), &AudioServer::set_bus_volume_db);
    ClassDB::bind_method(D_METHOD("get_bus_volume_db", "bus_idx"), &AudioServer::get_bus_volume_db);
    ClassDB::bind_method(D_METHOD("set_bus_mute", "bus_idx", "enable"), &AudioServer::set_bus_mute);
    ClassDB::bind_method(D_METHOD("is_bus_mute", "bus_idx"), &AudioServer::is_bus_mute);
    ClassDB::bind_method(D_METHOD("add_bus_effect", "bus_idx", "effect", "at_position"), &AudioServer::add_bus_effect,
                         DEFVAL(int64_t(-1)));
    ClassDB::bind_method(D_METHOD("get_bus_effect_count", "bus_idx"), &AudioServer::get_bus_effect_count);
    ClassDB::bind_method(D_METHOD("get_bus_effect", "bus_idx", "effect_idx"), &AudioServer::get_bus_effect);
    ClassDB::bind_method(D_METHOD("set_bus_effect_enabled", "bus_idx", "effect_idx", "enabled"),
                         &AudioServer::set_bus_effect_enabled);
    ClassDB::bind_method(D_METHOD("is_bus_effect_enabled", "bus_idx", "effect_idx"),
                         &AudioServer::is_bus_effect_enabled);
    ClassDB::bind_method(D_METHOD("get_mix_rate"), &AudioServer::get_mix_rate);
}

void AudioServer::add_bus(int64_t /* at_position */) {
    ERR_FAIL_COND_MSG(state->add_bus() < 0, "There are too many audio buses.");
}
int64_t AudioServer::get_bus_count() const { return int64_t(state->buses.size()); }
int64_t AudioServer::get_bus_index(const StringName &name) const { return state->find_bus(name); }

void AudioServer::set_bus_name(int64_t bus, const String &name) {
    ERR_FAIL_INDEX(bus, get_bus_count());
    state->buses[size_t(bus)].name = name;
    state->resolve_sends();
}

void AudioServer::set_bus_send(int64_t bus, const StringName &send) {
    ERR_FAIL_INDEX(bus, get_bus_count());
    state->buses[size_t(bus)].send = send;
    state->resolve_sends();
}

void AudioServer::set_bus_volume_db(int64_t bus, double volume_db) {
    ERR_FAIL_INDEX(bus, get_bus_count());
    AudioState::Bus &entry = state->buses[size_t(bus)];
    entry.volume_db = volume_db;
    state->mixer.bus(int(bus)).level = entry.mute ? 0 : engine::gain_of_db(volume_db);
}
double AudioServer::get_bus_volume_db(int64_t bus) const {
    ERR_FAIL_INDEX_V(bus, get_bus_count(), 0);
    return state->buses[size_t(bus)].volume_db;
}
void AudioServer::set_bus_mute(int64_t bus, bool on) {
    ERR_FAIL_INDEX(bus, get_bus_count());
    state->buses[size_t(bus)].mute = on;
    set_bus_volume_db(bus, state->buses[size_t(bus)].volume_db);
}
bool AudioServer::is_bus_mute(int64_t bus) const {
    ERR_FAIL_INDEX_V(bus, get_bus_count(), false);
    return state->buses[size_t(bus)].mute;
}

void AudioServer::add_bus_effect(int64_t bus, const Ref<AudioEffect> &effect, int64_t at_position) {
    ERR_FAIL_INDEX(bus, get_bus_count());
    ERR_FAIL_COND(effect.is_null());
    std::vector<AudioState::Slot> &slots = state->buses[size_t(bus)].effects;
    const int64_t count = int64_t(slots.size()), at = at_position < 0 || at_position > count ? count : at_position;
    engine::Mixer::EffectSlot *mixed = state->mixer.add_effect(int(bus), int(at), effect->_make_bus_effect());
    slots.insert(slots.begin() + at, {effect, mixed});
}
int64_t AudioServer::get_bus_effect_count(int64_t bus) const {
    ERR_FAIL_INDEX_V(bus, get_bus_count(), 0);
    return int64_t(state->buses[size_t(bus)].effects.size());
}
Ref<AudioEffect> AudioServer::get_bus_effect(int64_t bus, int64_t slot) const {
    ERR_FAIL_INDEX_V(slot, get_bus_effect_count(bus), Ref<AudioEffect>());
    return state->buses[size_t(bus)].effects[size_t(slot)].effect;
}
void AudioServer::set_bus_effect_enabled(int64_t bus, int64_t slot, bool on) {
    ERR_FAIL_INDEX(slot, get_bus_effect_count(bus));
    state->buses[size_t(bus)].effects[size_t(slot)].mixed->enabled = on;
}
bool AudioServer::is_bus_effect_enabled(int64_t bus, int64_t slot) const {
    ERR_FAIL_INDEX_V(slot, get_bus_effect_count(bus), false);
    return state->buses[size_t(bus)].effects[size_t(slot)].mixed->enabled;
}

double AudioServer::get_mix_rate() const { return state->mixer.mix_rate; }

} // namespace godot
