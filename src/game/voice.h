#pragma once

#include <godot_cpp/classes/node.hpp>

using namespace godot;

// Talking to the other players, a child of the session.
class VoiceChat : public Node {
    GDCLASS(VoiceChat, Node)

public:
    bool speaking(int peer) const; // now

protected:
    static void _bind_methods() {}
};
