#include "src/game/world.h"

World *World::building = nullptr;
int World::visit_peer = 0;

World::~World() {
    if (building == this) building = nullptr;
}

void World::_bind_methods() {
    for (const char *name : {"go_menu", "go_reload", "built", "go_home"}) ADD_SIGNAL(MethodInfo(name));
}
