// The HUD of somebody who plays alone and without the web service: no room, no visit, no message and no line to lose.
// No button leads to these screens (see features.h).

#include "src/game/hud.h"

void Hud::_show_friends() {}
void Hud::_friends_tick(float dt) {}
void Hud::_friends_closed() {}

Color Hud::room_color(int peer) { return ROOM_COLORS()[std::abs(int64_t(peer)) % ROOM_COLORS().size()]; }
void Hud::_build_room() {}
void Hud::_room_tick(float dt) {}

void Hud::show_visit(const String &name, const Callable &on_home, const Callable &on_follow, const Callable &on_trade) {
}
void Hud::set_follow(bool on) { following = on; }
void Hud::_link_tick() {}
void Hud::open_trade(int, const String &) {}
void Hud::show_room(int) {}
