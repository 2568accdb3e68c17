#pragma once

#include "src/game/station_worker.h"

#include <array>

namespace godot {
class CPUParticles3D;
}

// The worker of a grill: visibly fetches, grills, flips and plates one or two pieces, and then hands over everything
// that the machine has made meanwhile. Source: production/grill_cook.cpp.
class GrillCook : public StationWorker {
    GDCLASS(GrillCook, StationWorker)

public:
    enum State { RESTING, FETCHING, TO_GRILL, SIDE_ONE, FLIPPING, SIDE_TWO, PLATING, DELIVERING };
    struct Piece {
        Node3D *slot = nullptr; // where this piece lies on the grill
        Node3D *raw = nullptr, *done = nullptr;
        Node3D *plated = nullptr;
    };

    String kind = "grilled_fish"; // set before the cook enters the tree
    std::array<Piece, 2> pieces;
    int count = 0; // pieces in this batch
    Node3D *plate = nullptr;
    CPUParticles3D *sparks = nullptr, *smoke = nullptr; // emitting while something sizzles; null until _setup()

    void _ready() override;
    void animate(float dt) override;
    void _setup(); // deferred: adds children to the machine

protected:
    static void _bind_methods();
    void _work(float dt) override;

private:
    Node3D *held = nullptr; // the raw piece in the left hand
    bool hopped = false;    // this batch has left the grill for the plate

    void _build_plate();
    void _rest(float dt);
    void _fetch(float dt);
    void _bring(float dt);
    void _sizzle(float dt);
    void _turn(float dt);
    void _dish_up(float dt);
    void _deliver(float dt);
    void _set_fumes(bool on);
    void _lay();
    void _flip();
    void _hop();
};
