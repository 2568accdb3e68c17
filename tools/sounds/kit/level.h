#pragma once

#include "wave.h"

#include <functional>

namespace sounds {

// One loudness for each kind of file; the game's own levels are offsets on these.
constexpr double EFFECT_DB = -16; // RMS of the loudest 100 ms
constexpr double TAP_DB = -20;    // clicks of the interface: heard a thousand times an hour
constexpr double BED_LUFS = -23, MUSIC_LUFS = -16;
constexpr double CEILING_DB = -1.6; // leaves the 16-bit and Ogg copies under -1 dBFS

// Turns peaks over the ceiling down so smoothly that nothing is heard of it. `reach_s`: how long before and after.
void hold_peaks(Clip &clip, double ceiling_db, double reach_s);

// Brings a clip to a level, holding its peaks. Returns by how many dB the highest peak had to be held.
double set_level(Clip &clip, double target_db, const std::function<double(const Clip &)> &measure,
                 double ceiling_db = CEILING_DB, double reach_s = 0.004);

// Cuts silence off both ends, opens in 2 ms and lets the tail out.
void trim(Clip &clip, double longest_s);

} // namespace sounds
