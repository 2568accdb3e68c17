#pragma once

#include <godot_cpp/classes/audio_effect.hpp>

namespace godot {

// Turns a bus down before it would clip. Its settings can't be changed here.
class AudioEffectHardLimiter : public AudioEffect {
    GDCLASS(AudioEffectHardLimiter, AudioEffect)

protected:
    static void _bind_methods() {}

public:
    std::unique_ptr<engine::BusEffect> _make_bus_effect() const override;
};

} // namespace godot
