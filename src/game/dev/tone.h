#pragma once

#include <optional>
#include <vector>

namespace godot {
class Node;
}

using namespace godot;

// Measuring the voices' way on machines without a microphone or a loudspeaker.

// As if the microphone heard it. The player must have talked before, or there is no bus for it.
void sound_tone(Node *parent, double hz, double seconds);

// Listens to what the other players' voices play, from now on.
class ToneMeter {
public:
    struct Tone {
        double hz;
        double began_s_ago;
    };

    ToneMeter();
    std::optional<Tone> heard(); // ask in every frame; none until a fifth of a second of sound has come

private:
    std::vector<float> sound; // from its start on
};
