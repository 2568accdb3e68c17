#pragma once

// Whether somebody is there: the window has the focus, and the player has pressed something or walked in the last two
// minutes. The bot always counts as there. No threat to the farm begins while nobody is there, but one that has begun
// runs on: if it paused, it would only wait for the player to return. A sick yard that gets no medicine in that time
// loses no level, though.
// Source: hud/messages/attention.cpp.
bool is_attended();

// The same, but with ten seconds in place of two minutes. Tips and questions wait until somebody is there to read them.
bool is_read();
