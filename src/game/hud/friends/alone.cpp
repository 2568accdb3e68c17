// The HUD of somebody who plays alone and without the web service: no room, no visit, no message and no line to lose.

#include "src/game/avatar_view.h"
#include "src/game/hud.h"


Color Hud::room_color(int peer) { return ROOM_COLORS()[std::abs(int64_t(peer)) % ROOM_COLORS().size()]; }
void Hud::_build_room() {}
void Hud::_room_tick(float dt) {}

AvatarView *Hud::_room_avatar(int peer, float size) {
    AvatarView *picture = memnew(AvatarView);
    picture->setup("", "", room_color(peer), peer);
    picture->set_custom_minimum_size(Vector2(size, size));
    return picture;
}
String Hud::_ping_text(int) { return "RECONNECTING..."; }
void Hud::_fill_room() {}
