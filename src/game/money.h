#pragma once

#include "src/farm_items.h"
#include "src/game/places.h"

namespace godot {
class Label3D;
}

class Item;
class Pile;

// The pad on which a station's takings lie as bills until somebody picks them up. Its owner adds it as a child and to
// the world's `cash_tiles`. Source: selling/cash_tile.cpp.
class CashTile : public CashCore {
    GDCLASS(CashTile, CashCore)

public:
    int max_bills = 6; // further money goes into the last bill
    Pile *pile = nullptr;
    // If not 0, money was added out of sight, and settle() has yet to show it as bills of this value.
    int64_t quiet_unit = 0;
    Label3D *sign = nullptr;

    void _ready() override;
    int64_t total() const;
    void add_money(int64_t amount, const Vector3 &from, int64_t unit); // flies in as bills of up to `unit` each
    void add_quiet(int64_t amount, int64_t unit); // for a pad out of view: adds the money to the last bill
    void settle();                                // for a pad back in view: each call splits off one bill
    Item *take_bill();                            // the newest bill, or null; the caller owns it

protected:
    static void _bind_methods();

private:
    void _update_sign();
};

// The column on the player's back that shows the farm's money as bills, gold bars or cases.
// Source: selling/money_stack.cpp.
class MoneyStack : public MoneyCore {
    GDCLASS(MoneyStack, MoneyCore)

public:
    static const Array &TIERS();               // the kind of item for each `tier`
    static Vector2i shape_for(int64_t amount); // tier and number of items; (-1, 0) for no money

    void _ready() override;
    Vector3 slot_global(int i) const;
    Vector3 top_global() const; // just above the next free slot
    // Makes the column show `amount` and returns how many items left it. They fly to `to`, or vanish on the spot if
    // that is V3_INF. `arriving` may be null; it joins the column or is freed at its top.
    int sync(int64_t amount, Item *arriving = nullptr, const Vector3 &to = V3_INF);
    void catch_up(); // after the carrier has jumped: moves the column there at once
    static void _poof(ItemCore *item);
    static void fly_and_free(ItemCore *item, const Vector3 &to, float flight_s);

protected:
    static void _bind_methods() {}

private:
    void _change_tier(int to);
    Item *_new_piece(const Item *arriving);
};
