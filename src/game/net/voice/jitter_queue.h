#pragma once

#include <godot_cpp/variant/variant.hpp>

#include <optional>
#include <vector>

using namespace godot;

// One speaker's packets on their way to the loudspeaker. The queue puts them in order, waits a moment for a missing one
// and then goes on without it. Speech comes in bursts; each one starts a little late, so that some packets are in
// reserve. Times are seconds.
class JitterQueue {
public:
    struct Turn {
        PackedByteArray packet;
        bool after_loss; // packets before this one are missing
    };

    bool put(const PackedByteArray &packet, float now); // false: the packet has come too late and is dropped
    std::optional<Turn> take(float now);                // empty if no packet is due
    void clear() { waiting.clear(); }

private:
    std::vector<PackedByteArray> waiting; // the earliest first
    bool in_burst = false;
    uint16_t next = 0; // the sequence number that is due next, during a burst
    float first_put = 0, last_put = 0, last_taken = 0;

    bool _burst_runs(float now);
};
