#pragma once

// Whether somebody is at the game: the window has the focus, and the player has pressed something or walked in the last
// two minutes; the bot counts too. Nothing that threatens the farm starts while nobody is there. A threat that has
// started runs on, or it would stand still until the player is back; but animals that get no medicine then cost no
// level. Source: hud/messages/attention.cpp.
bool is_attended();

// The same for the last ten seconds. Tips and questions wait until somebody is there to read them.
bool is_read();
