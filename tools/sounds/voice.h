#pragma once

#include "kit/curve.h"
#include "recipe.h"

namespace sounds {

// An animal's call: cords that swing, breath beside them, and a throat whose hollows move. Nothing may hold still, or
// it sounds like an organ. All curves run from 0 to 1 over the length.
struct Cry {
    double length_s;
    Curve pitch;                    // Hz
    Curve f1, f2 = 1900, f3 = 3200; // the throat's hollows, Hz
    Curve level = {{0, 0}, {0.1, 1}, {0.7, 0.8}, {1, 0}};
    Curve mouth = 1.0;                                     // 0 shut (mmm), 1 open
    Curve breath = 0.1;                                    // 0 to 1
    double press_hz = 1400;                                // a pressed voice keeps its overtones up to here
    double rough_hz = 0, rough = 0;                        // flutter: purring, croaking
    double growl = 0;                                      // every other swing weaker
    double rasp = 0.015;                                   // how unevenly the cords swing
    double shake_hz = 0, shake_pitch = 0, shake_level = 0; // bleat, whinny
    double hollow_db[3] = {0, -6, -14};
    double width = 1; // of the hollows
};

// `up` raises pitch and throat (a smaller animal), `stretch` lengthens.
Source cry(const Cry &cry, double up = 1, double stretch = 1);

} // namespace sounds
