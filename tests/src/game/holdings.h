#pragma once

#include "src/game/conveyor.h"
#include "src/game/customer.h"
#include "src/game/dev/tally.h"
#include "src/game/diner.h"
#include "src/game/events.h"
#include "src/game/farm_data.h"
#include "src/game/ghost.h"
#include "src/game/harvester.h"
#include "src/game/machine.h"
#include "src/game/money.h"
#include "src/game/producer.h"
#include "src/game/record.h"
#include "src/game/security.h"
#include "src/game/unlock_tile.h"
#include "src/game/world.h"
#include "src/game/zone.h"
#include "src/texts.h"

#include <map>

// All that a farm owns, and who holds it: money, goods and levels. What stands and lies there is counted, not what the
// record says. The levels of the yards of one product count together, as "a:" and the product: trades don't choose.
class Holdings {
public:
    std::map<std::string, std::map<std::string, int64_t>> things; // "egg" -> "Hauler" -> 3

    explicit Holdings(World &farm) {
        add("money", "purse", farm.money);
        add("money", "flight", farm.cash_in_flight());
        add_pads(farm);
        add_levels(farm);
        for (const Dictionary stake : farm.escrow) add_stake(stake, record::text(stake, "side") == "buy");
        for (const String kind : farm.trade_in.keys()) add(kind, "on its way in", record::count(farm.trade_in, kind));
        for (const Ref<Zone> zone : farm.zones) names[zone->pile] = zone->group;
        for (Node *node : all_below(&farm)) add_load_of(node);
        for (const UnderWay &load : farm.security->under_way()) add(load.kind, "thief's sack", load.n);
        for (const UnderWay &load : farm.events->under_way()) add(load.kind, "fox", load.n);
    }
    void add(const String &thing, const String &holder, int64_t n) {
        if (n != 0) things[text(thing)][text(holder)] += n;
    }
    void add_stake(const Dictionary &stake, bool is_money) {
        if (is_money)
            add("money", "stake", record::whole(stake, "price"));
        else
            add(record::text(stake, "kind"), "stake", record::count(stake, "n"));
    }
    static String thing_of(const Dictionary &node) {
        return node["kind"] == "producer" ? "a:" + String(node["product"]) : String(node["id"]);
    }

private:
    std::map<const PileCore *, String> names;

    static std::string text(const String &name) { return name.utf8().get_data(); }

    void add_pads(const World &farm) {
        for (const String id : farm.node_by_id.keys()) {
            const UnlockTile *pad = farm.pad_of(id);
            add("money", "pad of " + id, pad ? pad->paid : record::whole(farm.paid, id));
        }
    }
    void add_levels(const World &farm) {
        for (const String id : farm.levels.keys()) {
            const Dictionary node = farm.node_by_id.get(id, Dictionary());
            const Producer *yard = farm.station<Producer>(id);
            if (!node.is_empty()) add(thing_of(node), "level of " + id, yard ? yard->level : farm.level_of(id));
        }
    }
    void add_goods(const Goods &items, const String &holder) {
        for (const ItemCore *item : items)
            if (const String &kind = item->kind; FarmData::PRICE().has(kind)) add(kind, holder, 1);
    }
    static bool is_sold(const PileCore *bed) { // on a truck that leaves
        const Node *truck = bed->get_parent();
        const auto *stop = truck ? Object::cast_to<TruckCore>(truck->get_parent()) : nullptr;
        return stop && stop->state == TruckCore::LEAVE;
    }
    // A shopper who has paid owns the goods, so they don't count. Nor do those that a friend's figure only shows.
    void add_load_of(Node *node) {
        if (const auto *tile = Object::cast_to<CashTile>(node)) add("money", "cash on the ground", tile->total());
        if (const auto *pile = Object::cast_to<PileCore>(node); pile && !is_sold(pile))
            add_goods(pile->items, "pile of " + names[pile]);
        if (const auto *belt = Object::cast_to<ConveyorCore>(node)) add_goods(belt->items, "belt");
        if (const auto *walker = Object::cast_to<WalkerCore>(node)) {
            const auto *shopper = Object::cast_to<Customer>(node);
            const bool is_ours = !(shopper && shopper->order->leaving) && !Object::cast_to<Ghost>(node);
            if (walker->stack_core && is_ours) add_goods(walker->stack_core->items, "hands of " + node->get_class());
        }
        if (const auto *diner = Object::cast_to<DinerTables>(node))
            for (const DinerTables::Seat &seat : diner->seats)
                if (seat.plate) add(seat.plate->kind, "table", 1);
        if (const auto *machine = Object::cast_to<Machine>(node))
            add(machine->product, "inside " + machine->id, machine->meat_pending);
        if (const auto *yard = Object::cast_to<Producer>(node))
            add(yard->kind, "inside " + yard->node_id, yard->catch_pending);
        if (const auto *tractor = Object::cast_to<Harvester>(node)) add(tractor->kind, "tractor", tractor->loads);
    }
};
