#include "src/game/security.h"

#include "src/game/hud.h"
#include "src/game/net.h"
#include "src/game/world.h"

void FarmSecurity::ask_follow(int peer) {
    const String name = Net::inst->name_of(peer);
    if (refused.has(peer)) return world->hud->toast(vformat("%s'S GUARD SAID NO", name), Hud::TOAST_WARNING);
    if (pending.has(peer)) return;
    pending[peer] = true;
    Net::inst->ask_follow(peer);
    world->hud->toast(vformat("ASKING %s...", name));
}
