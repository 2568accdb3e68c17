#pragma once

#include <godot_cpp/classes/node.hpp>

class World;

using namespace godot;

// Messages, rewards and the leaderboard from the web service. Source: web/offline.cpp, for which nobody answers.
class FarmInbox : public Node {
    GDCLASS(FarmInbox, Node)

public:
    World *world = nullptr;
    Dictionary board;        // "today", "rich", "rank_today", "rank_rich"; empty without a connection
    bool board_busy = false; // an answer is awaited

    void ask_board();

protected:
    static void _bind_methods() {}
};
