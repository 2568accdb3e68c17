#pragma once

#include "src/game/station_worker.h"

#include <godot_cpp/classes/mesh_instance3d.hpp>

using namespace godot;

// The meat machine's worker: leads a calf to the stand, kills, hoists and cuts it, and carries the meat out. Sources:
// production/butcher/.
class Butcher : public StationWorker {
    GDCLASS(Butcher, StationWorker)

public:
    enum State { REST, FETCH, LEAD, KILL, TAKE_HOOK, SET_HOOK, HOIST, CUT, GATHER, DELIVER };
    static constexpr int PARTS = 4; // of a carcass

    void _ready() override;
    void _setup(); // deferred: nothing can be added to the machine while its children are getting ready

protected:
    static void _bind_methods();
    void _work(float dt) override;

private:
    // cycle.cpp: the working cycle, and the states without a calf
    Node3D *coil = nullptr; // of rope, in the left hand
    Node3D *tray = nullptr;

    void animate(float dt) override;
    void _rest(float dt);
    void _fetch(float dt);
    void _take_hook(float dt);
    void _set_hook(float dt);
    void _gather(float dt);
    void _deliver(float dt);

    // slaughter.cpp: from the calf's arrival to the last cut
    Node3D *calf = nullptr; // holds the live calf and its carcass, one of them visible; hidden between rounds
    Node3D *calf_rig = nullptr;
    Node3D *calf_head = nullptr;
    Node3D *calf_legs[4] = {};
    Node3D *carcass = nullptr;
    Node3D *chunks[PARTS] = {};
    Transform3D fallen; // the calf's transform after its fall
    float gait = 0;
    bool led = false; // the butcher has set out with the calf
    bool struck = false;
    int cut_count = 0;

    void _add_calf();
    void _spawn_calf();
    void _lead(float dt);
    void _greet_calf(float dt);
    void _tug(float dt);
    void _pull_along(float dt);
    void _pull_to_stand(float dt);
    void _kill(float dt);
    void _hoist(float dt);
    void _cut(float dt);
    void _skin();
    void _cut_part(int i);
    void _calf_legs(float dt, float moving, const Vector2 &pose);          // x: front legs, y: hind legs
    bool _calf_to(float dt, const Vector3 &target, float pace, float yaw); // true: arrived; infinite yaw: any direction

    // props.cpp: hook, chain, rope, pelt and blood
    enum Hook { AT_REST, IN_HAND, IN_CALF };
    Hook hook_stage = AT_REST;
    Node3D *hook = nullptr;
    Node3D *pelt = nullptr;
    MeshInstance3D *rope = nullptr;
    MeshInstance3D *chain = nullptr;
    MeshInstance3D *stain_kill = nullptr;
    MeshInstance3D *stain_skin = nullptr;

    void _add_tools();
    void _add_props();
    void _update_hook(float dt);
    void _clean_up(float dt);
    void _rope_draw();
    void _grow(MeshInstance3D *stain, float seconds);
    void _bleed(const Vector3 &at, int drops) const;
};
