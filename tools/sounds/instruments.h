#pragma once

#include "recipe.h"

namespace sounds {

// One partial of a struck thing.
struct Mode {
    double hz, db = 0, decay_ms = 60; // until it has lost 40 dB
    double bloom_ms = 0;              // comes in late, as the pan's octave does
};

// Sines that die away. `bend_cents` is how far below its pitch the tone begins; it arrives in 30 ms.
Wave ring_modes(const std::vector<Mode> &modes, double bend_cents = 0);

// The band. Each is called with a pitch and gives a source: mar("G5"), Mar{.ring = 2}("G5").
// `force` 0 to 1 is how hard it's played: harder is brighter too.
struct Mar { // marimba
    double ring = 1, force = 0.8, bend_cents = 0;
    Source operator()(Pitch pitch) const;
};
struct Pan { // steel pan
    double ring = 1, force = 0.8;
    Source operator()(Pitch pitch) const;
};
struct Bell { // glockenspiel
    double ring = 1, force = 0.8;
    Source operator()(Pitch pitch) const;
};
struct Uke { // one string of a ukulele
    double length_s = 0.9, force = 0.8;
    Source operator()(Pitch pitch) const;
};
struct Bass { // a ukulele bass: rubber strings
    double length_s = 0.55, force = 0.8;
    Source operator()(Pitch pitch) const;
};
struct Brass {
    double length_s = 0.25, bright_hz = 2500;
    Source operator()(Pitch pitch) const;
};
struct Hollow { // ocarina, more or less: odd overtones only
    double length_s = 0.3;
    Source operator()(Pitch pitch) const;
};
struct HandBell { // brass, with a clapper
    double ring = 1;
    Source operator()(Pitch pitch) const;
};

struct WhistledTone {
    double at_s, length_s, hz, db = 0;
};
// A whole tune on one breath after another, sliding from tone to tone.
Wave whistle(const std::vector<WhistledTone> &tune, Rng &rng);

constexpr Mar mar;
constexpr Pan pan;
constexpr Bell bell;
constexpr Uke uke;
constexpr HandBell hand_bell;

Source strum(std::string_view strings, double length_s, double force = 0.8); // low to high, 14 ms apart

// Percussion.
Source shaker_stroke(double length_s, double force); // one way of the beads
Source shaker(int strokes, double gap_s);
Source kick();
Source snap();          // fingers
Source clap();          // several hands
Source drum(double hz); // hand drum
Source drum_roll(double length_s);
Source cymbal(double length_s);
Source sleigh_bells(int shakes, double gap_s);

} // namespace sounds
