#pragma once

#include "src/game/zone.h"

#include <godot_cpp/classes/node3d.hpp>

class Pile;

using namespace godot;

// The supplier's van: comes along the road now and then and fills a zone's pile. Source: production/supply_van.cpp.
class SupplyVan : public Node3D {
    GDCLASS(SupplyVan, Node3D)

public:
    Pile *pile = nullptr;
    Ref<Zone> zone;
    Array kinds;
    int level = 1;     // call grow() after raising it
    float t = 3;       // seconds until the next trip; paused during a trip
    bool busy = false; // on a trip

    static float ROAD_Z() { return 1.6f; }
    float interval() const; // seconds from trip to trip by day
    int amount() const;     // goods of each kind per trip
    void grow();            // makes room in the zone and the pile for the van's new level

    void _ready() override;
    void _process(double delta) override;

protected:
    static void _bind_methods() {}

private:
    Node3D *body = nullptr;

    void _start_trip();
    void _unload();
};
