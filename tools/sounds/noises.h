#pragma once

#include "instruments.h"
#include "kit/curve.h"

#include <array>

namespace sounds {

// A saw-tooth without the mirror tones that a plain one makes.
class Saw {
    double phase = 0;

public:
    bool turned = false; // a new period has just begun

    double operator()(double hz) {
        double step = hz / RATE;
        phase += step;
        turned = phase >= 1;
        if (turned) phase -= 1;
        double out = 2 * phase - 1;
        if (phase < step) {
            double t = phase / step;
            out -= t + t - t * t - 1;
        } else if (phase > 1 - step) {
            double t = (phase - 1) / step;
            out -= t * t + t + t + 1;
        }
        return out;
    }
    double where() const { return phase; }
};

// Wood, tin or stone, struck: 3 ms of noise into bodies that ring. Pitches drift by `loose` from take to take.
Source hit(std::vector<Mode> modes, double click_db = -14, double loose = 0.03);
// A bubble bursting or a cork: a short sine that jumps up.
Source pop(double from_hz, double to_hz, double length_s = 0.03);
// A drop into water: an air bubble whose tone rises as it shuts.
Source bubble(double hz, double rise = 0.1);

struct Band {
    double low_hz, high_hz;
};
// Noise through a band that moves. All curves run from 0 to 1 over the length.
struct Whoosh {
    double length_s;
    Curve hz;
    Curve level = {{0, 0}, {0.35, 1}, {1, 0}};
    double q = 1.4;
};
Source whoosh(Whoosh how);

// Crowds of tiny sounds: grain, sizzle, rattling paper, drops on leaves.
struct Grains {
    double a_second;
    Band band;
    double ms = 3;       // length of one
    double length_s = 0; // 0: as long as the file
    Curve level = 1.0;
    double rare = 0; // 0: all alike; 1: a few stand out
    double tone = 0; // 0: clicks; 1: little pings
};
Source grains(Grains how);

// Stick-slip: something that turns, sticks and gives way, and bodies that sound with it.
struct Rub {
    double length_s;
    Curve a_second;
    std::vector<Mode> modes;
    Curve level = {{0, 0}, {0.15, 1}, {0.8, 0.8}, {1, 0}};
    double uneven = 0.25;
};
Source rub(Rub how);

// Wind, water, engines from afar: noise in a band for the whole file. It swells slowly between low and full.
struct Air {
    Band band;
    double swell_db = 0; // from full down to this
    double swells_a_second = 0.2;
    double move = 0;    // share by which the band wanders with the swell
    double sharp = 0.7; // 0.7 flat; above 3 it whistles
};
Source air(Air how);

// Wind round a corner: a whistle that wanders within its band.
Source howl(Band band, double q);

// Any steady source, its level led by a curve that is gone through `times` in the file.
Source paced(int times, Curve level, Source source);

// The same sound scattered over the file, by chance or on the beat.
struct Scatter {
    double a_second;
    double vary_db = 6;
    double even = 0; // 1: exactly on the beat
};
Source scattered(Scatter how, Source source);

// An engine: every stroke a thump with its own character, four cylinders in turn.
struct Engine {
    double length_s; // 0: as long as the file, closing on itself
    Curve strokes_a_second;
    Curve level = 1.0;
    Curve open_hz = 2500; // how much of it gets through
    double uneven = 0.02;
    double clatter = 0.3;
};
Source engine(Engine how);

} // namespace sounds
