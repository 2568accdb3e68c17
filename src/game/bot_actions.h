#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/array.hpp>

using namespace godot;

class World;

// Under --autoplay, does what a player does in the menus, by the same calls, and logs each step as "SOWBROOK BOT".
// The world itself does the walking (dev/autoplay.cpp). Source: dev/bot_actions.cpp.
class BotActions : public Node {
    GDCLASS(BotActions, Node)

public:
    World *world = nullptr;
    static int step, moves_done; // kept for the whole run: moving a building rebuilds the farm, with a new bot

    static const Array &ACTIONS(); // their names, in the order in which they take turns
    void _process(double delta) override;
    String _do(const String &action); // returns the outcome, for the log

protected:
    static void _bind_methods() {}

private:
    float action_in_s = 20, report_in_s = 5, upkeep_in_s = 8;
};
