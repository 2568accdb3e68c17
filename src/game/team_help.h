#pragma once

#include <godot_cpp/classes/node.hpp>

class World;

using namespace godot;

// Offers to send a teammate what his farm is short of. Alone there is nobody to help.
class TeamHelp : public Node {
    GDCLASS(TeamHelp, Node)

public:
    World *world = nullptr;

protected:
    static void _bind_methods() {}
};
