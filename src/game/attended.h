#pragma once

// The window has the focus, and somebody has pressed something or walked in the last seconds; the bot counts too. While
// nobody is there, nothing that threatens the farm begins or takes anything, and what wants an answer waits.
// Source: hud/messages/attention.cpp.
bool is_attended();
