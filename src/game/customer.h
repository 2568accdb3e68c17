#pragma once

#include "src/farm_shop.h"
#include "src/game/walker.h"

#include <godot_cpp/classes/standard_material3d.hpp>
#include <godot_cpp/classes/tween.hpp>

namespace godot {
class Label3D;
} // namespace godot
class Item;

// A shopper at a stall or a guest of the diner, with the order in a bubble and a face that shows the mood. The
// CustomerBrain keeps the order and the waiting time. Source: selling/customer.cpp.
class Customer : public Walker {
    GDCLASS(Customer, Walker)

public:
    Ref<CustomerBrain> order; // the brain, which also keeps the order
    Label3D *face = nullptr;  // also shows the text of pop_text()
    Node3D *bubble = nullptr;
    Label3D *amount_label = nullptr; // goods still missing
    Node3D *crown = nullptr;         // made for the first visit as a VIP
    Variant pool;                    // the stall's Array of idle shoppers; nil for a guest of the diner

    static const Array &LOOKS();

    Customer();
    void setup(const String &product, int amount, bool is_vip); // a VIP orders two more goods
    void reuse(int amount, bool as_vip); // readies a customer from the pool for a new order of the same product
    void receive(Item *item);
    void show_bubble(bool on);
    void pop_text(const String &text); // rises over the customer's head and shrinks away
    float mood_mult() const { return order->mood_mult(); }

    // CounterCore and CustomerBrain call these.
    void change_order(const String &kind);
    void mood_changed(float mood);
    void lift_face(bool up);
    void gone(); // puts the customer into the pool, or frees them

protected:
    static void _bind_methods();

private:
    MeshInstance3D *icon = nullptr;
    Ref<StandardMaterial3D> card; // the look of the card behind the order
    Ref<Tween> popping;

    void _take_order(int amount, bool is_vip);
    void _add_crown();
    void _make_bubble();
    void _bump_bubble(float seconds);
    void _stop_popping();
};

void statics_customer();
