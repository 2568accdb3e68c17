#pragma once

#include <godot_cpp/variant/variant.hpp>

#include <array>
#include <functional>

using namespace godot;

// A packet of speech: the speaker's peer id (4 bytes), a sequence number (2), the level (1), a zero, and 40 ms of sound
// at 16 kHz in G.711 mu-law, one byte per sample. Numbers are little-endian.
namespace voice_packet {

constexpr int RATE = 16000;  // samples per second
constexpr int SAMPLES = 640; // in one packet

uint16_t sequence(const PackedByteArray &packet);
bool is_loud(const PackedByteArray &packet); // loud enough to show that somebody is speaking
void decode(const PackedByteArray &packet, PackedVector2Array &frames);

} // namespace voice_packet

// Turns the mixer's sound into packets. It drops what lies between two samples, so a low-pass filter must come first.
class VoiceEncoder {
public:
    static constexpr float GAIN = 1.6f; // microphones are quiet

    explicit VoiceEncoder(double mix_rate) : step(mix_rate / voice_packet::RATE) {}

    // Takes blocks of any size and calls `on_full` for each full packet; level() and packet() are valid only during
    // that call.
    void encode(const PackedVector2Array &frames, const std::function<void()> &on_full);
    float level() const; // mean magnitude, 0 to 1
    PackedByteArray packet(uint16_t sequence) const;

private:
    double step;         // the mixer's frames per sample of a packet
    double position = 0; // of the next sample to pick, in frames from the start of the next block
    std::array<uint8_t, voice_packet::SAMPLES> samples{};
    size_t filled = 0;
    int magnitudes = 0;
};
