#pragma once

// Whether somebody is there: the window has the focus, and the player has pressed something or walked in the last two
// minutes. The bot always counts. No threat to the farm begins while nobody is there, but one that has begun runs on:
// otherwise it would wait for the player's return. A yard that gets no medicine meanwhile loses no level, though.
// Source: hud/messages/attention.cpp.
bool is_attended();

// The same, but for the last ten seconds. Tips and questions wait until somebody is there to read them.
bool is_read();
