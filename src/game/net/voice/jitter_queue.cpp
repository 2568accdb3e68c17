#include "src/game/net/voice/jitter_queue.h"

#include "src/game/net/voice/codec.h"

#include <algorithm>

using voice_packet::sequence;

static constexpr size_t START_PACKETS = 2, MOST_PACKETS = 8;
static constexpr float START_AFTER_S = 0.12f; // a burst starts after this time even with a single packet
static constexpr float WAIT_S = 0.045f;       // how long to wait for a missing packet
static constexpr float BURST_ENDS_S = 0.35f;  // a burst ends this long after its last packet

// The sequence numbers wrap: 65535 comes before 0.
static bool is_before(uint16_t a, uint16_t b) { return int16_t(a - b) < 0; }

bool JitterQueue::put(const PackedByteArray &packet, float now) {
    if (waiting.empty() && now - last_put > BURST_ENDS_S) in_burst = false;
    last_put = now;
    const uint16_t number = sequence(packet);
    if (in_burst && is_before(number, next)) return false;
    if (std::ranges::find(waiting, number, sequence) != waiting.end()) return true;

    if (waiting.empty()) first_put = now;
    const auto is_later = [number](const PackedByteArray &other) { return is_before(number, sequence(other)); };
    waiting.insert(std::ranges::find_if(waiting, is_later), packet);
    if (waiting.size() > MOST_PACKETS) {
        waiting.erase(waiting.begin());
        next = sequence(waiting.front());
    }
    return true;
}

bool JitterQueue::_burst_runs(float now) {
    if (in_burst) return true;
    if (waiting.size() < START_PACKETS && now - first_put <= START_AFTER_S) return false;
    next = sequence(waiting.front());
    return in_burst = true;
}

std::optional<JitterQueue::Turn> JitterQueue::take(float now) {
    if (waiting.empty() || !_burst_runs(now)) return std::nullopt;
    const Turn turn{waiting.front(), sequence(waiting.front()) != next};
    if (turn.after_loss && now - last_taken <= WAIT_S) return std::nullopt;
    waiting.erase(waiting.begin());
    next = uint16_t(sequence(turn.packet) + 1);
    last_taken = now;
    return turn;
}
