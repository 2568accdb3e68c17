#include "src/game/market.h"

#include "src/game/boosts.h"
#include "src/game/callable_helpers.h"
#include "src/game/chance.h"
#include "src/game/farm_data.h"
#include "src/game/hud.h"
#include "src/game/item.h"
#include "src/game/lang.h"
#include "src/game/models/kit/parts.h"
#include "src/game/pile.h"
#include "src/game/player.h"
#include "src/game/sfx.h"
#include "src/game/stack_carrier.h"
#include "src/game/supply.h"
#include "src/game/world.h"

#include <godot_cpp/classes/callback_tweener.hpp>
#include <godot_cpp/classes/interval_tweener.hpp>
#include <godot_cpp/classes/property_tweener.hpp>
#include <godot_cpp/classes/tween.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

static constexpr float VAN_WAY_M = 24; // how far the van drives to its stop, and away again
static constexpr float VAN_DRIVES_S = 1.8f, VAN_STANDS_S = 1.6f;
static constexpr float FIRST_GOOD_LANDS_S = 2.2f, NEXT_GOOD_S = 0.03f;
static constexpr float VANISH_S = 0.35f;
// Selling goods to the trader lowers the customers' average mood, as if there had been one customer with a mood of
// SOLD_OFF_MOOD for every GOODS_A_MOOD goods: at least one customer, at most MOST_MOODS.
static constexpr float SOLD_OFF_MOOD = 0.3f;
static constexpr int GOODS_A_MOOD = 10, MOST_MOODS = 3;

static Vector3 by_player(const World *world, const Vector3 &offset) {
    return world->player->get_global_position() + offset;
}

String TraderMarket::_trade(int64_t price, const std::function<void()> &hand_over) {
    if (price > world->money) return "NOT ENOUGH MONEY";
    world->pay(price, by_player(world, Vector3(0, 2, 0)));
    world->buys++;
    Sfx::inst->play("money_out");
    hand_over();
    emit_signal("changed");
    return "";
}

// --- Buying

String TraderMarket::buy(int index) {
    if (index < 0 || index >= offers.size()) return "NOT AVAILABLE";
    Dictionary offer = offers[index];
    const String type = offer.get("type", "goods"), kind = offer["kind"];
    const bool useless = (type == "tool" && tool_maxed(kind)) || (type == "goods" && !is_made(kind)) ||
                         (type == "helper" && world->on_frozen_land(FarmData::node(kind)));
    if (bool(offer["sold"]) || useless) return "NOT AVAILABLE";
    return _trade(offer["price"], [&] {
        offer["sold"] = true;
        _hand_over(offer);
    });
}

void TraderMarket::_hand_over(const Dictionary &offer) {
    const String type = offer.get("type", "goods"), kind = offer["kind"];
    const int qty = offer["qty"];
    if (type == "boost") {
        world->boosts->give(kind, qty);
        world->hud->toast(vformat("%s +%d", Dictionary(Boosts::TYPES()[kind])["name"], qty), Hud::TOAST_SUCCESS);
    } else if (type == "helper") {
        world->hire_helper(kind);
    } else if (type == "tool") {
        _grant_tool(kind);
    } else {
        _send(kind, qty);
    }
}

String TraderMarket::buy_pack(const String &kind) {
    if (!is_made(kind)) return "NOT AVAILABLE";
    return _trade(pack_price(kind), [&] { _send(kind, pack_qty(kind)); });
}

String TraderMarket::buy_extra(const String &type) {
    const Array extra = FarmData::EXTRAS()[type];
    if (extra.is_empty()) return "NOT AVAILABLE";
    if (world->free_slot(extra[EXTRA_AREA]).is_empty()) return world->land_hint(true);
    return _trade(extra_price(type), [&] { world->build_extra(type); });
}

String TraderMarket::hire(const String &id, int price) {
    if (world->on_frozen_land(FarmData::node(id))) return "NOT AVAILABLE";
    return _trade(price, [&] { world->hire_helper(id); });
}

String TraderMarket::buy_tool(const String &kind) {
    if (tool_maxed(kind)) return "NOT AVAILABLE";
    return _trade(tool_price(kind), [&] { _grant_tool(kind); });
}

void TraderMarket::_grant_tool(const String &kind) {
    world->buy_tool(kind);
    world->hud->toast(tool_title(kind) + "!", Hud::TOAST_SUCCESS);
}

// --- Delivering

void TraderMarket::_send(const String &kind, int n) {
    ZoneCore *emptiest = nullptr;
    for (const Variant &entry : _sources(kind)) {
        ZoneCore *zone = Object::cast_to<ZoneCore>(entry);
        if (!emptiest || zone->pile->count() < emptiest->pile->count()) emptiest = zone;
    }
    if (!emptiest) return;
    world->hud->toast(vformat("%d %s ON THE WAY!", n, name_of(kind)));
    _deliver(kind, n, emptiest);
}

static void drive_van(World *world, const Vector3 &stop) {
    Node3D *van = Models::baked("supply_van", Models::builder([] { return Models::truck(Color("43a047")); }));
    const Vector3 way(VAN_WAY_M, 0, 0);
    van->set_position(stop - way);
    van->set_rotation(Vector3(0, -parts::QUARTER, 0));
    van->set_scale(Vector3(.8f, .8f, .8f));
    world->add_child(van);

    const Ref<Tween> trip = van->create_tween()->set_trans(Tween::TRANS_QUAD);
    trip->tween_property(van, "position", stop, VAN_DRIVES_S)->set_ease(Tween::EASE_OUT);
    trip->tween_callback(fn(van, [stop] { Sfx::inst->play_at("toot", stop); }));
    trip->tween_interval(VAN_STANDS_S);
    trip->tween_property(van, "position", stop + way, VAN_DRIVES_S)->set_ease(Tween::EASE_IN);
    trip->tween_callback(fn(van, [van] { van->queue_free(); }));
}

// The van is only for show: the goods count at once, so a save during its trip includes them.
void TraderMarket::_deliver(const String &kind, int n, ZoneCore *zone) {
    const Vector3 stop(zone->pos.x, 0, SupplyVan::ROAD_Z());
    drive_van(world, stop);
    for (int i = 0; i < n; i++) {
        const Vector3 on_the_van(chance::within(.4f), 1.2f, 0);
        zone->pile->add(Item::spawn(kind, stop + on_the_van), FIRST_GOOD_LANDS_S + NEXT_GOOD_S * float(i));
    }
}

// --- Selling

int64_t TraderMarket::sell(const String &kind, int n) {
    const Vector3 away = by_player(world, Vector3(0, 6, 4));
    int sold = 0;
    const auto sell_from = [&](auto *holder) {
        for (; sold < n && holder->count_kind(kind) > 0; sold++) _vanish(holder->take(kind), away);
    };
    sell_from(world->player->stack);
    sell_from(world->trade_pile);
    for (const Variant &zone : _sources(kind)) sell_from(Object::cast_to<ZoneCore>(zone)->pile);
    if (sold == 0) return 0;

    const int64_t total = int64_t(sell_price(kind)) * sold;
    world->gain(total, by_player(world, Vector3(0, 2.5f, 0)));
    Sfx::inst->play("money_in");
    for (int i = CLAMP(sold / GOODS_A_MOOD, 1, MOST_MOODS); i > 0; i--) world->note_mood(SOLD_OFF_MOOD, "market");
    world->hud->toast(vformat("SOLD %d %s +$%s", sold, Lang::noun(sold, name_of(kind)), Hud::fmt(total)),
                      Hud::TOAST_SUCCESS);
    emit_signal("changed");
    return total;
}

void TraderMarket::sell_gold_eggs(int n) {
    n = MIN(n, world->gold_eggs);
    if (n < 1) return;
    world->gain(world->gold_eggs_value(n), by_player(world, Vector3(0, 2.5f, 0)));
    world->add_gold_eggs(-n); // last, because it saves the farm
    Sfx::inst->play("money_in");
    emit_signal("changed");
}

void TraderMarket::_vanish(ItemCore *item, const Vector3 &target) {
    if (!item) return;
    item->fly_to(target, VANISH_S);
    after(item, VANISH_S, [item] { item->queue_free(); });
}
