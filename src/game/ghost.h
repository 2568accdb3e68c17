#pragma once

#include "src/game/walker.h"

class World;

// Another player's figure on the farm that is shown. Alone there are none.
class Ghost : public Walker {
    GDCLASS(Ghost, Walker)

public:
    World *world = nullptr;
    int peer = 0;
    Vector3 offset; // from his farm's frame to ours

protected:
    static void _bind_methods() {}
};
