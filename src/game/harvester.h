#pragma once

#include "src/farm_items.h"

class CropField;
class Pile;

using namespace godot;

// A tractor that drives up and down a field, cuts what is ripe and throws it onto the pallet. Source:
// production/harvester.cpp.
class Harvester : public Node3D, public Carrier {
    GDCLASS(Harvester, Node3D)

public:
    // Set before it enters the tree.
    CropField *field = nullptr; // null: the harvester stands still
    Pile *pile = nullptr;
    String kind = "egg";
    Color body_color = Color::html("e53935");

    int level = 1;
    float speed = 2.8f; // metres a second
    std::vector<Vector3> path;
    int carry = 0; // cut plants left over, too few for an item
    int loads = 0; // items waiting to be thrown onto the pallet

    void set_level(int l); // also makes the field grow faster and the pallet hold more
    void _ready() override;
    void _process(double delta) override;
    void _ship();
    std::vector<UnderWay> under_way() const override;

protected:
    static void _bind_methods();

private:
    Node3D *body = nullptr;
    Node3D *reel = nullptr;
    size_t waypoint = 0;
    Vector3 velocity;

    void _add_tractor();
    void _plan_rows();
    void _drive(float dt);
    void _cut();
};
