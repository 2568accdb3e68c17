#pragma once

// Traders' trucks and belts, which move goods without workers. Sources: truck_core.cpp, conveyor_core.cpp.

#include "src/farm_items.h"

// A trader's truck: comes, waits for its order, leaves.
class TruckCore : public Node3D {
    GDCLASS(TruckCore, Node3D)

public:
    enum State { AWAY, ARRIVE, WAIT, LEAVE };
    struct Need {
        String kind;
        int n;
    };
    // The longer the trader waits, the less they pay. Each stretch of the wait ends at `ends` times the order's
    // `good_time`.
    enum Patience { FAST, FAIR, LATE };
    struct Stretch {
        float ends, pays; // `pays`: share of the price
    };
    static constexpr Stretch PATIENCE[] = {{1, 1}, {1.6f, 0.75f}, {4, 0.5f}};

    int state = AWAY;
    Dictionary order;
    float t = 4.0f; // seconds until the next truck
    float elapsed = 0;
    float good_time = 30.0f;
    bool hurried = false;
    Patience leaves_after = LATE; // the truck leaves at the end of this stretch
    PileCore *bed = nullptr;
    float idle_t = 0;
    float board_t = 0;
    std::vector<Need> need_list;

    void core_join(PileCore *bed);
    void order_changed();
    Patience patience() const;
    float speed_mult() const { return PATIENCE[patience()].pays; }
    bool loaded() const;

    CORE_FIELD(int, state)
    CORE_FIELD(Dictionary, order)
    CORE_FIELD(float, t)
    CORE_FIELD(float, elapsed)
    CORE_FIELD(float, good_time)
    CORE_FIELD(bool, hurried)

    void _process(double delta) override;

protected:
    static void _bind_methods();

private:
    void turn(float dt, bool near);
};

// Carries goods from a pile to a zone along a line of points.
class ConveyorCore : public Node3D {
    GDCLASS(ConveyorCore, Node3D)

public:
    PileCore *src = nullptr;
    Ref<ZoneCore> dst;
    Array kinds; // in order of preference
    float speed = 2.0f;
    float spacing = 0.75f;
    float height = 0.12f;
    float force_after = -1.0f; // seconds until a good is delivered even to a full target; negative: never
    Object *sfx = nullptr;
    float wait = 0;
    float idle_t = 0;
    float length = 0;
    Goods items; // the one nearest the belt's end comes first
    std::vector<float> distances;
    std::vector<Vector3> points;
    std::vector<float> segments;

    void core_join(const Array &points, Object *sfx);
    Vector3 pos_at(float d) const;
    int in_transit(const String &kind) const;

    void set_src(PileCore *v) { src = v; }
    PileCore *get_src() const { return src; }
    CORE_FIELD(Ref<ZoneCore>, dst)
    CORE_FIELD(Array, kinds)
    CORE_FIELD(float, speed)
    CORE_FIELD(float, spacing)
    CORE_FIELD(float, height)
    CORE_FIELD(float, force_after)

    void _process(double delta) override;

protected:
    static void _bind_methods();

private:
    bool ends_seen(float margin) const;
    void advance(float dt);
    void deliver(float dt);
    void feed();
};
