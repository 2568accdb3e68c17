#pragma once

// The farm's animals: those in yards, and dogs and horses. Sources: producer_core.cpp, pet_core.cpp.

#include "src/farm_items.h"
#include "src/mowstead.h"

constexpr float ANIMALS_SEEN_M = 9; // up to this far outside the view, animals in yards move

// An animal yard or orchard: eats, makes products, and falls ill from hunger or overwork.
class ProducerCore : public Node3D {
    GDCLASS(ProducerCore, Node3D)

public:
    PileCore *tray = nullptr;
    PileCore *trough = nullptr;
    Node3D *full = nullptr;
    Node3D *hungry_label = nullptr;
    bool carried = false;
    bool services_on = false;
    bool regrows = false;
    int fed = 0;
    int catch_pending = 0;
    float catch_wait = 0;
    float hunger = 0;
    float work_t = 120;
    float feed_t = 1;
    float make_t = 0;
    float idle_t = 0;
    float anim_t = 0;
    float interval_t = 0;
    float interval_s = 1;
    int buys_feed = -1; // whether the yard buys its feed, from _bought_feed(): 1 yes, 0 no; -1: not asked yet

    void core_join(PileCore *tray, Node3D *full, bool carried, float work);
    void set_regrows(bool v) { regrows = v; }
    void set_hungry_label(Node3D *v) { hungry_label = v; }
    void set_trough(PileCore *v) { trough = v; }
    PileCore *get_trough() const { return trough; }
    void set_tray(PileCore *v) { tray = v; }
    PileCore *get_tray() const { return tray; }
    CORE_FIELD(int, fed)
    CORE_FIELD(int, catch_pending)
    CORE_FIELD(float, catch_wait)
    CORE_FIELD(float, hunger)
    CORE_FIELD(float, work_t)

    void _process(double delta) override;
    virtual void animate(float /* dt */) {}
    virtual void regrow_tick(float /* dt */) {}

protected:
    static void _bind_methods();

private:
    void turn(float dt, const Vector3 &pos);
    void feed(float dt, bool room);
    void health(float dt, bool hungry);
};

// A dog or a horse: runs to its goal or stays at the heel of its lead, the walker that it follows. The subclass chooses
// the goal.
class PetCore : public Node3D {
    GDCLASS(PetCore, Node3D)

public:
    bool horse = false;
    bool follows = false;
    bool heel_on = false;
    bool working = false;
    bool home = false;
    uint64_t lead = 0; // instance id of a WalkerCore
    Vector3 goal;
    Vector2 heel; // position relative to the lead: x to its side, y along the direction it faces
    float side = 1;
    Vector3 trail[8]; // where the lead was, oldest first
    int trail_n = 0;
    float top = 0;
    float think_t = 0;
    Node3D *body = nullptr;
    Node3D *rig = nullptr;
    Node3D *rig_body = nullptr;
    Node3D *legs[4][2] = {}; // front left, front right, hind left, hind right: upper and lower joint
    Node3D *neck = nullptr, *head = nullptr, *jaw = nullptr, *tail = nullptr;
    float stride_phase = 0;
    float speed = 0;
    float still_t = 0;
    float glance = 0;
    float glance_t = 0;

    void core_join(bool horse, bool follows, Node3D *body);
    void core_rig(Node3D *rig, const Array &legs, Node3D *neck, Node3D *head, Node3D *jaw, Node3D *tail);
    void core_set(Object *lead, const Vector3 &goal, float top, bool working, bool home);
    void core_heel(Object *lead, const Vector2 &heel, float side, float top);
    CORE_FIELD(float, speed)

    void _process(double delta) override;

protected:
    static void _bind_methods();

private:
    void follow_trail(const Vector3 &lead_pos);
    float run_to_goal(float dt, float distance, float pace); // returns the distance covered
    void animate(float dt);
    void stride(float dt, float walks, float runs);
    void look_about(float dt, float walks);
    void move_tail_and_jaw(float dt, float walks, float runs);
    void bob(float dt, bool moves, bool fast);
};
