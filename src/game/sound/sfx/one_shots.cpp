#include "src/game/save.h"
#include "src/game/sfx.h"
#include "src/game/sound/sfx/helpers.h"

#include <godot_cpp/variant/utility_functions.hpp>

#include <utility>

static constexpr Vector3 NOWHERE = Vector3(Sfx::UNPLACED, Sfx::UNPLACED, Sfx::UNPLACED);

void Sfx::play(const String &n, double pitch_jitter, double min_gap, double vol_db) {
    String id = OLD().get(n, n);
    if (id == "thunder") id = thunder_n++ % 3 ? "thunder_far" : "thunder_near";
    _play(id, pitch_jitter, min_gap, vol_db, 0, false, NOWHERE, 0);
}

void Sfx::play_at(const String &n, const Vector3 &pos, int64_t src) {
    const String id = OLD().get(n, n);
    const Dictionary record = DEF().get(id);
    if (ear_pos.x == UNPLACED || record.is_empty()) return _play(id, -1, -1, 0, src, false, NOWHERE, 0);

    const double distance = Vector2(pos.x - ear_pos.x, pos.z - ear_pos.z).length(); // on the ground
    const double near = rd_(record, "near", 10), maxd = rd_(record, "maxd", 18);
    const bool has_far = record.has("far_db");
    if (distance <= near || (has_far && record.has("maxd") && distance <= 1.5 * near))
        return _play(id, -1, -1, 0, src, false, pos, 0);
    if (has_far) return _play(id, -1, record["far_cd"], record["far_db"], 0, true, NOWHERE, 0);
    if (distance >= maxd) return _drop(id, "far");
    _play(id, -1, -1, 0, src, false, pos, (distance - near) * -14 / MAX(maxd - near, 0.1));
}

double Sfx::_since(const String &key) const { return now - double(last_play.get(key, -99.0)); }

static bool is_busy_bus(const String &bus) { return bus == "Feedback" || bus == "Animals" || bus == "Ambience"; }

template <typename P> static P *start(P *player, const Ref<AudioStream> &stream, double pitch, double level_db) {
    player->set_stream(stream);
    player->set_pitch_scale(pitch);
    player->set_volume_db(level_db);
    player->play();
    return player;
}

// All one-shots come this way. First the reasons not to play, the cheap ones before those that change something; then
// the sound itself. `dist_db` is for players without a place, the others weaken by themselves.
void Sfx::_play(const String &id, double pitch_jitter, double min_gap, double vol_db, int64_t src, bool far,
                const Vector3 &pos, double dist_db) {
    if (!Save::inst->sound_on) return;
    const Dictionary record = DEF().get(id);
    const Array files = streams.get(id);
    if (record.is_empty() || files.is_empty()) return _drop(id, "missing");

    const String key = far ? id + "#far" : id;
    if (min_gap < 0) min_gap = rd_(record, "cd", 0.05);
    if (_since(key) < MAX(min_gap, 0.03)) return _drop(id, "cd");
    String src_key;
    if (src && !far && record.has("src_cd")) {
        src_key = vformat("%s#%d", id, src);
        if (_since(src_key) < double(record["src_cd"])) return _drop(id, "cd");
    }
    const bool alerts = record["alert"];
    if (alerts && now - last_alert < 4) return _drop(id, "alert");

    const String bus = record["bus"];
    const int prio = int(rd_(record, "prio", 1)), tier = int(rd_(record, "tier", 0));
    if (is_busy_bus(bus) && _window_full(prio, far)) return _drop(id, "cap");
    if (_voice_count() >= MOST_VOICES && (far || prio < 2 || !_steal_world())) return _drop(id, "voices");
    if (tier && double(jingle["end"]) > now && !_interrupt_jingle(tier)) {
        last_play[key] = now;
        return _queue_jingle(id, tier);
    }

    last_play[key] = now;
    if (!src_key.is_empty()) last_play[src_key] = now;
    if (alerts) last_alert = now;
    if (is_busy_bus(bus)) recent.push_back(now);

    double pitch = rd_(record, "pitch", 1), level = vol_db + rd_(record, "db", 0);
    if (record.has("streak")) pitch *= _climb(id, record["streak"], level);
    const double jitter = pitch_jitter < 0 ? rd_(record, "rand", 0) : pitch_jitter;
    if (jitter > 0) pitch *= 1 + UtilityFunctions::randf_range(-jitter, jitter);
    const Ref<AudioStream> stream = files[UtilityFunctions::randi() % files.size()];

    const int voices = int(rd_(record, "voices", 1));
    Object *player = nullptr;
    if (AudioStreamPlayer3D *placed = pos.x < UNPLACED ? _voice3d(id, voices) : nullptr) {
        placed->set_bus(bus);
        placed->set_max_db(CLAMP(level, -24.0, 3.0));
        placed->set_max_distance(Vector2(float(rd_(record, "maxd", 18)) + 2, LISTENER_HEIGHT).length());
        placed->set_global_position(pos);
        player = start(placed, stream, pitch, level);
    } else {
        player = start(_voice(bus, id, voices), stream, pitch, dist_db + level);
    }

    const double length = stream->get_length() / pitch;
    if (tier) {
        jingle["id"] = id;
        jingle["tier"] = tier;
        jingle["t0"] = now;
        jingle["end"] = now + length;
        jingle["p"] = player;
    }
    if (record.has("duck")) duck(record["duck"], length);
    if (log) _count(plays, id);
}

void Sfx::_drop(const String &id, const char *reason) {
    if (log) _count(drops, id + ":" + reason);
}

// The busy buses share one window of a second.
bool Sfx::_window_full(int prio, bool far) {
    while (!recent.is_empty() && now - double(recent.front()) > 1) recent.pop_front();
    if (prio >= 2 && !far) return false;
    return recent.size() >= (far || prio == 0 ? 8 : 12);
}

// Only a greater one, and only while the current one has barely begun.
bool Sfx::_interrupt_jingle(int tier) {
    if (tier <= int(jingle["tier"]) || now - double(jingle["t0"]) >= 0.3) return false;
    if (!UtilityFunctions::is_instance_valid(jingle["p"])) return false;
    silence(jingle["p"]);
    return true;
}

void Sfx::_queue_jingle(const String &id, int tier) {
    if (!queued.is_empty()) {
        if (tier <= int(rd_(DEF()[queued], "tier", 0))) return _drop(id, "queue");
        _drop(queued, "queue");
    }
    queued = id;
}

void Sfx::_play_queued() {
    if (queued.is_empty() || now < double(jingle["end"]) + 0.4) return;
    const String id = std::exchange(queued, String());
    last_play.erase(id); // it has been counting since the jingle was asked for
    _play(id, -1, -1, 0, 0, false, NOWHERE, 0);
}

// Quick repeats go on up the ladder and get quieter.
double Sfx::_climb(const String &id, const Array &ladder, double &level) {
    const Array last = streaks.get(id);
    int step = 0, count = 0;
    if (!last.is_empty() && now - double(last[2]) < 0.4) {
        step = MIN(int(last[0]) + 1, int(ladder.size()) - 1);
        count = int(last[1]) + 1;
    }
    streaks[id] = Array::make(step, count, now);
    level -= MIN(count, 6);
    return ladder[step];
}

// At its limit a sound takes its own oldest copy. The sounding jingle is left alone.
AudioStreamPlayer *Sfx::_voice(const String &bus, const String &id, int voices) {
    const Array pool = pools[bus];
    const Variant jingle_player = jingle["p"];
    Dictionary free, same, other;
    int copies = 0;
    for (const Variant &entry : pool) {
        const Dictionary voice = entry;
        if (!is_sounding(voice["p"])) {
            if (free.is_empty()) free = voice;
            continue;
        }
        const double t = voice["t"];
        if (String(voice["id"]) == id) {
            copies++;
            if (same.is_empty() || t < double(same["t"])) same = voice;
        }
        if (voice["p"] != jingle_player && (other.is_empty() || t < double(other["t"]))) other = voice;
    }
    Dictionary chosen = copies >= voices ? same : !free.is_empty() ? free : other;
    if (chosen.is_empty()) chosen = pool[0];
    chosen["id"] = id;
    chosen["t"] = now;
    return vcast<AudioStreamPlayer>(chosen["p"]);
}

int Sfx::_voice_count() const {
    int count = 0;
    for (const Variant &player : players) count += is_sounding(player);
    for (const Variant &voice : world_voices) count += is_sounding(Dictionary(voice)["p"]);
    for (const auto &slot : loop_slots) count += is_sounding(Dictionary(slot.value())["p"]);
    return count;
}

static bool stop_oldest(const Array &voices) {
    Dictionary oldest;
    for (const Variant &entry : voices) {
        const Dictionary voice = entry;
        if (is_sounding(voice["p"]) && (oldest.is_empty() || double(voice["t"]) < double(oldest["t"]))) oldest = voice;
    }
    if (!oldest.is_empty()) silence(oldest["p"]);
    return !oldest.is_empty();
}

// Makes room for something important.
bool Sfx::_steal_world() {
    if (stop_oldest(world_voices)) return true;
    Array flat;
    for (const char *bus : {"Animals", "Ambience", "Feedback"}) flat.append_array(pools[Variant(bus)]);
    return stop_oldest(flat);
}
