#pragma once

#include "src/farm_items.h"

// A place where goods are handed over; all that it does is the core's. The world holds every zone in its `zones`.
class Zone : public ZoneCore {
    GDCLASS(Zone, ZoneCore)

protected:
    static void _bind_methods() {}
};
