#include "src/game/world.h"

#include "src/game/achievements.h"
#include "src/game/missions.h"

#include <godot_cpp/classes/environment.hpp>

World *World::building = nullptr;
int World::visit_peer = 0;

World::World() = default;

World::~World() {
    if (building == this) building = nullptr;
}

void World::_notification(int what) {}
void World::_process(double delta) {}

void World::_bind_methods() {
    for (const char *name : {"go_menu", "go_reload", "built", "go_home"}) ADD_SIGNAL(MethodInfo(name));
}
