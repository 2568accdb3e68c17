#include "src/game/net/voice/codec.h"
#include "src/game/voice.h"

#include <godot_cpp/classes/audio_server.hpp>
#include <godot_cpp/classes/time.hpp>

#include <algorithm>

static constexpr double PACKET_S = double(voice_packet::SAMPLES) / voice_packet::RATE;
static constexpr int BENCH_RATE = 48000;

void VoiceChat::test_start() {
    counts = Counts();
    talk(true);
}

String VoiceChat::test_stop() {
    talk(false);
    return test_report();
}

String VoiceChat::test_report() const {
    const double encode_ms = double(counts.encode_us) / 1000, decode_ms = double(counts.decode_us) / 1000;
    const double sound_s = counts.encoded * PACKET_S;
    return vformat("sent=%d recv=%d played=%d late=%d lost=%d", counts.sent, counts.received, counts.played,
                   counts.late, counts.lost) +
           vformat(" enc=%.1fms for %.1fs audio (%.2f%% cpu)", encode_ms, sound_s,
                   encode_ms / 10 / std::max(sound_s, 0.001)) +
           vformat(" dec=%.1fms for %d frames (%.3fms/frame)", decode_ms, counts.played,
                   decode_ms / std::max(counts.played, 1)) +
           vformat(" mic=%s rate=%d", capturing(), int(AudioServer::get_singleton()->get_mix_rate()));
}

static int64_t microseconds_of(const std::function<void()> &work) {
    const uint64_t began = Time::get_singleton()->get_ticks_usec();
    work();
    return int64_t(Time::get_singleton()->get_ticks_usec() - began);
}

static PackedByteArray last_packet_of(const PackedVector2Array &sound) {
    VoiceEncoder encoder(BENCH_RATE);
    PackedByteArray packet;
    encoder.encode(sound, [&] { packet = encoder.packet(0); });
    return packet;
}

static float through_codec(float share_of_full_scale) {
    PackedVector2Array sound;
    sound.resize(BENCH_RATE);
    sound.fill(Vector2(share_of_full_scale / VoiceEncoder::GAIN, 0));
    voice_packet::decode(last_packet_of(sound), sound);
    return sound[0].x;
}

String VoiceChat::bench() {
    PackedVector2Array tone, heard;
    for (int i = 0; i < BENCH_RATE; i++) tone.push_back(Vector2(1, 1) * 0.3f * std::sin(0.05f * float(i)));
    PackedByteArray packet;
    const int64_t encode_us = microseconds_of([&] { packet = last_packet_of(tone); });
    const int64_t decode_us = microseconds_of([&] {
        for (int i = 0; i < voice_packet::RATE / voice_packet::SAMPLES; i++) voice_packet::decode(packet, heard);
    });
    return vformat("encode 1 s (48k -> 16k mu-law) %d us, decode 1 s (25 frames) %d us, 0.3 -> %.3f, %s", encode_us,
                   decode_us, through_codec(0.3f), heard[0]);
}
