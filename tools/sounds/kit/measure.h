#pragma once

#include "wave.h"

namespace sounds {

// What an ear would say about a clip, in numbers. The generator levels by these, the tests judge by them.

double peak_db(const Clip &clip);                             // highest sample of either channel
double loudest_db(const Clip &clip, double window_s = 0.1);   // RMS of the loudest 100 ms, both channels together
double quietest_db(const Clip &clip, double window_s);        // RMS of the quietest stretch
double loudness_lufs(const Clip &clip);                       // K-weighted, gated, for the whole clip
double offset_db(const Clip &clip);                           // constant part (DC)
double silence_at_start_s(const Clip &clip, double below_db); // time until it first gets louder than that
double silence_at_end_s(const Clip &clip, double below_db);   //
double spectral_centre_hz(const Clip &clip);                  // centre of gravity of the power spectrum
double share_above(const Clip &clip, double hz);              // share of the power over this pitch
double strongest_tone_hz(const Clip &clip, double low_hz, double high_hz);
// Of the power in the range of melodies, the share that lies on the tones of G major. Noise has 0.35.
double share_in_key(const Clip &clip);
double similarity(const Clip &a, const Clip &b); // 1: the same samples, 0: nothing in common
double stereo_width(const Clip &clip);           // 0: mono, 1: the channels have nothing in common

// The bend in the wave where the end meets the start, against the sharpest bend near it. Over 1: the seam clicks.
double seam_click(const Clip &clip);
// Step in loudness from the last to the first stretch, without sign.
double seam_step_db(const Clip &clip, double window_s);

} // namespace sounds
