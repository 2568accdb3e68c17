#pragma once

#include "src/farm_items.h"

// A place where goods are handed over; ZoneCore does all the work. The world holds every zone in its `zones`.
class Zone : public ZoneCore {
    GDCLASS(Zone, ZoneCore)

public:
    enum Holder { STATION, STALL, TRUCK } holder = STATION; // where its pile is; goods on a truck count as sold

protected:
    static void _bind_methods() {}
};
