#pragma once

#include "src/farm_belts.h"

using namespace godot;

// The look of a belt from a pile to a zone; ConveyorCore does the carrying. Source: goods/conveyor.cpp.
class Conveyor : public ConveyorCore, public Carrier {
    GDCLASS(Conveyor, ConveyorCore)

public:
    Array points; // Vector3 on the farm, in carrying order; set before it enters the tree

    void _ready() override;
    std::vector<UnderWay> under_way() const override { return taken(items); }

protected:
    static void _bind_methods() {}
};
