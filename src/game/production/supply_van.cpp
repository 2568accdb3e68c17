#include "src/game/supply.h"

#include "src/game/callable_helpers.h"
#include "src/game/chance.h"
#include "src/game/item.h"
#include "src/game/models.h"
#include "src/game/pile.h"
#include "src/game/sfx.h"
#include "src/game/truck_depot.h"
#include "src/game/world.h"
#include "src/mowstead.h"

#include <godot_cpp/classes/callback_tweener.hpp>
#include <godot_cpp/classes/interval_tweener.hpp>
#include <godot_cpp/classes/property_tweener.hpp>

static constexpr float FIRST_INTERVAL_S = 22, SHORTEST_INTERVAL_S = 6, INTERVAL_A_LEVEL = 0.85f;
static constexpr float NIGHT_SLOWDOWN = 2;
static constexpr int LOAD = 6, LOAD_A_LEVEL = 2, ROOM = 16, ROOM_A_LEVEL = 8; // goods
static constexpr float DRIVE_S = 1.6f, STOP_S = 1.4f, TRIP_S = 2 * DRIVE_S + STOP_S;
static constexpr float APPROACH = 22; // metres of road before and after the stop

float SupplyVan::interval() const {
    return std::max(SHORTEST_INTERVAL_S, FIRST_INTERVAL_S * std::pow(INTERVAL_A_LEVEL, float(level - 1)));
}

int SupplyVan::amount() const { return LOAD + LOAD_A_LEVEL * level; }

void SupplyVan::grow() {
    const int room = ROOM + ROOM_A_LEVEL * level;
    for (const Variant &kind : kinds) zone->accepts[kind] = std::max(room, int(zone->accepts.get(kind, 0)));
    pile->max_items = std::max(pile->max_items, room * int(kinds.size()));
}

void SupplyVan::_ready() {
    body = Models::baked("supply_van", Models::fn_node([] { return Models::truck(Color("43a047")); }));
    mdl::rdy(body, -90);
    body->set_scale({.8f, .8f, .8f});
    body->hide();
    add_child(body);
}

void SupplyVan::_process(double delta) {
    const float dt = World::lod_dt(this, float(delta), NEAR_VIEW_M, AWAY_TURN_S);
    if (dt <= 0 || busy || (t -= dt) > 0) return;
    if (zone->has_room_for_any(kinds))
        _start_trip();
    else
        t = 1;
}

void SupplyVan::_start_trip() {
    t = std::max(0.0f, interval() * (TruckDepot::night ? NIGHT_SLOWDOWN : 1) - TRIP_S);
    busy = true;
    const Vector3 stop(zone->pos.x, 0, ROAD_Z()), road(APPROACH, 0, 0);
    body->set_global_position(stop - road);
    body->show();

    const Ref<Tween> trip = create_tween()->set_trans(Tween::TRANS_QUAD);
    trip->tween_property(body, "global_position", stop, DRIVE_S)->set_ease(Tween::EASE_OUT);
    trip->tween_callback(fn(this, [this] { _unload(); }));
    trip->tween_interval(STOP_S);
    trip->tween_property(body, "global_position", stop + road, DRIVE_S)->set_ease(Tween::EASE_IN);
    trip->tween_callback(fn(this, [this] {
        body->hide();
        busy = false;
    }));
}

// Unloads one of each kind in turn, so that all get a share of a pile that is nearly full.
void SupplyVan::_unload() {
    const Vector3 at = body->get_global_position();
    Sfx::inst->play_at("toot", at);
    Sfx::inst->play_at("crate_thud", at, int64_t(get_instance_id()));
    int thrown = 0;
    for (int pass = 0; pass < amount(); pass++) {
        for (const String kind : kinds) {
            if (zone->room(kind) <= 0 || pile->is_full()) continue;
            const Vector3 from = at + Vector3(chance::within(.4f), 1.2f, chance::within(.3f));
            pile->add(Item::spawn(kind, from), 0.45f + 0.015f * float(thrown++));
        }
    }
}
