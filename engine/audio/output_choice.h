#pragma once

#include "engine/audio/offline.h"

namespace engine {

SoundOutput chosen_sound_output();
void end_recording(double mix_rate); // completes the file

} // namespace engine
