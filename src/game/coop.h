#pragma once

#include <godot_cpp/classes/node.hpp>

class World;

using namespace godot;

// The rewards for farming together, a child of the session. Source: team/alone.cpp.
class FarmCoop : public Node {
    GDCLASS(FarmCoop, Node)

public:
    bool unlocked(const String &id) const;  // "statue", "friend", "captain", "badge": earned, and kept for good
    void apply_unlocks(World *world) const; // the outfits that were earned become owned
    static String _mul_text(float factor);  // "1.5", "2"

protected:
    static void _bind_methods() {}
};
