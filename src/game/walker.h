#pragma once

#include "src/game/stack_carrier.h"
#include "src/mowstead.h"

#include <memory>

namespace godot {
class Label3D;
}

struct StaffDay;

// Every person who walks the farm: a body, a load, and for staff a level and a part in the staff's day. The owner
// calls `build` once, and `make_staff` after it for staff. A brain drives the walker, or else its own `_process`:
//
//   float dt = lod(float(delta));   // far outside the view, _process() runs only about every 0.3 s
//   if (rest_tick(dt)) return;      // staff only
//   ...decide, walk_to({a, b})...
//   step_path(dt);
//
// Source: people/walker.cpp.
class Walker : public WalkerCore, public Carrier {
    GDCLASS(Walker, WalkerCore)

public:
    enum Joint { BODY, LEG_L, LEG_R, ARM_L, ARM_R }; // index into WalkerCore's `parts`; a missing joint is null

    Walker();
    ~Walker() override;

    // ---- the body: `model` and `parts` are WalkerCore's
    StackCarrier *stack = nullptr; // a child of `model`
    bool carry_pose_off = false;   // true: goods ride on the back and the arms swing; false: the arms hold them
    Node3D *knees[2] = {};         // left, right; high-detail bodies only
    Node3D *elbows[2] = {};

    void build(const Dictionary &look);
    void _grab_parts(Node3D *body); // makes `body` the model
    bool step_path(float dt);       // one step along the path; true: the walk was animated
    virtual void animate(float dt);
    void mark_pose() const { Mowstead::pose_mark(body_id); } // call it after turning joints by hand
    void show_load(bool shown);                              // shows or hides the stack with the goods on it
    std::vector<UnderWay> under_way() const override { return taken(stack->items); }

    // ---- staff
    String staff_id;      // "": not staff. Set before `make_staff`; the experience is World::staff[staff_id]
    int level = 1;        // 1 to 10
    float base_speed = 0; // m/s at level 1
    int base_cap = 0;     // goods at level 1; 0: carries nothing
    int carry_bonus = 0;
    Label3D *level_badge = nullptr;

    void make_staff(float speed, int capacity);
    void work_done(int points = 1);
    void set_carry_bonus(int bonus);
    void _staff_apply(bool celebrate);
    int _cap() const;
    static int staff_level(int64_t experience);

    // ---- the staff's day
    std::unique_ptr<StaffDay> sched_state; // used only by FarmSchedule; null before its first tick
    bool cover = false;                    // stands in for a colleague: walks faster and carries twice as much
    Label3D *cover_badge = nullptr;

    bool rest_tick(float dt) { return rest_step(dt); } // true: on a break, skip the work
    bool rest_due(float elapsed_s) override;
    virtual bool can_break() { return true; } // false only delays a break by some seconds
    virtual bool on_call() { return false; }  // needed at work: no break begins, and one that has begun is cut short
    virtual void left_work() {}               // called when a break begins: release everything booked or claimed
    virtual bool quiet() { return false; }    // so little to do that there is time for a coffee
    void set_cover(bool on);

protected:
    static void _bind_methods();

private:
    Array hd_parts, hd_knees, hd_elbows; // the joints as Models::animate_hd takes them

    void _fit_stack();
};
