#pragma once

#include "src/game/walker.h"

#include <godot_cpp/classes/multi_mesh.hpp>

class WaterWorker;
class World;

// The farm's water: a tank beside every station that uses water, the lake behind the farm, and the carriers between the
// two. None of this is saved: a farm loads with full tanks. Sources: upkeep/water/.
//
// A tank is a Dictionary, shared by `tanks`, the station's metadata "water" and the tank's carrier. Water is counted in
// cans.
//   "node"      the station                 "kind"   "field", "trees", "animals", "machine", "kitchen" or "ahwa"
//   "cap", "level"                          "reserved"  what carriers have promised to bring
//   "at"        where the carrier stands    "title"  the station's, "" when it has none
//   "dry_t"     seconds it has been empty   "label", "shown"  its Label3D and the percentage on it
class FarmWater : public Node {
    GDCLASS(FarmWater, Node)

public:
    World *world = nullptr;

    // --- supply.cpp: tanks, what drains them and who fills them.
    Array tanks;
    Array workers; // of WaterWorker, in the order of hiring

    static void use(Node *station, float cans); // nothing happens to a station without a tank
    static bool dry(const Node *station);
    static float room(const Dictionary &tank); // cans that still fit besides the promised ones; may be negative
    static void _show(Dictionary tank);        // updates the text on the tank's label

    void _ready() override;
    void _process(double delta) override;
    bool wants_more() const { return need_t > 0; } // the farm offers another carrier for hire
    // "low": how many tanks run low, "dry": those that have been empty for a while, "total": how many there are
    Dictionary shortage() const;
    Dictionary pick(const Vector3 &from, float cans) const; // the tank to fill next; empty: none
    void add_worker(const String &staff_id, const Vector3 &pos);
    int worker_count() const;
    void _scan();
    void _consume(float dt);

    // --- lake.cpp: the lake with a jetty for each area, and the barrels that show where the tanks are.
    Node3D *lake = nullptr;
    float x_lo = 0, x_hi = 0; // x of its two ends
    Ref<MultiMesh> barrels;

    static Node3D *barrel_model();
    static Node3D *jetty_model();
    static Vector3 barrel_at(const Dictionary &tank);
    void build_lake();              // makes the lake as long as the open areas; does nothing if it already is
    Vector3 shore(float x) const;   // where cans are filled for a tank at x
    Vector3 idle_spot(int i) const; // where carrier i waits

    // --- carrier.cpp
    static const Dictionary &WORKER_LOOK();

protected:
    static void _bind_methods() {}

private:
    float scan_t = 0, use_t = 0, log_t = 30; // countdowns, seconds
    float toast_t = 0;                       // until the next warning is allowed
    float need_t = 0;                        // for how long another carrier is still on offer
    std::vector<float> jetties;              // x of each

    Dictionary _consumers() const;
    void _add_tank(Node3D *station, const String &kind);
    String _title(const Node *station) const;
    void _update_demand();
    void _count_dry_time(Dictionary tank, float dt);
    void _log_status() const;

    void _make_barrels();
    void _place_barrels();
};

// Staff: fills cans at the lake and pours them into the tank that needs them most. Source: upkeep/water/carrier.cpp.
class WaterWorker : public Walker {
    GDCLASS(WaterWorker, Walker)

public:
    enum State { IDLE, TO_LAKE, FILLING, TO_TANK, POURING };

    FarmWater *manager = nullptr;
    State state = IDLE;
    Dictionary target; // the tank to serve; empty: none
    int promised = 0;  // this carrier's share of the target's "reserved"

    void _ready() override;
    void _process(double delta) override;
    void _exit_tree() override;
    bool can_break() override { return state == IDLE; }
    bool quiet() override { return state == IDLE && target.is_empty(); }
    void left_work() override;
    bool resting() const; // indoors, on a break
    int cans() const;
    std::vector<UnderWay> under_way() const override { return {}; } // cans aren't goods

protected:
    static void _bind_methods() {}

private:
    float wait_t = 0, check_t = 0; // countdowns, seconds

    void _enter(State next);
    void _lean(float pitch, float floor_y, float share);
    void _plan();
    void _wait_by_lake();
    void _fill(float dt);
    void _go_tank();
    void _approach(float dt);
    void _pour(float dt);
    void _pour_can();
    void _promise(int n);
    void _aim(const Dictionary &tank, int n);
    void _release();
    bool _target_stands() const;
    void _walk(const Vector3 &to);
};
