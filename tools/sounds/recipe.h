#pragma once

#include "kit/random.h"

#include <functional>
#include <string_view>
#include <vector>

namespace sounds {

// One go at a sound: chance is seeded by the file's name, so every numbered variant comes out a little different.
struct Take {
    Rng rng;
    Rng weather;     // for what both ears hear alike: gusts and swells
    double length_s; // of the whole file
    bool ring;       // a loop: steady sources close on themselves
};

using Source = std::function<Wave(Take &)>;

// One sound within a recipe. Each is first brought to the same loudness, so `db` says how it stands among the others.
struct Layer {
    Source play;
    double at_s = 0;
    double db = 0;
    double pan = 0;    // -1 left, 1 right; where the file is stereo
    bool wide = false; // played afresh for each ear
};

struct Recipe {
    const char *name;
    int takes; // 0: NAME.wav; else NAME_1.wav, NAME_2.wav …
    double length_s;
    std::vector<Layer> layers;
    double room_db = -99; // level of the echo
};

enum Target {
    EFFECT,
    TAP,
    LOOP,      // marked as a loop in its file
    HELD_LOOP, // its ends join too, but the game sets its loop
    PLAIN_JINGLE,
    JINGLE, // in stereo
    BED,    // in stereo, long
};

struct Family {
    Target target;
    std::vector<Recipe> recipes;
};

Family feedback();
Family feedback_loops();
Family held_loops();
Family interface_taps();
Family interface_sounds();
Family jingles();
Family plain_jingles();
Family ambience();
Family animals();
Family animal_loops();
Family places();
Family beds();

// The music is a score, not a recipe.
Clip play_song();

// A pitch, by name ("F#5") or in Hz.
struct Pitch {
    double hz;
    Pitch(double hz) : hz(hz) {}
    Pitch(const char *name) : Pitch(std::string_view(name)) {}
    Pitch(std::string_view name);
};

// Plays names from a list one after another (or at once, with no gap). Each gap is `hurry` times the last.
struct RunStyle {
    double gap_s = 0, hurry = 1, swell_db = 0; // swell: from the first to the last
};
std::vector<Pitch> read_pitches(std::string_view names);

template <class Instrument> Source run(Instrument instrument, std::string_view names, RunStyle style = {}) {
    return [=, pitches = read_pitches(names)](Take &take) {
        Wave out;
        double at_s = 0, gap_s = style.gap_s;
        for (size_t i = 0; i < pitches.size(); i++, at_s += gap_s, gap_s *= style.hurry) {
            double along = pitches.size() > 1 ? double(i) / double(pitches.size() - 1) : 1.0;
            mix(out, instrument(pitches[i])(take), frames(at_s), gain(style.swell_db * (along - 1)));
        }
        return out;
    };
}

// The same sound several times over.
Source again(int times, double gap_s, Source source, double uneven = 0.0, double each_db = 0.0);
// Several sounds as one, at the levels given.
Source together(std::vector<Layer> layers);
// Muffled by distance or a wall.
Source muffled(double hz, Source source);
// Thrown back by the woods or the yard: single echoes, each duller.
Source echoed(double delay_s, double db, Source source);

} // namespace sounds
