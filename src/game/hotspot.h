#pragma once

#include <godot_cpp/classes/node.hpp>

using namespace godot;

// Pairs phones through a hotspot where there is no shared network. Signal "changed". Source: net/alone.cpp.
class Hotspot : public Node {
    GDCLASS(Hotspot, Node)

public:
    enum State { IDLE, STARTING, HOSTING, SCANNING, JOINING, JOINED };

    static Hotspot *inst; // null where the project has none
    State state = IDLE;

protected:
    static void _bind_methods();
};
