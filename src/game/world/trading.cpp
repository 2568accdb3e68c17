#include "src/game/world.h"

#include "src/game/callable_helpers.h"
#include "src/game/farm_data.h"
#include "src/game/models/kit/parts.h"
#include "src/game/net.h"
#include "src/game/pile.h"
#include "src/game/zone.h"

#include <godot_cpp/classes/label3d.hpp>

using namespace parts;

static const Vector3 BOX_AT(2.4f, 0, 4.3f); // in the gap between the egg stalls, clear of every zone and pad
static constexpr float LOOK_EVERY_S = .5f;
static constexpr int GOODS_SHOWN = 27; // three layers; a sign counts what is more
static const char *const ANIMAL_PREFIX = "a:";

bool World::tradeable(const String &kind) {
    if (kind.begins_with(ANIMAL_PREFIX)) return ANIMAL_NAMES().has(kind.trim_prefix(ANIMAL_PREFIX));
    return FarmData::PRICE().has(kind);
}

String World::trade_name(const String &kind) {
    if (kind.begins_with(ANIMAL_PREFIX)) return ANIMAL_NAMES().get(kind.trim_prefix(ANIMAL_PREFIX), "ANIMALS");
    return kind.to_upper();
}

// ---- The trade box

static Node3D *trade_box_model() {
    Node3D *box = model({
        {BOX, {.1, 1.5, .1}, "6d4c41", {-.79, .75, -.78}},   // post
        {BOX, {1.3, .5, .08}, "8d6e63", {-.45, 1.45, -.71}}, // board
        {BOX, {1.2, .4, .09}, "ffe082", {-.45, 1.45, -.7}},  // its face
    });
    Node3D *pallet = Models::pallet();
    pallet->set_scale(Vector3(.75f, 1, .75f));
    box->add_child(pallet);
    return box;
}

void World::_build_trade_box() {
    Node3D *box = Models::baked("trade_box", Models::fn_node(trade_box_model), true, false);
    box->set_position(BOX_AT);
    add_child(box);
    Label3D *sign =
        Models::label("TRADE BOX", 21, Color("5d4037"), BOX_AT + Vector3(-.45f, 1.45f, -.62f), this, false, 0);
    sign->set_rotation(Vector3());
    trade_box_nodes = Array::make(box, sign);

    trade_pile = memnew(Pile);
    trade_pile->spacing = Vector2(.6f, .55f);
    trade_pile->show_max = GOODS_SHOWN;
    trade_pile->set_position(BOX_AT + Vector3(0, .14f, 0));
    add_child(trade_pile);

    Ref<Zone> zone;
    zone.instantiate();
    zone->group = "trade_box";
    zone->pos = BOX_AT;
    zone->size = Vector2(2.4f, 2.1f);
    zone->pile = trade_pile;
    zones.push_back(zone);
}

void World::_trade_box_tick(float dt) {
    trade_box_in -= dt;
    if (trade_box_in > 0) return;
    trade_box_in = LOOK_EVERY_S;
    const bool is_needed = Net::inst->online() || trade_pile->count() > 0;
    for (const Variant &node : trade_box_nodes) vcast<Node3D>(node)->set_visible(is_needed);
}
