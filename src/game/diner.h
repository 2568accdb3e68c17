#pragma once

#include "src/game/customer.h"
#include "src/game/held.h"
#include "src/game/item.h"

#include <optional>
#include <vector>

class CashTile;
class Machine;
class Pile;
class World;

// The breakfast diner's tables: guests come, sit, wait for a plate from the kitchen, eat, pay and tip. The node places
// itself at the diner; the tables are children of the world. Source: selling/diner_tables.cpp.
class DinerTables : public Node3D, public Carrier {
    GDCLASS(DinerTables, Node3D)

public:
    struct Seat {
        Vector3 pos;
        Vector3 table;        // its centre
        Held<Customer> guest; // from the moment they set out for the seat
        Held<Item> plate;
        bool seated = false;
        bool claimed = false; // a waiter is bringing a plate
        float eat_s = 0;      // time left for the meal

        bool hungry() const { return seated && guest && !plate; }
    };

    // Set before it enters the tree.
    World *world = nullptr;
    String kitchen; // id of the machine that makes the plates

    int level = 1;
    CashTile *cash = nullptr; // _ready() adds it to the world's list
    std::vector<Seat> seats;  // two per table, the western one first

    void _ready() override;
    void _process(double delta) override;
    void set_level(int to);
    int table_count() const { return int(tips.size()); }
    std::vector<int> waiting() const; // seats that nobody is bringing a plate to, the longest wait first
    void serve(int seat, Item *plate);
    Machine *kitchen_machine() const; // null when there is none
    Pile *kitchen_pile() const;       // the finished plates; null when there is no kitchen
    std::vector<UnderWay> under_way() const override;

protected:
    static void _bind_methods() {}

private:
    struct Tip {
        Node3D *bills;
        float shown_s = 0;
    };
    std::vector<Tip> tips; // one per table
    float spawn_timer = 2; // seconds

    void _add_table(const Vector2 &spot);
    float _rush() const;
    std::optional<int> _free_seat() const;
    void _spawn();
    static void _clear(Seat &seat);
    void _tend(int seat, float dt);
    void _pay(int seat);
    void _player_serves();
};

// Staff: carries plates from the kitchen to the guest who has waited longest. Source: selling/diner_waiter.cpp.
class DinerWaiter : public Walker {
    GDCLASS(DinerWaiter, Walker)

public:
    enum State { IDLE, TO_KITCHEN, TO_GUEST };

    DinerTables *diner = nullptr; // set before the waiter enters the tree
    State state = IDLE;

    void _ready() override;
    void _process(double delta) override;
    bool can_break() override;
    bool quiet() override;
    void left_work() override;

protected:
    static void _bind_methods() {}

private:
    int claim = -1;         // a seat of the diner; -1: none
    Held<Customer> claimed; // the guest in that seat when it was claimed
    float timer = 0;        // seconds until the waiter looks for work again

    void _next();
    void _take_plates();
    void _hand_over();
    void _take_walkway(const Vector3 &to);
    Vector3 _beside_guest() const;
    bool _still_waits() const;
    void _drop_claim();
};
