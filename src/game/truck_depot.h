#pragma once

#include "src/farm_belts.h"
#include "src/game/zone.h"

namespace godot {
class Label3D;
}
class CashTile;
class Pile;
class World;

// Where traders' trucks come, wait for their order, pay and leave: the farm's depot, which asks for what the stalls
// near it sell, or a factory's dock, which asks for its product and earns stars. Source: selling/truck_depot.cpp.
class TruckDepot : public TruckCore, public Carrier {
    GDCLASS(TruckDepot, TruckCore)

public:
    // Set these before the depot enters the tree.
    World *world = nullptr;
    String id = "truck"; // its zone's group, and its key in the farm's record
    Array kinds;         // a dock's product; empty for the farm's depot
    Color body_color = Color::html("1e88e5");

    // The world keeps and saves these.
    int level = 1; // the factory's level
    int orders_done = 0;
    int fast_orders = 0;
    int stars = 0; // 0 to 3

    bool vip = false;      // the truck that is here is a VIP truck
    bool vip_next = false; // the next truck will be one

    // Created when the depot enters the tree. The builder then adds `zone` and `cash` to the world's lists. The pile on
    // the truck is TruckCore's `bed`.
    Ref<Zone> zone;
    CashTile *cash = nullptr;
    Node3D *body = nullptr; // the plain truck or the golden one
    Label3D *board_label = nullptr, *timer_label = nullptr, *vip_label = nullptr;
    Node3D *plate_word = nullptr; // TRUCK or DOCK, which the builder writes on the ground

    static bool night;     // set by the world; at night, trucks are rarer and more patient
    static float tip_mult; // set by the world; multiplies every reward

    void _ready() override;
    int reward() const; // what the order would pay if it were complete now
    std::vector<UnderWay> under_way() const override;

    // TruckCore calls these.
    void arrive();
    void hurry();
    void on_full();
    void on_late();
    void _update_board();

protected:
    static void _bind_methods();

private:
    Node3D *body_plain = nullptr, *body_gold = nullptr;

    Node3D *_add_truck(const Color &paint, const String &key);
    void _set_body(Node3D *truck);
    void _new_order();
    void _order_for_dock();
    void _order_for_farm();
    void _parked();
    void _stack_labels();
    int _delivered_value() const;
    void _cheer();
    void _leave();
    void _gone();
};
