#pragma once

#include <godot_cpp/classes/node.hpp>

class VoiceChat;

using namespace godot;

// The session with the other players' farms.
// Signal "avatar_ready" (hash): a photo has arrived and is stored.
// Signal "visit_ready" (peer, farm): the record of a friend's farm has arrived.
class Net : public Node {
    GDCLASS(Net, Node)

public:
    static Net *inst;
    VoiceChat *voice = nullptr;

    bool in_game() const; // hosts, has joined or is coming back

protected:
    static void _bind_methods();
};
