#pragma once

#include <godot_cpp/variant/variant.hpp>

#include <optional>
#include <vector>

using namespace godot;

// One speaker's packets on their way to the loudspeaker. It puts them in order, waits a moment for one that is missing
// and then goes on without it. Speech comes in bursts; each starts with a little in hand. Times are seconds.
class JitterQueue {
public:
    struct Turn {
        PackedByteArray packet;
        bool after_loss; // some before it never came
    };

    bool put(const PackedByteArray &packet, float now); // false: too late, its turn is over
    std::optional<Turn> take(float now);                // none: nothing is due
    void clear() { waiting.clear(); }

private:
    std::vector<PackedByteArray> waiting; // the earliest first
    bool in_burst = false;
    uint16_t next = 0; // sequence number, in a burst
    float first_put = 0, last_put = 0, last_taken = 0;

    bool _burst_runs(float now);
};
