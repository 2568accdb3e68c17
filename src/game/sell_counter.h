#pragma once

#include "src/farm_shop.h"

#include <deque>

namespace godot {
class Label3D;
}
class CashTile;
class Customer;
class World;

// A market stall: goods on a counter, a price above it and a line of shoppers in front. CounterCore decides who
// comes, who is served and who gives up; this class shows it and takes the money. Source: selling/sell_counter.cpp.
class SellCounter : public CounterCore, public Carrier {
    GDCLASS(SellCounter, CounterCore)

public:
    // Set these, and CounterCore's `product` and `products`, before the stall enters the tree.
    World *world = nullptr; // null: sales are paid but not reported
    CashTile *cash = nullptr;
    int base_price = 4;
    Color color = Color::html("d32f2f");

    Label3D *price_label = nullptr;
    Array pool; // shoppers who have left, kept outside the tree for reuse; shared by all of this stall's shoppers

    static float price_mult;          // multiplies every price at the stalls and the diner; set by the world
    static Dictionary &level_bonus(); // kind -> factor on its price, 1 when missing; set by the world

    void _ready() override;
    void _exit_tree() override;
    int unit_price() const; // of one good at this level, before any factor
    void set_level(int to);
    static void report_sale(World *world, const String &kind, int n, int paid, float mood, const String &where);
    std::vector<UnderWay> under_way() const override;

    // CounterCore calls these.
    void give(Customer *front);                                                    // hands over one good
    void serve(Customer *front);                                                   // the customer pays and leaves
    int _pay(const String &kind, int n, bool vip, float mood, bool quiet = false); // `quiet`: the stall is out of view
    void settle_cash() override;
    void show_ghosts() override;

protected:
    static void _bind_methods();

private:
    std::deque<double> lost_times; // when the latest lost sales happened, by `clock`

    void _build_stock();
    Customer *_shopper_for(const Ghost &record);
    void _lost();
};

void statics_sell_counter();
