#pragma once

#include "src/farm_items.h"
#include "src/game/held.h"

namespace godot {
class Label3D;
}
class Producer;
class World;

using namespace godot;

// Four things that happen now and then, each on its own countdown: rush hour, a golden egg, a fox, a VIP truck. None of
// this is saved, and none of it happens on a friend's farm. Times are seconds. Source: economy/events.cpp.
class FarmEvents : public Node, public Carrier {
    GDCLASS(FarmEvents, Node)

public:
    enum FoxState { COMING, STEALING, GOT_AWAY, CHASED };

    World *world = nullptr;
    float rush_in = 110, rush_left = 0;
    float gold_in = 35, gold_life = 0;
    Node3D *gold = nullptr; // the egg on the ground
    float fox_in = 150;
    Node3D *fox = nullptr;
    FoxState fox_state = COMING;
    int stolen = 0; // eggs stolen by this fox
    float vip_in = 90;

    FarmEvents();
    void _process(double delta) override;

    Vector3 gold_pos() const;         // infinite if there is no egg
    void grab_gold(const String &by); // "pig", or "" for the player
    Vector3 fox_target() const;       // infinite if there is no fox that could still be chased
    void chase_fox(const String &by); // "dog", or "" for the player
    void _spawn_fox();
    std::vector<UnderWay> under_way() const override; // eggs that the fox still has to give back

protected:
    static void _bind_methods() {}

private:
    Held<Producer> raided;
    float steal_t = 0;
    Label3D *fox_marker = nullptr;

    void _rush(float dt);
    void _golden(float dt);
    void _lay_gold();
    void _remove_gold();
    bool _fox_threatens() const { return fox && (fox_state == COMING || fox_state == STEALING); }
    void _fox_tick(float dt);
    void _fox_steals(float dt);
    void _fox_runs(float dt);
    void _vip(float dt);
};
