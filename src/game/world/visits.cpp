#include "src/game/world.h"

#include "src/game/money.h"
#include "src/game/player.h"
#include "src/game/trade_home.h"

// Nobody else can come yet, so there is no figure to keep in step.
void World::_ghost_tick(float dt) {}

void World::_visit_start() {
    player->money_stack->sync(TradeHome::money());
    guide_arrow->set_visible(false);
    guide_pointer->set_visible(false);
}

void World::leave_visit() { emit_signal("go_home"); }

void World::snap_camera() {
    cam_target = player->get_position();
    focus_time = 0;
}
