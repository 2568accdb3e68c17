#pragma once

#include <godot_cpp/classes/node.hpp>

using namespace godot;

// The sound manager: everything heard goes through it.
class Sfx : public Node {
    GDCLASS(Sfx, Node)

public:
    static Sfx *inst;

    // Once, without a place. Negative jitter and gap: as the catalogue says.
    void play(const String &id, double pitch_jitter = -1, double min_gap = -1, double vol_db = 0);

protected:
    static void _bind_methods() {}
};
