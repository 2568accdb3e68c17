#include "src/game/world.h"

#include "src/game/callable_helpers.h"
#include "src/game/economy/herds.h"
#include "src/game/economy/waiting.h"
#include "src/game/farm_data.h"
#include "src/game/hud.h"
#include "src/game/item.h"
#include "src/game/market.h"
#include "src/game/models/kit/parts.h"
#include "src/game/money.h"
#include "src/game/net.h"
#include "src/game/pile.h"
#include "src/game/player.h"
#include "src/game/producer.h"
#include "src/game/trade_home.h"
#include "src/game/zone.h"

#include <godot_cpp/classes/label3d.hpp>

using namespace parts;

static const Vector3 BOX_AT(2.4f, 0, 4.3f); // in the gap between the egg stalls, clear of every zone and pad
static constexpr float LOOK_EVERY_S = .5f;
static constexpr int GOODS_SHOWN = 27;      // three layers; if there are more, a sign shows the total
static constexpr int MOST_IN_THE_BOX = 999; // any more wait unseen in `trade_in`
static constexpr float FALLS_FROM_M = 2, EACH_HIGHER_M = .05f, REFUND_NEWS_AFTER_S = 1;
static const char *const ANIMAL_PREFIX = "a:";

bool World::tradeable(const String &kind) {
    if (kind.begins_with(ANIMAL_PREFIX)) return ANIMAL_NAMES().has(kind.trim_prefix(ANIMAL_PREFIX));
    return FarmData::PRICE().has(kind);
}

String World::trade_name(const String &kind) {
    if (kind.begins_with(ANIMAL_PREFIX)) return ANIMAL_NAMES().get(kind.trim_prefix(ANIMAL_PREFIX), "ANIMALS");
    return TraderMarket::name_of(kind);
}

// ---- What the farm has and can take

// Where to take goods of this kind from: the trade box comes first.
static std::vector<PileCore *> piles_with(const World &world, const String &kind) {
    std::vector<PileCore *> piles = {world.trade_pile};
    for (const Ref<Zone> zone : world.zones) {
        if (!zone->pile || zone->pile->count_kind(kind) == 0) continue;
        if (zone->holder != Zone::TRUCK && std::ranges::find(piles, zone->pile) == piles.end())
            piles.push_back(zone->pile);
    }
    return piles;
}

static Array accepted_goods(const Array &zones) {
    Dictionary kinds;
    for (const Ref<Zone> zone : zones)
        if (zone->mode == "give") kinds.merge(zone->accepts);
    return kinds.keys();
}

Array World::_houses() const {
    Array houses;
    for (const Variant &entry : producers) {
        const Producer *yard = vcast<Producer>(entry);
        if (!yard) continue;
        const Dictionary node = record::dictionary(node_by_id, yard->node_id);
        if (on_frozen_land(node)) continue;
        houses.push_back(Array::make(yard->node_id, yard->kind, record::array(node, "costs")));
    }
    return houses;
}

Dictionary World::trade_caps() const { return D({{"accepts", accepted_goods(zones)}, {"houses", _houses()}}); }

int World::have(const String &kind) const {
    int count = record::count(trade_in, kind);
    if (Net::is_animal(kind)) return count + Herds(_houses(), levels, kind).animals();
    for (const PileCore *pile : piles_with(*this, kind)) count += pile->count_kind(kind);
    return count + player->stack->count_kind(kind);
}

int World::room_for(const String &kind) const {
    if (Net::is_animal(kind)) return MAX(0, Herds(_houses(), levels, kind).room() - record::count(trade_in, kind));
    return accepted_goods(zones).has(kind) ? waiting::ROOM_FOR_GOODS : 0;
}

// ---- Leaving and arriving

void World::_store(const Herds &herds) {
    bool any = false;
    for (const Herds::Yard &yard : herds.yards) {
        if (yard.level == yard.level_before) continue;
        levels[yard.id] = yard.level;
        station<Producer>(yard.id)->set_level(yard.level);
        any = true;
    }
    if (!any) return;
    buys++;
    _refresh_tiles();
    _update_progress();
}

void World::give_away(const String &kind, int n) {
    n = waiting::take(trade_in, kind, n);
    if (Net::is_animal(kind)) {
        Herds herds(_houses(), levels, kind);
        herds.take(n);
        return _store(herds);
    }
    for (PileCore *pile : piles_with(*this, kind)) {
        const int taken = MIN(n, pile->count_kind(kind));
        if (taken > 0) pile->drop(kind, taken);
        n -= taken;
    }
    for (; n > 0 && player->stack->has_kind(kind); n--) player->stack->take(kind)->queue_free();
}

void World::receive(const String &kind, int n, const Dictionary &back) {
    Herds herds(_houses(), levels, kind); // has no yards unless `kind` is an animal
    waiting::add(trade_in, kind, herds.put(n, back));
    _store(herds);
    _take_in();
}

// Returns how many didn't fit into the box.
static int drop_into(Pile *box, const String &kind, int n) {
    const int fitting = CLAMP(MOST_IN_THE_BOX - box->count(), 0, n);
    for (int i = 0; i < fitting; i++)
        box->add(
            Item::spawn(kind, box->get_global_position() + Vector3(0, FALLS_FROM_M + EACH_HIGHER_M * float(i), 0)));
    return n - fitting;
}

// Moves what has arrived into the yards and the trade box. If the yards have filled up while animals were on their way,
// these move in when there is room again.
void World::_take_in() {
    const int in_the_box = trade_pile->count();
    for (const String kind : trade_in.keys()) {
        const int arrived = record::count(trade_in, kind);
        trade_in.erase(kind);
        if (!tradeable(kind)) continue;
        Herds herds(_houses(), levels, kind);
        waiting::add(trade_in, kind, Net::is_animal(kind) ? herds.put(arrived) : drop_into(trade_pile, kind, arrived));
        _store(herds);
    }
    if (trade_pile->count() > in_the_box) _burst(trade_pile->get_position() + Vector3(0, 1, 0), Color("ffd54f"));
}

void World::trade_money(int64_t amount) {
    money = CLAMP(money + amount, int64_t(0), record::MOST);
    player->money_stack->sync(money);
}

// Called when the player's own farm has just been built. Takes in the goods and animals that have arrived, and returns
// the stakes of offers that are no longer open.
void World::_settle_trades() {
    TradeHome::catch_up(this);
    const Array stakes = std::exchange(escrow, Array());
    for (const Dictionary stake : stakes) {
        if (Net::inst->has_pending(record::text(stake, "id")))
            escrow.push_back(stake);
        else if (record::text(stake, "side") == "buy")
            trade_money(record::whole(stake, "price"));
        else
            receive(record::text(stake, "kind"), record::count(stake, "n"), record::dictionary(stake, "yards"));
    }
    _take_in();
    if (escrow.size() == stakes.size()) return;
    after(this, REFUND_NEWS_AFTER_S, [this] {
        hud->toast("OPEN TRADES CANCELLED, ITEMS RETURNED", Hud::TOAST_WARNING);
        _save();
    });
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
        Models::label("TRADE BOX", 18, Color("5d4037"), BOX_AT + Vector3(-.45f, 1.45f, -.62f), this, false, 0);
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
    if (!trade_in.is_empty() && TradeHome::live() == this) _take_in();
    const bool is_needed = Net::inst->online() || trade_pile->count() > 0;
    for (const Variant &node : trade_box_nodes) vcast<Node3D>(node)->set_visible(is_needed);
}
