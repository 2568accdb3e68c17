#pragma once

#include <godot_cpp/classes/audio_effect_filter.hpp>

namespace godot {

class AudioEffectLowPassFilter : public AudioEffectFilter {
    GDCLASS(AudioEffectLowPassFilter, AudioEffectFilter)

protected:
    static void _bind_methods() {}

public:
    std::unique_ptr<engine::BusEffect> _make_bus_effect() const override;
};

} // namespace godot
