#include "tests/engine/answers/ask.h"

#include <godot_cpp/classes/audio_effect_capture.hpp>
#include <godot_cpp/classes/audio_server.hpp>
#include <godot_cpp/classes/audio_stream_generator.hpp>
#include <godot_cpp/classes/audio_stream_generator_playback.hpp>
#include <godot_cpp/classes/audio_stream_player.hpp>
#include <godot_cpp/classes/audio_stream_player3d.hpp>

Questions ask_sounds(Node *here) {
    Ref<AudioStreamGenerator> voice, other;
    voice.instantiate();
    other.instantiate();
    voice->set_mix_rate(16000);
    voice->set_buffer_length(0.5);

    about("A player");
    AudioStreamPlayer *player = memnew(AudioStreamPlayer);
    ASK((player->play(), player->is_playing()));
    player->set_stream(voice);
    ASK((player->play(), player->is_playing()));
    here->add_child(player);
    ASK(player->is_playing());
    ASK((player->play(), player->is_playing()));
    ASK((player->set_stream(voice), player->is_playing()));
    ASK((player->play(), player->set_stream(other), player->is_playing()));
    ASK((player->play(), player->stop(), player->is_playing()));
    player->play();
    here->remove_child(player);
    ASK(player->is_playing());
    here->add_child(player);
    ASK_DIFFERS("false", "the game's players never leave the tree while they play", player->is_playing());
    ASK((player->set_pitch_scale(0), player->get_pitch_scale() > 0));
    ASK((player->set_volume_db(-200), player->get_volume_db()));
    player->set_stream(Ref<AudioStream>());
    ASK((player->play(), player->is_playing()));
    ASK(player->get_stream_playback().is_null());

    about("A voice");
    player->set_stream(voice);
    player->play();
    const Ref<AudioStreamGeneratorPlayback> playback = player->get_stream_playback();
    ASK(playback.is_valid());
    ASK(playback->can_push_buffer(640));
    ASK(playback->can_push_buffer(100000));
    PackedVector2Array block;
    block.resize(640);
    ASK(playback->push_buffer(block));
    memdelete(player);

    about("A player with a place");
    AudioStreamPlayer3D *placed = memnew(AudioStreamPlayer3D);
    placed->set_stream(voice);
    ASK((placed->play(), placed->is_playing()));
    here->add_child(placed);
    ASK((placed->play(), placed->is_playing()));
    ASK((placed->stop(), placed->is_playing()));
    ASK((placed->play(), placed->set_stream(other), placed->is_playing()));
    memdelete(placed);

    about("Buses");
    AudioServer *server = AudioServer::get_singleton();
    ASK(server->get_bus_count());
    ASK(server->get_bus_index("none"));
    server->add_bus();
    server->set_bus_name(1, "Music");
    ASK(server->get_bus_index("Music"));
    ASK((server->set_bus_volume_db(9, 0), server->get_bus_count()));
    Ref<AudioEffectCapture> microphone;
    microphone.instantiate();
    server->add_bus_effect(1, microphone);
    ASK(server->get_bus_effect_count(1));
    ASK(microphone->get_frames_available());
    ASK(microphone->get_buffer(10).size());
    co_return;
}
