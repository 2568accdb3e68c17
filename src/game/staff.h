#pragma once

#include "src/farm_hauler.h"
#include "src/farm_shop.h"
#include "src/game/walker.h"

class World;

// The two simple kinds of staff; a brain decides what each one does. The builder sets the members and `staff_id` before
// `add_child`. Source: people/staff.cpp.

// Harvests a field and carries the crop to its pallet.
class Worker : public Walker {
    GDCLASS(Worker, Walker)

public:
    FieldCore *field = nullptr;
    PileCore *pallet = nullptr;
    Vector3 spot; // where the worker unloads
    String kind = "egg";

    Ref<WorkerBrain> brain;
    CPUParticles3D *puff = nullptr;

    void _ready() override;
    bool can_break() override;
    bool quiet() override;
    Object *new_item();

protected:
    static void _bind_methods();
};

// Carries goods between zones.
class Hauler : public Walker {
    GDCLASS(Hauler, Walker)

public:
    World *world = nullptr;
    Array kinds;
    String dst_group; // the stations that get the goods; "@feed": the troughs

    Ref<HaulerBrain> brain;

    static String role(const String &dst_group); // "feed", "loader", "seller" or "machine"
    static Dictionary look(const String &dst_group);

    void _ready() override;
    bool can_break() override;
    bool quiet() override;
    bool on_call() override;
    void left_work() override;

protected:
    static void _bind_methods() {}
};
