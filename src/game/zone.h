#pragma once

#include "src/farm_items.h"

// A place where goods are handed over; all that it does is the core's. The world holds every zone in its `zones`.
class Zone : public ZoneCore {
    GDCLASS(Zone, ZoneCore)

public:
    enum Holder { STATION, STALL, TRUCK } holder = STATION; // of its pile; what lies on a truck is as good as sold

protected:
    static void _bind_methods() {}
};
