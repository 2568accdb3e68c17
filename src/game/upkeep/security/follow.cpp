#include "src/game/security.h"

#include "src/game/callable_helpers.h"
#include "src/game/coop.h"
#include "src/game/dev/switch_table.h"
#include "src/game/farm_data.h"
#include "src/game/ghost.h"
#include "src/game/hud.h"
#include "src/game/net.h"
#include "src/game/player.h"
#include "src/game/record.h"
#include "src/game/sfx.h"
#include "src/game/shared_map.h"
#include "src/game/ui.h"
#include "src/game/world.h"

#include <godot_cpp/variant/utility_functions.hpp>

static constexpr float ASK_AGAIN_AFTER_S = 20; // the question is lost if the friend's farm reloads meanwhile
static constexpr float SENT_HOME_AFTER_S = 2;
static constexpr float GUARD_INSIDE_M = 1, AT_THE_GATE_M = 1.6f, GUARD_SEEN_FROM_M = 10, GUARD_WALKS_FROM_M = .8f;
static constexpr float GUARD_M_S = 6, WARN_EVERY_S = 4;
static const char *const NOT_WHILE_HOME = "%s'S GUARD WON'T LET YOU IN WHILE THEY ARE HOME";

void FarmSecurity::_listen() {
    Net::inst->connect("follow_asked", callable_mp(this, &FarmSecurity::_on_follow_asked));
    Net::inst->connect("follow_answer", callable_mp(this, &FarmSecurity::_on_follow_answer));
    Net::inst->connect("rekeyed", callable_mp(this, &FarmSecurity::_on_rekeyed));
    if (switched_on("--foltest")) _fol_test();
}

// ---- Earlier answers

// The answers are kept in the player's record; a new room starts without any.
static Dictionary said_in_room(const char *key) {
    const String room = Net::inst->sess;
    if (room.is_empty()) return Dictionary();
    Dictionary said = record::dictionary(FarmCoop::s(), "follow");
    if (record::text(said, "room") != room) said = D({{"room", room}});
    FarmCoop::s()["follow"] = said;
    const Dictionary by_token = record::dictionary(said, key);
    said[key] = by_token;
    return by_token;
}

Dictionary FarmSecurity::answers() { return said_in_room("answers"); }
Dictionary FarmSecurity::refusals() { return said_in_room("refusals"); }

// ---- The player who asks

// True on the farm of a friend whose guards have refused this player, while that friend is at home.
static bool is_kept_out(const World &world) {
    const Net *net = Net::inst;
    if (!world.visiting || !net->roster.has(World::visit_peer)) return false;
    const bool is_she_home = int(net->member(World::visit_peer).get("vp", 0)) == 0;
    return is_she_home && FarmSecurity::refusals().has(net->tok_of(World::visit_peer));
}

void FarmSecurity::ask_follow(int peer) {
    const String name = Net::inst->name_of(peer);
    if (refusals().has(Net::inst->tok_of(peer)))
        return world->hud->toast(vformat("%s'S GUARD SAID NO", name), Hud::TOAST_WARNING);
    if (pending.has(peer) && Net::now() - float(pending[peer]) < ASK_AGAIN_AFTER_S) return;
    pending[peer] = Net::now();
    Net::inst->ask_follow(peer);
    world->hud->toast(vformat("ASKING %s...", name));
}

void FarmSecurity::_on_follow_answer(int peer, bool ok, const String &why) {
    const bool refuses_visit = !ok && why == "home"; // Net passes this on only if a visit was asked for
    if (!pending.erase(peer) && !refuses_visit) return;
    if (ok) return world->start_follow(peer);

    refusals()[Net::inst->tok_of(peer)] = true;
    world->set_follow(false);
    if (World::visit_peer == peer && is_kept_out(*world)) return; // _gate_tick() tells the player
    const char *news = refuses_visit ? NOT_WHILE_HOME : "%s'S GUARD SAID NO - YOU CAN'T FOLLOW";
    world->hud->toast(vformat(news, Net::inst->name_of(peer)), Hud::TOAST_WARNING);
}

// Members may swap ids. An id that wasn't renamed is dropped if another member has it now.
static Dictionary renamed(const Dictionary &peers, const Dictionary &new_ids) {
    Dictionary result;
    for (const Variant &peer : peers.keys())
        if (new_ids.has(peer) || !new_ids.values().has(peer)) result[new_ids.get(peer, peer)] = peers[peer];
    return result;
}

void FarmSecurity::_on_rekeyed(const Dictionary &new_ids) { pending = renamed(pending, new_ids); }

// ---- The player who is asked

bool FarmSecurity::barred(int peer) { return !record::flag(answers(), Net::inst->tok_of(peer), true); }

// Identifies the member by token, because the ids may have changed while the question was open.
void FarmSecurity::_decide(const String &token, bool ok) {
    answers()[token] = ok;
    world->save_now();
    if (const int peer = Net::inst->_key_of_tok(token)) Net::inst->answer_follow(peer, ok, "");
}

void FarmSecurity::_on_follow_asked(int peer) {
    const String token = Net::inst->tok_of(peer), name = Net::inst->name_of(peer);
    const bool has_guards = hired > 0 && !world->visiting; // on a visit the guards are the friend's
    if (answers().has(token) || !has_guards) return Net::inst->answer_follow(peer, !barred(peer), "");
    if (const String answer = switch_value("--folanswer="); !answer.is_empty()) {
        UtilityFunctions::print("FOLTEST answered ", answer == "yes");
        return _decide(token, answer == "yes");
    }

    const auto keep_out = [this, token, name] {
        _decide(token, false);
        world->hud->toast(vformat("YOUR GUARD WILL KEEP %s OUT WHILE YOU ARE HOME", name));
    };
    world->hud->_prompt(vformat("fol_%d", peer), vformat("YOUR GUARD: %s WANTS TO FOLLOW YOU", name), "ALLOW", "NO",
                        fn(this, [this, token] { _decide(token, true); }), fn(this, keep_out),
                        {.icon = UI::icon("friends"),
                         .sub = "SAY NO AND THEY CANNOT COME INTO YOUR FARM WHILE YOU ARE IN IT",
                         .answers_itself = false});
}

// ---- The gate: on the shared map a plot is closed to players whom its guards have refused, while its owner is in it

static Vector2 flat(const Vector3 &p) { return Vector2(p.x, p.z); }

static Vector3 gate_of(const Rect2 &plot, const Vector3 &nearest_to) {
    const Rect2 inside = plot.grow(-GUARD_INSIDE_M);
    return on_ground(flat(nearest_to).clamp(inside.position, inside.get_end()));
}

Array FarmSecurity::_closed_plots() const {
    Array closed;
    if (!world->shared_map || !world->shared_map->on) return closed;
    const Dictionary refused = refusals();
    for (const int peer : world->ghosts.keys()) {
        if (!refused.has(Net::inst->tok_of(peer))) continue;
        const Ghost *owner = world->ghost_of(peer);
        const Rect2 plot(SharedMap::PLOT().position + flat(SharedMap::rel(peer)), SharedMap::PLOT().size);
        if (owner && SharedMap::rel(peer) != Vector3() && plot.has_point(flat(owner->get_position())))
            closed.push_back(plot);
    }
    return closed;
}

// `Player` enforces `closed_plots`; this sets them and warns the player.
void FarmSecurity::_gate_tick(float dt) {
    gate_cd -= dt;
    if (is_kept_out(*world) && gate_cd <= 0) { // the owner may have come home during the visit
        gate_cd = WARN_EVERY_S;
        world->hud->toast(vformat(NOT_WHILE_HOME, Net::inst->name_of(World::visit_peer)), Hud::TOAST_WARNING);
        after(this, SENT_HOME_AFTER_S, [this] { world->leave_visit(); });
    }
    Player *player = world->player;
    player->closed_plots = _closed_plots();
    const Vector3 at = player->get_position();
    Vector3 gate = V3_INF; // the nearest gate of a closed plot
    for (const Rect2 plot : player->closed_plots)
        if (const Vector3 his = gate_of(plot, at); ground_distance(his, at) < ground_distance(gate, at)) gate = his;
    if (player->at_home()) gate = V3_INF; // the player's farm may reach into the next plot
    if (ground_distance(gate, at) < AT_THE_GATE_M && player->move_dir != Vector2()) _warn();
    _post_gate_guard(gate, dt);
}

void FarmSecurity::_warn() {
    if (gate_cd > 0) return;
    gate_cd = WARN_EVERY_S;
    world->hud->toast("THE GUARD WON'T LET YOU IN", Hud::TOAST_WARNING);
    Sfx::inst->play_at("lunch_whistle", world->player->get_position());
}

void FarmSecurity::_post_gate_guard(const Vector3 &gate, float dt) {
    const Vector3 at = world->player->get_position();
    if (ground_distance(gate, at) >= GUARD_SEEN_FROM_M) {
        if (gate_guard) gate_guard->queue_free();
        gate_guard = nullptr;
        return;
    }
    if (!gate_guard) {
        gate_guard = memnew(Walker);
        gate_guard->set_position(gate);
        world->add_child(gate_guard);
        gate_guard->build(LOOK());
        gate_guard->speed = GUARD_M_S;
    }
    if (gate_guard->arrived() && ground_distance(gate_guard->get_position(), gate) > GUARD_WALKS_FROM_M)
        gate_guard->walk_to(Array::make(gate));
    gate_guard->step_path(dt);
    if (gate_guard->arrived()) gate_guard->face(at - gate_guard->get_position(), dt);
}
