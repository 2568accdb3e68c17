#pragma once

// Reminders that a phone shows while the game is closed. Everywhere else these do nothing.
namespace Notify {

void ask();                   // for the permission, once in an installation
void arm(int unopened_gifts); // the player leaves his own farm
void disarm();

} // namespace Notify
