#pragma once

#include "src/game/held.h"
#include "src/game/walker.h"

namespace godot {
class MeshInstance3D;
}

class Producer;
struct HandJob;

using namespace godot;

// The worker who lives in a yard and milks, gathers eggs, shears, keeps bees, picks or fishes. Farm hands don't belong
// to the staff and take no breaks. Milk and eggs reach the tray by themselves; the worker carries everything else
// there. Places are relative to the yard. Sources: people/farm_hand/.
class FarmHand : public Walker {
    GDCLASS(FarmHand, Walker)

public:
    enum State { IDLE, WALKING, WORKING, CARRYING, HANDING_OVER, CASTING, WAITING, REELING };

    // Set before the worker enters the tree.
    Producer *yard = nullptr;
    String job = "milk"; // the yard's kind

    State state = IDLE;
    float timer = 1.5f; // seconds left in the state

    void _ready() override;
    void _process(double delta) override;

protected:
    static void _bind_methods() {}

private:
    // jobs.cpp: looks, tools and poses
    const HandJob *trade = nullptr;
    Node3D *carried = nullptr; // bucket, basket or sack
    Node3D *stool = nullptr;

    void _equip();
    void _work_pose(float dt);
    void _crouch(float bow, float height, const Vector2 &legs, float share); // legs: left and right
    Vector3 _work_spot() const;

    // cycle.cpp: the working cycle of all but the angler
    Held<Node3D> target; // the animal being worked on
    int spots_done = 0;

    void _begin();
    void _stroll(float seconds);
    void _go_to_animal();
    void _start_work();
    void _work(float dt);
    void _carry_out(const Array &way);
    void _arrive_at_tray();
    bool _hand_over(float dt); // true: done
    void _go(const Vector3 &point);
    void _face_to(const Vector3 &point);
    void _stand();

    // fishing.cpp
    Node3D *gear = nullptr; // the rod
    Node3D *rod_tip = nullptr;
    Node3D *bobber = nullptr;
    Node3D *hooked = nullptr;
    MeshInstance3D *line = nullptr;
    Vector3 cast_at;
    int catches = 0; // since the last trip to the tray
    bool bit = false;

    void _gear();
    void _fish_process(float dt);
    void _walk_the_dock(float dt);
    void _start_cast();
    void _cast(float dt);
    void _wait_for_bite(float dt);
    void _reel_in(float dt);
    void _after_catch();
    void _draw_line();
    Vector3 _tip() const;
};
