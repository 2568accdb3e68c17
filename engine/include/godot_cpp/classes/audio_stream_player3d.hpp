#pragma once

#include <godot_cpp/classes/audio_stream.hpp>
#include <godot_cpp/classes/node3d.hpp>

#include <memory>

namespace engine {
class SoundPlayer;
class SoundPlayer3D;
} // namespace engine

namespace godot {

// Plays one sound at a time at its position in the world, as heard by the current listener or else the current camera.
class AudioStreamPlayer3D : public Node3D {
    GDCLASS(AudioStreamPlayer3D, Node3D)

public:
    enum AttenuationModel {
        ATTENUATION_INVERSE_DISTANCE,
        ATTENUATION_INVERSE_SQUARE_DISTANCE,
        ATTENUATION_LOGARITHMIC,
        ATTENUATION_DISABLED,
    };
    enum DopplerTracking {
        DOPPLER_TRACKING_DISABLED,
        DOPPLER_TRACKING_IDLE_STEP,
        DOPPLER_TRACKING_PHYSICS_STEP,
    };

private:
    friend class engine::SoundPlayer3D;

    std::unique_ptr<engine::SoundPlayer> sound;
    double unit_size = 10;   // metres
    double max_distance = 0; // metres; 0: no limit
    double max_db = 3;
    double panning_strength = 1;
    double attenuation_filter_cutoff_hz = 5000;
    double attenuation_filter_db = -24;
    int64_t area_mask = 1; // stored but unused, like the doppler tracking
    AttenuationModel attenuation_model = ATTENUATION_INVERSE_DISTANCE;
    DopplerTracking doppler_tracking = DOPPLER_TRACKING_DISABLED;

protected:
    static void _bind_methods();
    void _notification(int what);

public:
    AudioStreamPlayer3D();
    ~AudioStreamPlayer3D() override;

    void set_stream(const Ref<AudioStream> &stream); // stops the current sound
    Ref<AudioStream> get_stream() const;
    void set_bus(const StringName &bus); // an unknown bus: plays on "Master"
    StringName get_bus() const;
    void set_volume_db(double volume_db);
    double get_volume_db() const;
    void set_pitch_scale(double pitch_scale); // changes speed and pitch together
    double get_pitch_scale() const;

    void play(double from_position = 0); // where to start, in seconds of the stream at normal pitch
    void stop();
    bool is_playing() const;                        // also true while a paused game freezes the sound
    Ref<AudioStreamPlayback> get_stream_playback(); // valid after play()

    void set_attenuation_model(AttenuationModel model) { attenuation_model = model; }
    AttenuationModel get_attenuation_model() const { return attenuation_model; }
    void set_unit_size(double metres) { unit_size = metres; }
    double get_unit_size() const { return unit_size; }
    void set_max_distance(double metres) { max_distance = metres; }
    double get_max_distance() const { return max_distance; }
    void set_max_db(double db) { max_db = db; }
    double get_max_db() const { return max_db; }
    void set_panning_strength(double strength) { panning_strength = strength; }
    double get_panning_strength() const { return panning_strength; }
    void set_attenuation_filter_cutoff_hz(double hz) { attenuation_filter_cutoff_hz = hz; }
    double get_attenuation_filter_cutoff_hz() const { return attenuation_filter_cutoff_hz; }
    void set_attenuation_filter_db(double db) { attenuation_filter_db = db; }
    double get_attenuation_filter_db() const { return attenuation_filter_db; }
    void set_area_mask(int64_t mask) { area_mask = mask; }
    int64_t get_area_mask() const { return area_mask; }
    void set_doppler_tracking(DopplerTracking mode) { doppler_tracking = mode; }
    DopplerTracking get_doppler_tracking() const { return doppler_tracking; }
};

} // namespace godot
