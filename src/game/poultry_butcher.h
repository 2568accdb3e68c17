#pragma once

#include "src/game/station_worker.h"

using namespace godot;

// The drumstick machine's worker: fetches a hen, kills, plucks and cuts it, and carries the pieces out. Source:
// production/poultry_butcher.cpp.
class PoultryButcher : public StationWorker {
    GDCLASS(PoultryButcher, StationWorker)

public:
    enum State { REST, FETCH, CARRY, KILL, PLUCK, CUT, DELIVER };

    void _ready() override;
    void _setup(); // deferred: nothing can be added to the machine while its children are getting ready

protected:
    static void _bind_methods();
    void _work(float dt) override;

private:
    static constexpr int CUTS = 3;
    static const Spray DROPS, FEATHERS;

    Node3D *hen = nullptr; // in the worker's hand or on the table; hidden between two rounds
    Node3D *hen_body = nullptr;
    Node3D *bird = nullptr; // the plucked hen
    Node3D *pieces[CUTS] = {};
    Node3D *tray = nullptr;
    int cuts = 0;
    bool bled = false;

    void animate(float dt) override;
    void _rest(float dt);
    void _fetch(float dt);
    void _carry(float dt);
    void _kill(float dt);
    void _pluck(float dt);
    void _cut(float dt);
    void _deliver(float dt);
    void _grab_hen();
    void _lay_hen();
    void _cut_piece(int i);
};
