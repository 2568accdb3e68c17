#pragma once

class World;

// Reminders that a phone shows while the game is closed. Everywhere else these do nothing.
// Source: shell/notifications.cpp.
namespace Notify {

void ask();                   // asks for the permission, once per installation
void arm(const World *world); // call it when the game goes to the background; null: no reminders
void disarm();

} // namespace Notify
