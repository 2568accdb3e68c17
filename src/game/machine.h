#pragma once

#include "src/farm_shop.h"
#include "src/game/zone.h"

namespace godot {
class Label3D;
}

class Walker;

using namespace godot;

// A building that turns goods into other goods: they come in on its left and go out on its right. MachineCore keeps the
// recipe, the piles, the smoke and the time. Source: production/machine.cpp.
class Machine : public MachineCore, public Carrier {
    GDCLASS(Machine, MachineCore)

public:
    static constexpr float OUTPUT_X = 2.05f; // the output's distance from the middle; the input is as far to the left

    // Set before it enters the tree, as are MachineCore's `recipe` and `flavors`.
    String id;
    String alias;
    String product = "bread";
    String title = "BAKERY";
    Color roof = Color::html("ef6c00");
    int yield = 1; // products per make()

    // The machine creates its zones, and the world adds them to its list.
    Ref<Zone> in_zone;
    Ref<Zone> out_zone;
    Array extra_zones;        // where the second and later flavours are picked up
    Walker *worker = nullptr; // butcher or cook; products are pending until the worker brings them out
    Node3D *model = nullptr;
    Label3D *need_label = nullptr;
    Label3D *lv_label = nullptr;

    // Even levels make the machine faster, odd ones make it hold more.
    static int speed_steps(int l) { return l / 2; }
    static int cap_steps(int l) { return (l - 1) / 2; }
    static String next_perk(int l); // what the upgrade from level l improves: "SPEED" or "INPUT"
    int input_cap() const { return 10 * cap_steps(level) + 10; }
    void set_level(int l);

    static void add_sails(Node3D *building, const String &product); // if the product is made in a mill

    Array missing() const; // kinds that the machine is waiting for
    bool has_input() const;
    void deliver_meat(const Vector3 &from); // all pending products fly to the output pile
    std::vector<UnderWay> under_way() const override { return {{output, product, meat_pending}}; }

    void clear_need(); // after a breakdown: hides the sign for missing goods, as goods wouldn't restart the machine

    void _ready() override;
    // MachineCore calls these by name.
    void make();
    void show_need();

protected:
    static void _bind_methods();

private:
    int _held_cap() const; // how many goods of each kind the input accepts
    void _add_building();
    void _add_piles();
    void _add_zones();
    void _add_worker();
    void _use_up(const Dictionary &needs, bool watched);
};
