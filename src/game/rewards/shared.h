#pragma once

#include <godot_cpp/variant/variant.hpp>

class World;

using namespace godot;

// Shared by the classes that give rewards.
namespace Rewards {

// Height above the player, in metres, from which money flies into their stack.
inline constexpr float SMALL_FROM = 2.5f, BIG_FROM = 3;
// Once the farm has this many levels in all, missions and tasks grow only with its income.
inline constexpr int MOST_LEVELS = 250;

void pay(World *world, int64_t amount, float from_height);
bool counts_now(World *world);       // true on the player's own farm while it is running
double real_seconds(double elapsed); // converts game time to real time
int64_t to_tens(double amount);

// Missions and daily tasks are both {type, kind, goal, have, done}.
Dictionary new_task(const char *type, int64_t goal, const String &kind = String());
Array goods_to_sell(const World *world);                      // the kinds that a task may ask for
bool can_be_done(const World *world, const Dictionary &task); // in the present state of the farm
bool is_open_for(const Dictionary &task, const String &type, const String &kind);
bool advance(Dictionary &task, int64_t n); // true: the task has just been finished
Array saved_tasks(const Variant &saved);   // copies of the valid tasks

} // namespace Rewards
