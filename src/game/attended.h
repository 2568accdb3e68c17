#pragma once

// Whoever watches is there: the window has the focus, and somebody has pressed something or walked in the last two
// minutes; the bot counts too. Nothing that threatens the farm begins while nobody is there. What has begun takes its
// course and asks no more, or it would stand still until he is back. Source: hud/messages/attention.cpp.
bool is_attended();

// The same for the last ten seconds: what wants to be read or answered waits for him.
bool is_read();
