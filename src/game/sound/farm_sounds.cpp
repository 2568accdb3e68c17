#include "src/game/farm_sounds.h"

#include "src/game/callable_helpers.h"
#include "src/game/chance.h"
#include "src/game/cinematic.h"
#include "src/game/farm_hand.h"
#include "src/game/grill_cook.h"
#include "src/game/machine.h"
#include "src/game/pet.h"
#include "src/game/producer.h"
#include "src/game/save.h"
#include "src/game/sfx.h"
#include "src/game/sky.h"
#include "src/game/truck_depot.h"
#include "src/game/world.h"

#include <godot_cpp/classes/engine.hpp>

#include <span>

static constexpr float SCAN_EVERY_S = .5f, LIST_MACHINES_EVERY_S = 5;
static constexpr chance::Range CREAK_EVERY_S{7, 14}, SNIP_EVERY_S{1.2f, 2.4f}, CALL_EVERY_S{6, 12};
// How far away each sound can be heard.
static constexpr float TRUCK_M = 25, TRUCK_IDLE_M = 16, HORSE_M = 14, MACHINE_M = 12, SHEARS_M = 9, NATURE_M = 10,
                       CALL_M = 16;
static constexpr float FAST_GAME = 1.5f, FASTEST_GAME = 4; // game speeds; 1 is real time
static constexpr float BAD_WEATHER = .6f;                  // the weather counts as bad above this intensity
static constexpr float TROTS_M_S = .6f;
static constexpr const char *MACHINE_SLOTS[] = {"mach0", "mach1"};

struct Named {
    const char *name, *sound;
};
static constexpr Named CALLS[] = {
    {"egg", "chicken_cluck"}, {"hen", "hen_brood"}, {"milk", "cow_moo"}, {"calf", "calf_moo"}, {"wool", "sheep_baa"},
};
static constexpr Named MACHINE_LOOPS[] = {
    {"FLOUR MILL", "mill_loop"},
    {"OIL PRESS", "press_loop"},
    {"JUICE PRESS", "press_loop"},
    {"WEAVER", "loom_loop"},
};
static constexpr Named CREAKS[] = {{"mill_loop", "wood_creak"}, {"press_loop", "press_squeak"}};

struct PetVoice {
    const char *kind;
    float least_s, most_s, heard_m;
    const char *often, *seldom;
};
static constexpr PetVoice PETS[] = {
    {"dog", 40, 90, 14, "dog_woof_soft", "dog_pant"},
    {"cat", 45, 90, 12, "cat_meow", "cat_meow"},
    {"pig", 30, 60, 14, "pig_snort", "pig_oink"},
    {"horse", 70, 140, 18, "horse_neigh_far", "horse_neigh"},
};
static constexpr float OFTEN = .6f;

static const char *sound_of(std::span<const Named> table, const String &name, const char *usual = nullptr) {
    for (const Named &row : table)
        if (name == row.name) return row.sound;
    return usual;
}

static Pet *pet_of(const World *world, const char *kind) { return vcast<Pet>(world->pet_nodes.get(kind, Variant())); }
static int64_t source(const Object *sounding) { return int64_t(sounding->get_instance_id()); }

float FarmSounds::_away(const Vector3 &place) const { return ground_distance(place, ear); }

void FarmSounds::_ready() { Mowstead::slow_add(this); }

void FarmSounds::_process(double delta) {
    const World *world = Object::cast_to<World>(Sfx::inst->live_world());
    ear = Sfx::inst->ear_pos;
    if (!world || !world->is_inside_tree() || !Save::inst->sound_on || !is_set(ear)) return;
    if (last_world != world->get_instance_id()) _forget_farm();
    last_world = world->get_instance_id();

    const float game_speed = std::max(float(Engine::get_singleton()->get_time_scale()), .001f);
    const float dt = float(delta) / game_speed;
    _trucks_tick(world);
    _cart_tick(world);
    if ((scan_timer -= dt) <= 0) {
        scan_timer = SCAN_EVERY_S;
        _machines_scan(world);
        _snip(world);
        _nature_scan(world);
    }
    _loops_keep();
    if (!world->cinematic->active) _voices_tick(world, dt, game_speed);
}

void FarmSounds::_forget_farm() {
    machines.clear();
    trucks_seen.clear();
    slots = {};
    nature = {};
    refresh_timer = 0;
}

// Requests the loops again, every frame. A loop that is no longer requested fades out by itself.
void FarmSounds::_loops_keep() {
    for (size_t i = 0; i < slots.size(); i++)
        if (!slots[i].id.is_empty()) Sfx::inst->loop_at(MACHINE_SLOTS[i], slots[i].id, slots[i].at);
    if (!nature.id.is_empty()) Sfx::inst->loop_at("nature", nature.id, nature.at);
    if (idle_spot) Sfx::inst->loop_at("truck", "truck_idle", *idle_spot);
}

// ---- On wheels

void FarmSounds::_trucks_tick(const World *world) {
    idle_spot.reset();
    for (const Array *list : {&world->depots, &world->docks})
        for (const Variant &entry : *list)
            if (const TruckDepot *depot = vcast<TruckDepot>(entry)) _truck_tick(depot);
}

// Compares the truck with how it was at the last call, since only changes make sounds. A depot that is seen for the
// first time makes none.
void FarmSounds::_truck_tick(const TruckDepot *depot) {
    const TruckSeen now{depot->state, depot->bed ? depot->bed->count() : 0};
    const TruckSeen before = std::exchange(trucks_seen.try_emplace(depot->get_instance_id(), now).first->second, now);
    const Vector3 spot = depot->to_global(Vector3(0, .8f, 1.9f));
    if (_away(spot) > TRUCK_M) return;

    const bool changed = now.state != before.state;
    if (changed && now.state == TruckCore::ARRIVE)
        Sfx::inst->play_at("truck_arrive", depot->to_global(Vector3(0, .8f, 10)), source(depot));
    if (changed && now.state == TruckCore::LEAVE) Sfx::inst->play_at("truck_leave", spot, source(depot));
    if (now.state != TruckCore::WAIT) return;
    if (changed || now.load > before.load)
        Sfx::inst->play_at(changed ? "truck_air_brake" : "crate_thud", spot, source(depot));
    if (_away(spot) < (idle_spot ? _away(*idle_spot) : TRUCK_IDLE_M)) idle_spot = spot;
}

void FarmSounds::_cart_tick(const World *world) {
    const Pet *horse = pet_of(world, "horse");
    if (!horse || horse->speed < TROTS_M_S || _away(horse->get_global_position()) > HORSE_M) return;
    const Node3D *sounding = horse->cart ? horse->cart : horse;
    Sfx::inst->loop_at("cart", horse->cart ? "cart_roll" : "horse_steps", sounding->get_global_position(), true,
                       std::clamp(.8 + .06 * horse->speed, .85, 1.2), .3);
}

// ---- At work

// The loop that a machine at work plays. Null for butchers, who make their own noise.
static const char *loop_of(const Machine *machine) {
    if (machine->worker) return Object::cast_to<GrillCook>(machine->worker) ? "grill_sizzle_loop" : nullptr;
    return sound_of(MACHINE_LOOPS, machine->title, "oven_hum_loop");
}

// The loops of the nearest machines at work: nearest first, each loop once, at most one per slot.
std::vector<FarmSounds::Loop> FarmSounds::_nearest_machines() const {
    std::vector<Loop> working, heard;
    for (const Machine *machine : machines) {
        if (!machine || !machine->smoke || !machine->smoke->is_emitting() || !machine->can_process()) continue;
        const Vector3 at = machine->get_global_position() + Vector3(0, 1, 0);
        if (_away(at) > MACHINE_M) continue;
        if (const char *id = loop_of(machine)) working.push_back({id, at});
    }
    std::ranges::stable_sort(working, {}, [this](const Loop &loop) { return _away(loop.at); });
    for (const Loop &loop : working)
        if (heard.size() < slots.size() && std::ranges::find(heard, loop.id, &Loop::id) == heard.end())
            heard.push_back(loop);
    return heard;
}

void FarmSounds::_machines_scan(const World *world) {
    if ((refresh_timer -= SCAN_EVERY_S) <= 0) {
        refresh_timer = LIST_MACHINES_EVERY_S;
        machines.clear();
        for (const Variant &station : world->stations.values())
            if (Machine *machine = vcast<Machine>(station)) machines.emplace_back(machine);
    }
    const std::vector<Loop> heard = _nearest_machines();
    for (Loop &slot : slots)
        if (std::ranges::find(heard, slot.id, &Loop::id) == heard.end()) slot = {};
    for (const Loop &loop : heard) {
        const auto own = std::ranges::find(slots, loop.id, &Loop::id);
        *(own != slots.end() ? own : std::ranges::find(slots, String(), &Loop::id)) = loop;
    }
    _creak(heard);
}

void FarmSounds::_creak(const std::vector<Loop> &heard) {
    if (creak_timer > 0) return;
    creak_timer = CREAK_EVERY_S.draw();
    for (const Loop &loop : heard)
        if (const char *creak = sound_of(CREAKS, loop.id)) return Sfx::inst->play_at(creak, loop.at);
}

void FarmSounds::_snip(const World *world) {
    if (snip_timer > 0) return;
    for (const Variant &entry : world->producers) {
        const Producer *yard = vcast<Producer>(entry);
        if (!yard || yard->kind != "wool" || !yard->hand || yard->hand->state != FarmHand::WORKING) continue;
        const Vector3 at = yard->hand->get_global_position();
        if (_away(at) > SHEARS_M || !yard->can_process()) continue;
        snip_timer = SNIP_EVERY_S.draw();
        return Sfx::inst->play_at("scissors_snip", at, source(yard));
    }
}

// ---- Nature and animals

void FarmSounds::_nature_scan(const World *world) {
    const FarmSky *sky = world->sky;
    const bool bees_fly = !sky->winter() && !sky->raining() && sky->intensity < BAD_WEATHER;
    nature = {};
    float best = NATURE_M;
    for (const Variant &entry : world->producers) {
        const Producer *yard = vcast<Producer>(entry);
        if (!yard || !(yard->kind == "fish" || (bees_fly && yard->kind == "honey"))) continue;
        const Vector3 at = yard->get_global_position() + Vector3(0, .5f, 0);
        if (_away(at) >= best) continue;
        best = _away(at);
        nature = {yard->kind == "fish" ? "amb_pond" : "amb_bees", at};
    }
}

// In bad weather the time between two animal calls is this many times longer.
static float rarity(const FarmSky *sky) {
    return float(1 + (sky->intensity > BAD_WEATHER ? 1 : 0) + (sky->weather == "storm" ? 1 : 0));
}

// Calls get rarer in a fast game, which is noisy enough.
void FarmSounds::_voices_tick(const World *world, float dt, float game_speed) {
    const bool fast = game_speed > FAST_GAME;
    if ((call_timer -= dt) <= 0) {
        call_timer = CALL_EVERY_S.draw() * rarity(world->sky) * (fast ? std::min(game_speed, FASTEST_GAME) : 1);
        _animal_call(world);
    }
    _pets_tick(world, fast ? dt / FASTEST_GAME : dt);
    creak_timer -= dt;
    snip_timer -= dt;
}

// Every animal in view and in earshot has the same chance of being the one that calls.
void FarmSounds::_animal_call(const World *world) {
    const Producer *chosen = nullptr;
    int animals = 0;
    for (const Variant &entry : world->producers) {
        const Producer *yard = vcast<Producer>(entry);
        if (!yard || !sound_of(CALLS, yard->kind) || yard->animals.is_empty() || yard->visible_animals() < 1) continue;
        const Vector3 at = yard->get_global_position();
        if (_away(at) > CALL_M || !World::in_view(at, 0)) continue;
        animals += yard->visible_animals();
        if (chance::index(animals) < yard->visible_animals()) chosen = yard;
    }
    if (!chosen) return;
    if (const Node3D *animal = vcast<Node3D>(chosen->animals[chance::index(chosen->animals.size())]))
        Sfx::inst->play_at(sound_of(CALLS, chosen->kind), animal->get_global_position(), source(chosen));
}

void FarmSounds::_pets_tick(const World *world, float dt) {
    for (size_t i = 0; i < pet_cd.size(); i++) {
        const PetVoice &voice = PETS[i];
        const Pet *pet = pet_of(world, voice.kind);
        if (!pet || (pet_cd[i] -= dt) > 0) continue;
        pet_cd[i] = chance::between(voice.least_s, voice.most_s);
        const Vector3 at = pet->get_global_position() + Vector3(0, .5f, 0);
        if (_away(at) <= voice.heard_m) Sfx::inst->play_at(chance::happens(OFTEN) ? voice.often : voice.seldom, at);
    }
}
