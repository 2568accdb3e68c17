#include "src/game/achievements.h"
#include "src/game/callable_helpers.h"
#include "src/game/conveyor.h"
#include "src/game/customer.h"
#include "src/game/diner.h"
#include "src/game/harvester.h"
#include "src/game/item.h"
#include "src/game/machine.h"
#include "src/game/pile.h"
#include "src/game/player.h"
#include "src/game/producer.h"
#include "src/game/sell_counter.h"
#include "src/game/staff.h"
#include "src/game/truck_depot.h"
#include "tests/src/game/farm_fixture.h"

// Goods that lie in no pile when the farm is saved.
class GoodsUnderWay : public FarmTest {
protected:
    static Dictionary all_carriers() {
        Dictionary farm = farm_with();
        farm["levels"] = D({
            {"field_corn", 1},
            {"field_wheat", 1},
            {"coop_a", 1},
            {"coop_b", 1},
            {"corn_workers", 1},
            {"egg_hauler", 1},
            {"stall_egg", 1},
            {"land_dairy", 1},
            {"barn_a", 1},
            {"stall_milk", 1},
            {"land_mill", 1},
            {"wheat_harvester", 1},
            {"land_food", 1},
            {"food_depot", 1},
            {"bread_factory", 1},
            {"land_fish", 1},
            {"pond_a", 1},
            {"land_court", 1},
            {"fish_rest", 1},
            {"land_diner", 1},
            {"diner_kitchen", 1},
            {"diner_tables", 1},
            {"diner_waiter", 1},
            {"truck", 1},
            {"bread_factory_belt", 1},
        });
        return farm;
    }
    template <typename T> T *first() const {
        for (const Variant &child : world->get_children())
            if (T *found = vcast<T>(child)) return found;
        return nullptr;
    }
    PileCore *tray(const char *yard) const { return world->station<Producer>(yard)->tray; }
    PileCore *output(const char *machine) const { return world->station<Machine>(machine)->output; }
    static void load(StackCore *stack, PileCore *from, const String &kind, int n) {
        stock(from, kind, n);
        for (int i = 0; i < n; i++) stack->add(from->take(kind));
    }
    Customer *shopper(const char *stall, int goods) {
        SellCounter *counter = world->station<SellCounter>(stall);
        stock(counter->stock, counter->product, goods);
        counter->spawn_ghost(false);
        counter->show_ghosts();
        Customer *last = vcast<Customer>(counter->queue.back());
        for (int i = 0; i < goods; i++) counter->give(last);
        return last;
    }
    TruckDepot *truck(const char *stop, PileCore *from, const String &kind, int n) {
        TruckDepot *depot = world->station<TruckDepot>(stop);
        stock(from, kind, n);
        for (int i = 0; i < n; i++) depot->bed->add(from->take(kind));
        depot->state = TruckDepot::WAIT;
        return depot;
    }
};

TEST_F(GoodsUnderWay, are_at_home_after_a_restart_whoever_had_them) {
    const struct {
        const char *who, *kind;
        std::function<PileCore *()> home;
        std::function<void()> give; // puts three goods into their hands
    } cases[] = {
        {"hauler", "egg", [&] { return tray("coop_a"); },
         [&] { load(first<Hauler>()->stack, tray("coop_a"), "egg", 3); }},
        {"field worker", "corn", [&] { return zone("field_corn", "take")->pile; },
         [&] {
             Worker *worker = first<Worker>();
             for (int i = 0; i < 3; i++) worker->stack->add(vcast<ItemCore>(worker->new_item()));
         }},
        {"harvester", "wheat", [&] { return zone("field_wheat", "take")->pile; },
         [&] { first<Harvester>()->loads = 3; }},
        {"belt", "flour", [&] { return zone("food_depot", "give")->pile; },
         [&] {
             Conveyor *belt = vcast<Conveyor>(Array(world->stations["bread_factory_belt"])[0]);
             stock(belt->src, "flour", 3);
             for (int i = 0; i < 3; i++) belt->items.push_back(belt->src->take("flour"));
             belt->distances = {2, 1, 0};
         }},
        {"truck", "bread", [&] { return output("bread_factory"); },
         [&] { truck("bread_factory_dock", output("bread_factory"), "bread", 3); }},
        {"shopper who has not paid", "milk", [&] { return world->station<SellCounter>("stall_milk")->stock; },
         [&] { shopper("stall_milk", 3); }},
        {"angler", "fish", [&] { return tray("pond_a"); },
         [&] { world->station<Producer>("pond_a")->catch_pending = 3; }},
        {"cook", "grilled_fish", [&] { return output("fish_rest"); },
         [&] { world->station<Machine>("fish_rest")->meat_pending = 3; }},
        {"waiter and guest", "breakfast", [&] { return output("diner_kitchen"); },
         [&] {
             load(first<DinerWaiter>()->stack, output("diner_kitchen"), "breakfast", 3);
             DinerTables::Seat &seat = world->station<DinerTables>("diner_tables")->seats[0];
             seat.plate = vcast<Item>(first<DinerWaiter>()->stack->take());
             seat.eat_s = 1;
         }},
        {"truck with goods from nowhere", "honey", [&] { return world->trade_pile; },
         [&] {
             for (int i = 0; i < 3; i++) world->dock->bed->add(Item::spawn("honey", Vector3()));
             world->dock->state = TruckDepot::WAIT;
         }},
    };
    build(all_carriers());
    step(); // the staff have begun their day
    for (const auto &row : cases) {
        PileCore *home = row.home();
        home->drop(row.kind, 999);
        stock(home, row.kind, home->max_items > 100 ? 4 : home->max_items); // a full one takes them too
        row.give();
    }
    std::map<std::string, int> before;
    for (const auto &row : cases) before[row.who] = row.home()->count_kind(row.kind) + 3;

    for (int starts = 1; starts <= 10; starts++) {
        reload();
        for (const auto &row : cases)
            EXPECT_EQ(row.home()->count_kind(row.kind), before[row.who]) << row.who << ", start " << starts;
    }
}

TEST_F(GoodsUnderWay, are_not_made_anew_at_each_start_while_the_pile_is_full) {
    build(all_carriers());
    const auto pallet = [&](const char *field) { return zone(field, "take")->pile; };
    for (const char *field : {"field_corn", "field_wheat"}) stock(pallet(field), field + 6, pallet(field)->max_items);
    for (int starts = 0; starts < 4; starts++) {
        play(25);
        reload();
    }
    for (const char *field : {"field_corn", "field_wheat"})
        EXPECT_EQ(pallet(field)->count(), pallet(field)->max_items) << field;
}

TEST_F(GoodsUnderWay, stay_away_once_they_are_sold) {
    const struct {
        const char *kind, *goal; // its star has the farm saved in the middle of the sale
        int one_short;
        std::function<void()> sell;
    } sales[] = {
        {"milk", "sell", 99,
         [&] {
             Customer *happy = shopper("stall_milk", 3);
             happy->order->want = 3;
             world->station<SellCounter>("stall_milk")->serve(happy);
         }},
        {"bread", "order", 4, [&] { truck("bread_factory_dock", output("bread_factory"), "bread", 3)->on_full(); }},
    };
    for (const auto &row : sales) {
        build(all_carriers());
        step();
        const int goods = goods_on_farm(row.kind);
        world->achievements->counts[row.goal] = row.one_short;
        row.sell();
        reload_unsaved();
        EXPECT_EQ(world->achievements->tier(row.goal), 1);
        EXPECT_EQ(goods_on_farm(row.kind), goods) << row.kind;
    }
}

TEST_F(GoodsUnderWay, follow_a_moved_building_and_come_home_from_a_visit) {
    build(all_carriers());
    step();
    const int eggs = goods_on_farm("egg");
    load(first<Hauler>()->stack, tray("coop_a"), "egg", 5);
    world->station<Producer>("coop_a")->trough->drop("corn", 30);
    const int corn = goods_on_farm("corn");
    world->move_building("coop_a", "dairy", 1);
    step();
    EXPECT_EQ(goods_on_farm("egg"), eggs + 5);
    EXPECT_EQ(goods_on_farm("corn"), corn) << "it has had its first feed";

    step();
    load(first<Hauler>()->stack, tray("coop_a"), "egg", 5);
    world->save_now();
    save->begin_visit(farm_with());
    save->end_visit();
    save->save_data();
    reload_unsaved();
    EXPECT_EQ(goods_on_farm("egg"), eggs + 10);
}

TEST_F(GoodsUnderWay, are_lost_to_the_bank_only_if_they_came_from_its_land) {
    build(all_carriers());
    step();
    const int eggs = goods_on_farm("egg");
    put_player(Vector3(-24, 0, 3));
    truck("truck", tray("coop_a"), "egg", 6);
    load(first<Hauler>()->stack, tray("barn_a"), "milk", 2);
    world->freeze_region("dairy", true);
    EXPECT_EQ(reload()->trade_pile->count(), 0);
    EXPECT_EQ(goods_on_farm("egg"), eggs + 6);
    EXPECT_GE(tray("barn_a")->count(), 2);

    step();
    truck("truck", tray("coop_a"), "egg", 6);
    load(first<Hauler>()->stack, tray("barn_a"), "milk", 2);
    world->foreclose("dairy");
    step();
    EXPECT_EQ(goods_on_farm("egg"), eggs + 12);
    EXPECT_EQ(goods_on_farm("milk"), 0);
}
