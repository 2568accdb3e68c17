#include "src/game/net.h"

#include "src/game/farm_data.h"
#include "src/game/hud.h"
#include "src/game/record.h"
#include "src/game/save.h"
#include "src/game/shared_map.h"
#include "src/game/world.h"

#include <bitset>

static constexpr int COLOURS = 64; // also the largest number of members: those who are away keep their colours
static constexpr float PLOT_AFTER_NEW_SLOTS_S = 0.5f;

// ---- The room

// Never freed, so that no String is destroyed after the engine has ended.
const String &Net::MODE_SEPARATE() {
    static const String &word = *new String("sep");
    return word;
}

const String &Net::MODE_SHARED() {
    static const String &word = *new String("map");
    return word;
}

void Net::_set_room(const String &room_mode, const String &room_theme) {
    mode = room_mode == MODE_SHARED() ? MODE_SHARED() : MODE_SEPARATE();
    theme = SharedMap::THEMES().has(room_theme) ? room_theme : String(SharedMap::THEMES().front());
}

bool Net::shared_map() const { return in_game() && mode == MODE_SHARED(); }

int Net::_live_count() const {
    int count = 0;
    for (const int peer : roster.keys()) count += !_is_away(peer);
    return count;
}

int Net::most_players(const String &room_mode) { return room_mode == MODE_SHARED() ? SharedMap::SLOTS : 8; }

bool Net::_full() const { // on a shared map, members who are away keep their places
    return (mode == MODE_SHARED() ? int(roster.size()) : _live_count()) >= most_players(mode) ||
           roster.size() >= COLOURS;
}

String Net::_full_why() const {
    return mode == MODE_SHARED() ? vformat("THIS SHARED MAP IS FULL (%d FARMS)", SharedMap::SLOTS)
                                 : String("GAME IS FULL");
}

void Net::open_room(const String &how, const String &address, const String &room_mode, const String &room_theme) {
    const String failure = how == "host" ? host("", room_mode, room_theme) : join(address);
    if (!failure.is_empty()) _note(failure);
    if (!world || !world->hud) return;
    if (world->hud->friends_open)
        world->hud->refresh_panel();
    else
        world->hud->_show_friends();
}

void Net::play_farm(int index, const Callable &done) {
    Save *save = Save::inst;
    if (index < 0 || index >= save->farms.size() || (save->visiting && index != save->active)) return;
    if (index != save->active) {
        if (world) {
            world->save_now();
            world->loading = true; // or the world would save itself over the other farm
        }
        save->select_farm(index);
        UtilityFunctions::print("NET playing farm ", save->farm_id(index), " (",
                                record::text(save->farms[index], "name"), ")");
        if (world) {
            on_world = done;
            world->emit_signal("go_reload");
            return;
        }
    }
    if (done.is_valid()) done.call();
}

// ---- Members

Dictionary Net::_base_entry(const String &token, int colour) {
    return D({{"n", "?"}, {"tok", token}, {"col", colour}, {"ip", ""}, {"away", false}, {"rev", 0}});
}

bool Net::_is_away(int peer) const { return member(peer).get("away", false); }

Dictionary Net::_merge_mine() {
    if (!roster.has(my_id())) roster[my_id()] = _base_entry(Save::inst->token(), 0);
    const Dictionary status = _status();
    member(my_id()).merge(status, true);
    return status;
}

int Net::_free_col() const {
    std::bitset<COLOURS> taken;
    for (const Dictionary entry : roster.values()) taken.set(record::count(entry, "col", 0, 0, COLOURS - 1));
    for (int colour = 0; colour < COLOURS; colour++)
        if (!taken[colour]) return colour;
    return 0;
}

Array Net::room() const {
    std::vector<std::pair<int, int>> others; // pairs of colour and peer id, to sort by colour
    for (const int peer : roster.keys())
        if (peer != my_id()) others.emplace_back(record::count(member(peer), "col"), peer);
    std::sort(others.begin(), others.end());
    Array peers;
    for (const auto &[colour, peer] : others) peers.push_back(peer);
    return peers;
}

// Ids can swap, so all entries are taken out before any is put back.
static void move_keys(Dictionary &table, const Dictionary &new_ids) {
    Dictionary moved;
    for (const Variant &old_id : new_ids.keys())
        if (table.has(old_id)) moved[new_ids[old_id]] = table[old_id];
    for (const Variant &old_id : new_ids.keys()) table.erase(old_id);
    table.merge(moved, true);
}

void Net::_rekey(const Dictionary &new_ids) {
    if (new_ids.is_empty()) return;
    for (Dictionary *table : _peer_tables()) move_keys(*table, new_ids);
    for (Dictionary entry : roster.values())
        if (entry.has("vp")) entry["vp"] = new_ids.get(entry["vp"], entry["vp"]);
    for (int *id : {&World::visit_peer, &succ, &self_id}) *id = new_ids.get(*id, *id);
    _rekey_trades(new_ids);
    emit_signal("rekeyed", new_ids);
}

// ---- The slots of the shared map

int Net::slot_of(int peer) const { return shared_map() ? int(member(peer).get("slot", -1)) : -1; }

Dictionary Net::map_slots() const {
    Dictionary slots;
    for (const int peer : roster.keys())
        if (slot_of(peer) >= 0) slots[slot_of(peer)] = peer;
    return slots;
}

int Net::_free_slot() const {
    const Dictionary slots = map_slots();
    for (int slot = 0; slot < SharedMap::SLOTS; slot++)
        if (!slots.has(slot)) return slot;
    return -1;
}

void Net::_slots_check() {
    const Dictionary slots = map_slots();
    String signature;
    for (int slot = 0; slot < SharedMap::SLOTS && shared_map(); slot++) {
        const int peer = slots.get(slot, 0);
        signature += vformat("%d:%s@%d|", slot, tok_of(peer), peer);
    }
    if (signature == slots_sig) return;
    slots_sig = signature;
    UtilityFunctions::print("NET map slots ", slots);
    plot_dirty = true;
    plot_t = std::min(plot_t, PLOT_AFTER_NEW_SLOTS_S);
    emit_signal("slots_changed", slots);
    _tell_ships();
}

// ---- The roster that the host sends

// The values of a roster entry that the host sends. If `told` lacks one or has an invalid one, the value in `known`
// stays.
static Dictionary listing(const Dictionary &told, const Dictionary &known) {
    const auto text = [&](const char *key, int length) {
        return record::text(told, key, known.get(key, "")).left(length);
    };
    const auto flag = [&](const char *key) { return record::flag(told, key, known.get(key, false)); };
    return D({{"n", text("n", Net::NAME_LENGTH)},
              {"tok", text("tok", Net::TOKEN_LENGTH)},
              {"col", record::count(told, "col", known.get("col", 0), 0, COLOURS - 1)},
              {"ip", text("ip", Net::ADDRESS_LENGTH)},
              {"away", flag("away")},
              {"slot", record::count(told, "slot", known.get("slot", -1), -1, SharedMap::SLOTS - 1)},
              {"mu", flag("mu")}});
}

Dictionary Net::_roster_msg() const {
    Dictionary members;
    for (const int peer : roster.keys()) members[peer] = listing(member(peer), Dictionary());
    return D({{"roster", members},
              {"keys", keys},
              {"in", let_in},
              {"sess", sess},
              {"succ", succ},
              {"sip", sip},
              {"host", Save::inst->name},
              {"mode", mode},
              {"th", theme}});
}

void Net::_roster_all() {
    _pick_successor();
    _slots_check();
    _to_all("roster", _roster_msg());
}

// Token -> peer id of the valid entries in a roster message. No other entry may have this player's id or token.
Dictionary Net::_listed_ids(const Dictionary &members) const {
    Dictionary ids = D({{Save::inst->token(), self_id}});
    for (const Variant &key : members.keys()) {
        const bool is_id = key.get_type() == Variant::INT && int64_t(key) == int(key) && int(key) != 0;
        if (!is_id || int(key) == self_id || ids.size() >= COLOURS) continue;
        const String token = record::text(record::dictionary(members, key), "tok", tok_of(key)).left(TOKEN_LENGTH);
        if (!token.is_empty() && !ids.has(token)) ids[token] = key;
    }
    return ids;
}

void Net::_apply_roster(const Dictionary &message) {
    const Dictionary members = record::dictionary(message, "roster"), ids = _listed_ids(members);
    const bool was_muted = host_muted(self_id);

    // Members who have left are removed first: after a change of host, somebody else may have their id.
    Dictionary new_ids;
    for (const int peer : roster.keys()) {
        const int listed = ids.get(tok_of(peer), 0);
        if (!listed) _forget(peer);
        if (listed && listed != peer) new_ids[peer] = listed;
    }
    _rekey(new_ids);
    heard[HOST] = now(); // the old value has moved to the former host's new id

    for (const String token : ids.keys()) {
        const int peer = ids[token];
        if (!roster.has(peer)) roster[peer] = _base_entry(token, 0);
        Dictionary entry = member(peer);
        entry.merge(listing(record::dictionary(members, peer), entry), true);
        entry["tok"] = token;
    }
    _read_lists(message);
    succ = record::count(message, "succ", succ, 0, INT32_MAX);
    sip = record::text(message, "sip", sip).left(ADDRESS_LENGTH);
    _set_room(record::text(message, "mode", mode), record::text(message, "th", theme));

    if (host_muted(self_id) != was_muted) _host_muted(!was_muted);
    _slots_check();
    _changed();
}
