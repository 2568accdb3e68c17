#include "src/game/events.h"

#include "src/farm_shop.h"
#include "src/game/attended.h"
#include "src/game/callable_helpers.h"
#include "src/game/chance.h"
#include "src/game/hud.h"
#include "src/game/market.h"
#include "src/game/models/kit/parts.h"
#include "src/game/net.h"
#include "src/game/player.h"
#include "src/game/posing.h"
#include "src/game/prizes.h"
#include "src/game/producer.h"
#include "src/game/raids.h"
#include "src/game/sfx.h"
#include "src/game/sky.h"
#include "src/game/truck_depot.h"
#include "src/game/world.h"

#include <godot_cpp/classes/label3d.hpp>

struct Pause {
    float least_s, most_s;

    float draw() const { return chance::between(least_s, most_s); }
};
static constexpr Pause RUSH_PAUSE{100, 160}, GOLD_PAUSE{140, 240}, FOX_PAUSE{110, 190}, VIP_PAUSE{150, 230};
static constexpr float WAITS_FOR_DAY_S = 30, WAITS_FOR_DOCK_S = 10;
static constexpr float RUSH_S = 20, GOLD_LIES_S = 25, VIP_COMES_WITHIN_S = 4;

static constexpr float FOX_M_S[] = {4.2f, 0, 5, 8}; // the fox's speed, by FoxState
static constexpr float EGG_EVERY_S = .8f;
static constexpr int FOX_CARRIES = 8;
static constexpr int FOX_REWARD = 30, REWARD_AN_EGG = 10;
static constexpr float FOX_FROM_Z = -34, FOX_GONE_Z = -34.5f;

FarmEvents::FarmEvents() { CounterCore::rush = false; } // the last farm may have been left during a rush

void FarmEvents::_process(double delta) {
    if (world->visiting) return;
    const float dt = float(delta);
    _rush(dt);
    _golden(dt);
    _fox_tick(dt);
    _vip(dt);
}

static Producer *as_egg_yard(const Variant &entry) {
    Producer *yard = vcast<Producer>(entry);
    return yard && yard->kind == "egg" ? yard : nullptr;
}

static std::vector<Producer *> egg_yards(const World *world) {
    std::vector<Producer *> yards;
    for (const Variant &entry : world->producers)
        if (Producer *yard = as_egg_yard(entry)) yards.push_back(yard);
    return yards;
}

static bool has_egg_yard(const World *world) {
    for (const Variant &entry : world->producers)
        if (as_egg_yard(entry)) return true;
    return false;
}

static void cheer() {
    Sfx::inst->play("jingle_small");
    Sfx::inst->buzz(80);
}

// ---- Rush hour

void FarmEvents::_rush(float dt) {
    if (world->counters.size() < 2) return;
    const bool night = world->sky->is_night();
    if (rush_left > 0) {
        rush_left = night ? 0 : rush_left - dt;
        CounterCore::rush = rush_left > 0;
        return;
    }
    if ((rush_in -= dt) > 0) return;
    rush_in = night ? WAITS_FOR_DAY_S : RUSH_PAUSE.draw();
    if (night) return;
    rush_left = RUSH_S;
    CounterCore::rush = true;
    world->hud->toast("RUSH HOUR!", Hud::TOAST_WARNING);
    Sfx::inst->play("rush_start");
}

// ---- The golden egg

void FarmEvents::_golden(float dt) {
    if (!gold) {
        if (has_egg_yard(world) && (gold_in -= dt) <= 0) _lay_gold();
        return;
    }
    gold_life -= dt;
    prizes::dance(gold, 2.5f * dt, .15f, gold_life);
    if (prizes::reached(gold, world->player))
        grab_gold("");
    else if (gold_life <= 0)
        _remove_gold();
}

void FarmEvents::_lay_gold() {
    gold_in = GOLD_PAUSE.draw() / (world->pet_out("pig") ? 2 : 1);
    const std::vector<Producer *> yards = egg_yards(world);
    const Vector3 at = yards[size_t(chance::index(std::ssize(yards)))]->get_position() +
                       Vector3(chance::within(1.8f), 0, chance::between(.6f, 1.4f));
    gold = prizes::lay(world, at, Models::golden_egg(), "$", 1.3f);
    gold_life = GOLD_LIES_S;
    Sfx::inst->play_at("golden_egg_spawn", at);
}

void FarmEvents::_remove_gold() {
    gold->queue_free();
    gold = nullptr;
}

Vector3 FarmEvents::gold_pos() const { return gold ? gold->get_global_position() : V3_INF; }

void FarmEvents::grab_gold(const String &by) {
    if (!gold) return;
    _remove_gold();
    world->add_gold_eggs(1);
    if (by == "pig")
        world->hud->notify("pig", "YOUR PIG FOUND A GOLDEN EGG!", "+1 GOLDEN EGG");
    else
        world->hud->toast("+1 GOLDEN EGG!", Hud::TOAST_SUCCESS);
    world->mission_event("gold", "", 1);
    Net::inst->activity("FOUND A GOLDEN EGG");
    cheer();
}

// ---- The fox

void FarmEvents::_fox_tick(float dt) {
    if (!fox) {
        if (world->level_of("coop_b") < 1 || !raids::comes(fox_in, dt)) return;
        fox_in = FOX_PAUSE.draw();
        return _spawn_fox();
    }
    if (_fox_threatens() && !(raided && raids::may_rob(raided))) fox_state = GOT_AWAY;
    if (fox_state == STEALING) _fox_steals(dt);
    if (raids::caught(fox, world->player)) chase_fox("");
    _fox_runs(dt);
    raids::hover(fox_marker, fox, 1.6f, _fox_threatens());
    if (_fox_threatens() || fox->get_position().z > FOX_GONE_Z) return;
    fox_marker->queue_free();
    fox->queue_free();
    fox = nullptr;
}

void FarmEvents::_spawn_fox() {
    const std::vector<Producer *> yards = egg_yards(world);
    if (fox || yards.empty()) return;
    raided = *std::ranges::max_element(yards, {}, [](const Producer *yard) { return yard->tray->count(); });
    if (!raids::may_rob(raided)) return;
    fox = parts::frame(world, Vector3(raided->get_position().x + 3.4f, 0, FOX_FROM_Z), Vector3(0, parts::PI, 0));
    fox->add_child(Models::baked("fox", Models::fn_node(Models::fox)));
    fox_marker = raids::make_warning(world);
    fox_state = COMING;
    stolen = 0;
    steal_t = 0;
    world->hud->toast("A FOX! CHASE IT!", Hud::TOAST_WARNING);
    Sfx::inst->play("fox");
}

// At an empty tray, the fox waits until it has stolen its first egg. Once it has one, it leaves as soon as the tray is
// empty.
void FarmEvents::_fox_steals(float dt) {
    if ((steal_t += dt) < EGG_EVERY_S) return;
    steal_t = 0;
    const bool got_one = raids::snatch(raided, fox->get_position() + Vector3(0, .5f, 0));
    if (got_one) {
        stolen++;
        Sfx::inst->play("fox_steal");
    }
    if (got_one ? stolen < FOX_CARRIES : stolen == 0) return;
    fox_state = GOT_AWAY;
    world->hud->toast("THE FOX GOT AWAY!", Hud::TOAST_REFUSAL);
}

void FarmEvents::_fox_runs(float dt) {
    const Vector3 at = fox->get_position();
    Vector3 way;
    if (fox_state == COMING)
        way = raided->take_zone->pos + Vector3(.9f, 0, .6f) - at;
    else if (fox_state != STEALING)
        way = Vector3(fox_state == CHASED ? 2 : 0, 0, FOX_GONE_Z - .5f - at.z);
    way.y = 0;
    raids::run(fox, way, FOX_M_S[fox_state], dt, .12f * float(std::abs(std::sin(14 * posing::clock_s()))));
    if (fox_state == COMING && way.length() < .3f) fox_state = STEALING;
}

std::vector<UnderWay> FarmEvents::under_way() const {
    if (!_fox_threatens() || !raided) return {};
    return {{raided->tray, raided->kind, stolen}};
}

Vector3 FarmEvents::fox_target() const { return _fox_threatens() ? fox->get_global_position() : V3_INF; }

void FarmEvents::chase_fox(const String &by) {
    if (!_fox_threatens()) return;
    fox_state = CHASED;
    const Vector3 at = fox->get_position();
    const int reward = FOX_REWARD + REWARD_AN_EGG * stolen;
    if (raided) raids::give_back(raided, stolen, at + Vector3(0, .6f, 0));
    world->gain(reward, at + Vector3(0, .8f, 0));
    world->mission_event("fox", "", 1); // may save the farm, so the eggs are given back first
    if (by == "dog") {
        Sfx::inst->play_at("dog_bark", at);
        world->hud->notify("dog", "YOUR DOG CHASED THE FOX AWAY!",
                           vformat(stolen ? "+$%s  EGGS SAVED" : "+$%s", Hud::fmt(reward)));
    } else {
        world->hud->toast("FOX CHASED! +$" + Hud::fmt(reward), Hud::TOAST_SUCCESS);
    }
    cheer();
}

// ---- The VIP truck

static std::vector<TruckDepot *> free_docks(const World *world) {
    std::vector<TruckDepot *> docks;
    for (const Variant &entry : world->docks) {
        TruckDepot *dock = vcast<TruckDepot>(entry);
        if (dock && dock->state == TruckCore::AWAY && !dock->vip_next && dock->can_process()) docks.push_back(dock);
    }
    return docks;
}

void FarmEvents::_vip(float dt) {
    if (world->docks.size() < 2 || (vip_in -= dt) > 0) return;
    if (world->sky->is_night() || !is_attended()) { // only the player can load everything that the truck wants
        vip_in = WAITS_FOR_DAY_S;
        return;
    }
    const std::vector<TruckDepot *> docks = free_docks(world);
    vip_in = docks.empty() ? WAITS_FOR_DOCK_S : VIP_PAUSE.draw();
    if (docks.empty()) return;
    TruckDepot *dock = docks[size_t(chance::index(std::ssize(docks)))];
    dock->vip_next = true;
    dock->t = std::min(dock->t, VIP_COMES_WITHIN_S);
    world->hud->toast(vformat("VIP TRUCK COMING TO %s!", TraderMarket::name_of(dock->kinds[0])));
    Sfx::inst->play("vip_announce");
}
