#include "src/game/net/voice/codec.h"

#include "src/game/voice.h"

#include <algorithm>
#include <bit>
#include <cmath>

using voice_packet::SAMPLES;

static constexpr int SEQUENCE_AT = 4, LEVEL_AT = 6, SOUND_AT = 8; // offsets in the packet, in bytes
static_assert(SOUND_AT + SAMPLES == VoiceChat::PACKET_BYTES);

static constexpr int FULL_SCALE = 8192; // mu-law takes samples of 14 bits: from -FULL_SCALE to FULL_SCALE - 1
static constexpr float LEVEL_SCALE = 1020;
static constexpr int LOUD_FROM = 8; // a packet is loud if its level byte is at least this

// ---- G.711, on samples of 16 bits

static constexpr int BIAS = 132, CLIP = 32635;

static constexpr uint8_t mulaw_of(int sample) {
    const unsigned magnitude = unsigned(std::min(sample < 0 ? -sample : sample, CLIP) + BIAS);
    const unsigned exponent = unsigned(std::bit_width(magnitude)) - 8;
    const unsigned mantissa = magnitude >> (exponent + 3) & 0x0f;
    return uint8_t(~((sample < 0 ? 0x80u : 0) | exponent << 4 | mantissa));
}

static constexpr int sample_of(uint8_t mulaw) {
    const int bits = uint8_t(~mulaw);
    const int magnitude = ((((bits & 0x0f) << 3) + BIAS) << (bits >> 4 & 7)) - BIAS;
    return bits & 0x80 ? -magnitude : magnitude;
}

static constexpr auto ENCODED = [] {
    std::array<uint8_t, 2 * FULL_SCALE> table{};
    for (size_t i = 0; i < table.size(); i++) table[i] = mulaw_of(4 * (int(i) - FULL_SCALE));
    return table;
}();

static constexpr auto DECODED = [] {
    std::array<float, 256> table{};
    for (size_t i = 0; i < table.size(); i++) table[i] = float(sample_of(uint8_t(i))) / 32768;
    return table;
}();

// ---- Reading

uint16_t voice_packet::sequence(const PackedByteArray &packet) { return uint16_t(packet.decode_u16(SEQUENCE_AT)); }

bool voice_packet::is_loud(const PackedByteArray &packet) { return packet[LEVEL_AT] >= LOUD_FROM; }

void voice_packet::decode(const PackedByteArray &packet, PackedVector2Array &frames) {
    frames.resize(SAMPLES);
    std::transform(packet.ptr() + SOUND_AT, packet.ptr() + SOUND_AT + SAMPLES, frames.ptrw(),
                   [](uint8_t mulaw) { return Vector2(DECODED[mulaw], DECODED[mulaw]); });
}

// ---- Writing

void VoiceEncoder::encode(const PackedVector2Array &frames, const std::function<void()> &on_full) {
    const Vector2 *sound = frames.ptr();
    const double count = double(frames.size());
    for (; position < count; position += step) {
        const size_t at = size_t(position), next = std::min(at + 1, size_t(frames.size()) - 1);
        const float heard = std::lerp(sound[at].x, sound[next].x, float(position - double(at)));
        const float scaled = heard * ((FULL_SCALE - 1) * GAIN);
        const int sample = int(std::clamp<float>(scaled, -FULL_SCALE, FULL_SCALE - 1));
        samples[filled++] = ENCODED[size_t(sample + FULL_SCALE)];
        magnitudes += std::abs(sample);
        if (filled < samples.size()) continue;
        on_full();
        filled = 0;
        magnitudes = 0;
    }
    position -= count;
}

float VoiceEncoder::level() const { return float(magnitudes) / SAMPLES / FULL_SCALE; }

PackedByteArray VoiceEncoder::packet(uint16_t sequence) const {
    PackedByteArray made;
    made.resize(VoiceChat::PACKET_BYTES);
    made.fill(0);
    made.encode_u16(SEQUENCE_AT, sequence);
    made.encode_u8(LEVEL_AT, std::min(int(level() * LEVEL_SCALE), 255));
    std::ranges::copy(samples, made.ptrw() + SOUND_AT);
    return made;
}
