#pragma once

#include "engine/audio/offline.h"

namespace engine {

SoundOutput chosen_sound_output();
void end_recording(double mix_rate); // writes the final header of record_sound()'s file and closes the file

} // namespace engine
