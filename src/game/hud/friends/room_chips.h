#pragma once

namespace godot {
class Button;
class Control;
} // namespace godot
class Hud;

using namespace godot;

// The pieces of the room bar.
namespace room_chip {

Button *member(Hud &hud, int peer); // with badges, and the tools that this player may use
Button *more(Hud &hud, int hidden);
void put_leave(Hud &hud, Control *bar);

// These add buttons to a member's chip.
void put_chat_badge(Hud &hud, Button *chip, int peer); // only if there are unread private messages
void put_go_to(Hud &hud, Button *chip, int peer);
void put_host_tools(Hud &hud, Button *chip, int peer, bool with_go_to);

} // namespace room_chip
