#pragma once

#include "src/game/walker.h"

class Machine;

using namespace godot;

// What butchers and cooks have in common: children of a machine who act out its work, in a round of states, each with
// its own spot. They aren't staff and use nothing up: only Machine::deliver_meat() has an effect. Places are relative
// to the machine. Source: production/station_worker.cpp.
class StationWorker : public Walker {
    GDCLASS(StationWorker, Walker)

public:
    Machine *machine = nullptr; // set before the worker enters the tree
    int state = 0;
    float t = 0;      // seconds in the current state
    float t_arr = -1; // seconds at its spot; negative on the way

    void _process(double delta) override; // the clocks, then _work(); far from the view in steps of 0.3 s
    void animate(float dt) override;

protected:
    struct Spray { // of drops or feathers
        float life_s, explosiveness, spread_degrees;
        Vector3 direction, gravity;
        Vector2 speed, scale; // least and most
        float drop_radius;    // 0: feathers
    };

    static constexpr Vector3 IN_AT{-1.35f, 0, 1.3f}, OUT_AT{1.35f, 0, 1.3f};
    static constexpr float HANDED_OVER_S = 0.35f, AT_OUTPUT_S = 0.6f; // after arriving at the output

    bool ready = false;    // set by the subclass once its props are built
    bool carrying = false; // a tray, in both hands
    float lean = 0;        // pitch of the body while standing; negative is forward

    static void _bind_methods() {}

    virtual void _work(float /* dt */) {}
    bool _has_work() const; // the machine has input, or products are pending
    void _enter(int next);
    void _go(int next, const Array &points);
    bool _walk(float dt); // true: the worker is at the spot
    void _still(float dt);
    void _arms(float left, float right, float dt, float rate);
    Node3D *_add_prop(Node3D *prop) const;                    // hidden, as a child of the machine
    Node3D *_add_tray(const String &key, Node3D *(*build)()); // hidden, in front of the chest
    void _hand_over(Node3D *tray);
    void _toss(Node3D *piece, const Vector3 &from, const Vector3 &to, float arc, float seconds) const;
    void _burst(const Spray &spray, const Vector3 &at, int amount, const Color &color) const;
    Vector3 _in_machine(const Node3D *node, const Vector3 &point) const; // converts a point of that node
};
