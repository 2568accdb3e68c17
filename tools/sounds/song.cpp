/*
 * Renders a whole looping song in stereo from a score kept as text. read_bars lays the sections
 * out as bars with absolute times; the players' methods in Band read those bars, and the tune
 * strings, and mix their tones into one full-length track for each instrument. perform then levels
 * and pans the tracks, rides the loudness by section and adds the room's echo, and play_song cuts
 * the lows and sets the final level. The players share one random stream, so a changed draw in one
 * shifts the timing and force of those after it.
 */
#include "instruments.h"
#include "kit/filters.h"
#include "kit/level.h"
#include "kit/measure.h"
#include "kit/room.h"

#include <cassert>
#include <map>
#include <sstream>

namespace sounds {

namespace {

// ---- The score: sunny island folk in G, 100 beats a minute ----

constexpr double EIGHTH_S = 0.3, BAR_S = 8 * EIGHTH_S;
// At 0.56 of 0.3 s the second sixteenth comes 168 ms into its eighth, 18 ms later than an even
// one.
constexpr double SWING = 0.56; // where the second sixteenth of an eighth falls

// One bit for each part, so that a section can combine them with |. PICKED, MARIMBA_TUNE and HELD
// have no track or seat of their own: they sound on the tracks of UKULELE, MARIMBA and THIRDS.
enum Player : unsigned {
    UKULELE = 1, // strums
    PICKED = 2,  // the ukulele again, tone by tone
    SHAKER = 4,
    BASS = 8,
    WHISTLE = 16,      // the tune
    MARIMBA_TUNE = 32, // the tune, when nobody whistles
    THIRDS = 64,       // steel pan, under the tune
    HELD = 128,        // steel pan, third and fifth of each chord
    MARIMBA = 256,     // broken chords
    SNAPS = 512,
    KICK = 1024,
};

// A tone and its length in eighths; bars end with |. Every pass has its own small turns.
constexpr const char *A1 = "D5:3 E5:1 G5:4 | B5:2 A5:1 G5:1 E5:4 | E5:3 G5:1 A5:2 G5:2 | A5:3 B5:1 A5:4 | "
                           "D5:3 E5:1 G5:4 | B5:2 A5:1 G5:1 E5:4 | E5:2 G5:2 A5:1 B5:1 A5:2 | G5:6 rest:2 |";
constexpr const char *A2 =
    "D5:3 E5:1 G5:3 A5:1 | B5:2 A5:1 G5:1 E5:4 | E5:3 G5:1 A5:1 B5:1 G5:2 | A5:3 B5:1 A5:2 D5:2 | "
    "D5:3 E5:1 G5:3 A5:1 | B5:1 D6:1 B5:1 G5:1 E5:4 | E5:2 G5:2 A5:1 B5:1 A5:2 | G5:6 rest:2 |";
constexpr const char *A3 =
    "D5:1 D5:2 E5:1 G5:2 G5:2 | B5:2 A5:1 G5:1 E5:2 G5:1 E5:1 | E5:1 E5:2 G5:1 A5:2 G5:2 | "
    "A5:1 A5:2 B5:1 A5:2 F#5:1 D5:1 | D5:1 D5:2 E5:1 G5:2 G5:2 | B5:2 A5:1 G5:1 E5:2 E5:1 G5:1 | "
    "E5:2 G5:2 A5:1 B5:1 A5:2 | G5:2 D5:1 B4:1 G4:2 rest:2 |";
constexpr const char *B1 =
    "E5:1 G5:1 C6:3 B5:1 A5:2 | A5:1 B5:1 A5:2 F#5:4 | G5:1 B5:1 D6:3 B5:1 G5:2 | B5:3 A5:1 G5:4 | "
    "E5:1 G5:1 C6:3 B5:1 A5:2 | D6:3 C6:1 B5:2 A5:2 | B5:2 G5:6 | rest:8 |";
constexpr const char *B2 =
    "E5:1 G5:1 C6:3 B5:1 A5:2 | A5:1 B5:1 A5:2 F#5:3 A5:1 | G5:1 B5:1 D6:3 B5:1 G5:2 | B5:3 A5:1 G5:2 E5:2 | "
    "E5:1 G5:1 C6:3 D6:1 C6:2 | D6:3 C6:1 B5:1 C6:1 A5:2 | B5:2 G5:6 | rest:8 |";
constexpr const char *B3 =
    "E5:1 G5:1 C6:3 D6:1 C6:2 | A5:1 B5:1 A5:2 F#5:4 | G5:1 B5:1 D6:3 E6:1 D6:2 | B5:3 A5:1 G5:4 | "
    "E5:1 G5:1 C6:3 B5:1 A5:2 | D6:3 C6:1 B5:2 A5:2 | B5:2 G5:6 | rest:8 |";

// The tune may not have more bars than `chords`, since each | in it moves on to the next bar, and
// `answer` must fit into one. A section with WHISTLE needs a tune with at least one tone, because
// whistled_tune reads the first without asking.
struct Section {
    const char *chords; // a bar each; C-D share one
    unsigned players;
    double ride_db = 0; // the mixer's hand: quiet parts are still heard under the game
    const char *tune = "";
    const char *answer = ""; // the marimba's last word, in the section's last bar
};

constexpr const char *CHORDS_A = "G Em C D G Em C-D G", *CHORDS_B = "C D G Em C D G G";
constexpr const char *CHORDS_C = "Em C G D Em C Am D", *TURN = "G Em C D";
constexpr unsigned BAND = UKULELE | SHAKER | BASS;

// 80 bars of 2.4 s make 192 s. The bars keep pointers to these sections.
const std::vector<Section> SONG = {
    {TURN, UKULELE | SHAKER, 2.5},
    {TURN, BAND, 1.5},
    {CHORDS_A, BAND | WHISTLE | SNAPS, 0, A1},
    {CHORDS_A, BAND | WHISTLE | SNAPS, 0, A2},
    {CHORDS_B, BAND | WHISTLE | SNAPS | THIRDS | KICK, 0, B1, "G5:1 A5:1 B5:1 D6:1 B5:2 G5:2 |"},
    {CHORDS_B, BAND | WHISTLE | SNAPS | THIRDS | KICK, 0, B2, "D6:1 B5:1 A5:1 G5:1 A5:1 B5:1 G5:2 |"},
    {CHORDS_A, BAND | MARIMBA_TUNE | SNAPS, 1, A3},
    {CHORDS_C, PICKED | HELD | MARIMBA, 3.5},
    {CHORDS_C, PICKED | HELD | MARIMBA | BASS | SHAKER, 2},
    {CHORDS_B, BAND | WHISTLE | THIRDS | MARIMBA | SNAPS | KICK, 0, B3, "G5:1 B5:1 D6:1 B5:1 G5:1 D5:1 G5:2 |"},
    {TURN, UKULELE | SHAKER, 2.5},
    {TURN, PICKED, 4.5},
};

struct Chord {
    std::vector<Pitch> strings; // of the ukulele, from the top one down
    int root;                   // of the bass, in semitones over C2
    bool minor;
};

// C and D stand an octave up, at 12 and 14 instead of 0 and 2, so the roots lie between 4 and 14.
// A chord named in the score but not listed here makes at() throw.
const std::map<std::string, Chord> CHORDS = {
    {"G", {read_pitches("G4 D4 G4 B4"), 7, false}},  {"Em", {read_pitches("G4 E4 G4 B4"), 4, true}},
    {"C", {read_pitches("G4 C4 E4 C5"), 12, false}}, {"D", {read_pitches("A4 D4 F#4 A4"), 14, false}},
    {"Am", {read_pitches("A4 C4 E4 A4"), 9, true}},
};

// How each player stands in the hall. Levels are of the loudest 100 ms.
struct Seat {
    Player who;
    double db, pan, room_db;
};
// Every seat must have at least one tone in the song, or perform finds no track for it and at()
// throws.
constexpr Seat SEATS[] = {
    {UKULELE, -6, -0.45, -9}, {BASS, -8, 0, -26},       {WHISTLE, -12, 0.05, -7}, {MARIMBA, -10, 0.5, -8},
    {THIRDS, -11, 0.25, -7},  {SHAKER, -22, -0.3, -11}, {KICK, -13, 0, -24},      {SNAPS, -18, 0.2, -6},
};

// ---- Reading it ----

double pitch_at(int semitones_over_c2) { return 65.4064 * std::pow(2.0, semitones_over_c2 / 12.0); }

// The inverse of pitch_at; G5 gives 43. It rounds to the nearest semitone, as a cast alone would
// drop a tone that comes out at 42.999 to 42.
int semitone_of(double hz) { return int(std::lround(12 * std::log2(hz / 65.4064))); }

// Bit 0 is C, bit 6 is F sharp. Adding 12 first lets semitones down to -12 work, as % keeps the
// sign.
bool in_scale(int semitone) { return 0b101011010101 >> (semitone + 12) % 12 & 1; } // G major's keys, from C up

struct Bar {
    const Chord *first, *second; // halves of the bar
    const Section *section;
    double at_s;
    bool last; // of its section
};

std::vector<Bar> read_bars() {
    std::vector<Bar> bars;
    for (const Section &section : SONG) {
        std::istringstream names(section.chords);
        for (std::string name; names >> name;) {
            size_t cut = name.find('-');
            const Chord &first = CHORDS.at(name.substr(0, cut));
            const Chord &second = cut == std::string::npos ? first : CHORDS.at(name.substr(cut + 1));
            bars.push_back({&first, &second, &section, double(bars.size()) * BAR_S, false});
        }
        // tune() finds a section's end by this mark, so each section needs at least one chord.
        bars.back().last = true;
    }
    return bars;
}

struct Tone {
    double at_s, length_s, hz;
    int eighths;
    const Chord *chord;
};

// Turns a tune into tones with times counted from the start of the song. `bar` is the tune's first
// bar and must point into the whole list, because it moves on at each |. An empty string gives no
// tones.
std::vector<Tone> read_tune(const char *tune, const Bar *bar) {
    std::vector<Tone> tones;
    std::istringstream words(tune);
    int eighth = 0;
    for (std::string word; words >> word;) {
        if (word == "|") {
            assert(eighth == 8 && "a bar has eight eighths");
            eighth = 0;
            bar++;
            continue;
        }
        size_t colon = word.find(':');
        int length = std::stoi(word.substr(colon + 1));
        // Rests only move the count on. A tone takes the chord of the half it starts in, even if
        // it lasts into the other.
        if (word.compare(0, colon, "rest") != 0)
            tones.push_back({bar->at_s + eighth * EIGHTH_S, length * EIGHTH_S, Pitch(word.substr(0, colon)).hz, length,
                             eighth < 4 ? bar->first : bar->second});
        eighth += length;
    }
    return tones;
}

// ---- The band ----

class Band {
    // Members are set up in the order they stand in: the length needs the bars, and the take needs
    // the length.
    const std::vector<Bar> bars = read_bars();
    const double length_s = double(bars.size()) * BAR_S;
    Take take = {Rng("feel good island"), Rng("feel good"), length_s, true};
    std::map<Player, Wave> tracks;

    void play(Player who, const Source &source, double at_s, double db) {
        Wave &track = tracks[who];
        track.resize(frames(length_s), 0.0f);
        double late_s = at_s > 0 ? take.rng.range(-0.008, 0.008) : 0; // the very first beat is on time
        double force = gain(db + 0.8 * take.rng.noise());
        mix(track, source(take), frames(at_s + late_s), force, true);
    }

    struct Pluck {
        double at_s;
        double hz, force;
    };
    // A string sounds until it's plucked again, as on the real thing; that keeps the chords clean.
    void play_strings(std::array<std::vector<Pluck>, 4> &strings) {
        // Needs each string's plucks in order of time. ukulele() sees to that by going through
        // bars and eighths in turn: the timing strays by a few milliseconds, while an eighth lasts
        // 300.
        for (std::vector<Pluck> &plucks : strings)
            for (size_t i = 0; i < plucks.size(); i++) {
                double next_s = i + 1 < plucks.size() ? plucks[i + 1].at_s : length_s;
                // A string plucked at 0 s and again at 0.6 s rings for 612 ms: the extra 12 ms let
                // the old tone overlap the new one. The cap of 1.5 s is for strings left alone for
                // long.
                double ring_s = std::min(1.5, next_s - plucks[i].at_s + 0.012);
                Wave tone = Uke{.length_s = ring_s, .force = plucks[i].force}(plucks[i].hz)(take);
                Wave &track = tracks[UKULELE];
                track.resize(frames(length_s), 0.0f);
                mix(track, tone, frames(plucks[i].at_s), 1, true);
            }
    }

    void ukulele() {
        struct Stroke {
            int eighth;
            bool up;
            double force;
        };
        // Down, down-up, up-down-up; now and then one is left out.
        constexpr std::array STROKES = {Stroke{0, false, 0.95}, Stroke{2, false, 0.75}, Stroke{3, true, 0.7},
                                        Stroke{5, true, 0.75},  Stroke{6, false, 0.8},  Stroke{7, true, 0.65}};
        constexpr std::array PICKING = {1, -1, 2, 3, -1, 2, 3, -1}; // a string an eighth, or none
        std::array<std::vector<Pluck>, 4> strings;
        for (const Bar &bar : bars) {
            if (bar.section->players & UKULELE)
                for (const Stroke &stroke : STROKES) {
                    if (stroke.up && take.rng.chance(0.12)) continue;
                    const Chord &chord = stroke.eighth < 4 ? *bar.first : *bar.second;
                    double at_s = bar.at_s + stroke.eighth * EIGHTH_S;
                    at_s += at_s > 0 ? take.rng.range(-0.006, 0.008) : 0;
                    double force = stroke.force * take.rng.about(1, 0.08) * (stroke.up ? gain(-5) : 1);
                    // A downstroke crosses strings 0 to 3, an upstroke 3, 2 and 1, each 14 ms
                    // after the last. String 0 rings on through an upstroke.
                    for (size_t i = 0; i < (stroke.up ? 3 : 4); i++) {
                        size_t string = stroke.up ? 3 - i : i;
                        double down_force = i ? force * take.rng.about(0.95, 0.08) : force;
                        strings[string].push_back({at_s + 0.014 * double(i), chord.strings[string].hz, down_force});
                    }
                }
            if (bar.section->players & PICKED)
                for (size_t i = 0; i < PICKING.size(); i++) {
                    if (PICKING[i] < 0) continue;
                    const Chord &chord = i < 4 ? *bar.first : *bar.second;
                    size_t string = size_t(PICKING[i]);
                    double at_s = bar.at_s + double(i) * EIGHTH_S + take.rng.range(-0.006, 0.008);
                    strings[string].push_back(
                        {at_s, chord.strings[string].hz, (i % 4 ? 0.72 : 0.9) * take.rng.about(1, 0.1)});
                }
        }
        play_strings(strings);
    }

    // Each bar has the root, its fifth just before the middle, the second chord's root, and on the
    // last eighth a tone that leads to the next bar.
    void bass() {
        auto step_to = [](int from, int to) { // the next root's neighbour in the scale, on the side we come from
            const int way = from < to ? -1 : 1;
            // From G (7) to E (4) we come from above: 5 is no key of the scale, so 6, F sharp,
            // leads in.
            int tone = to + way;
            while (!in_scale(tone)) tone += way;
            return tone;
        };
        for (size_t i = 0; i < bars.size(); i++) {
            const Bar &bar = bars[i];
            if (!(bar.section->players & BASS)) continue;
            int root = bar.first->root, second = bar.second->root, next = bars[(i + 1) % bars.size()].first->root;
            // Past 16 the fifth is taken an octave lower: C at 12 gets 7 and not 19, while A at 9
            // keeps 16.
            int fifth = root + 7 > 16 ? root - 5 : root + 7;
            auto tone = [&](int semitone, int eighth, int length, double force) {
                play(BASS, Bass{.length_s = length * EIGHTH_S * 0.92, .force = force}(pitch_at(semitone)),
                     bar.at_s + eighth * EIGHTH_S, 0);
            };
            tone(root, 0, 3, 0.9);
            tone(fifth, 3, 1, 0.62);
            tone(second, 4, 3, 0.8);
            tone(next == second ? fifth : step_to(second, next), 7, 1, 0.6);
        }
    }

    // Gathers the section's tones into one line, with times from its first tone, and has it
    // rendered in one go. The line doesn't pass through play, so its scatter in time and level is
    // added here.
    void whistled_tune(const std::vector<Tone> &tones) {
        std::vector<WhistledTone> line;
        const double start_s = tones.front().at_s;
        for (size_t i = 0; i < tones.size(); i++) {
            const Tone &tone = tones[i];
            bool breath = tone.eighths >= 4; // long tones end a little early, to breathe
            double at_s = tone.at_s - start_s + (i ? take.rng.range(-0.008, 0.008) : 0.0);
            double length_s = tone.length_s - (breath ? 0.13 : 0.0);
            // The first tone gets no ornament and no shift, so the line starts at 0. The
            // ornament's 75 ms are taken off the tone itself, which therefore ends where it would
            // have anyway.
            bool ornament = tone.eighths >= 3 && i && take.rng.chance(0.22); // a quick tone from above leads in
            if (ornament) {
                int above = semitone_of(tone.hz) + 1;
                line.push_back({at_s, 0.075, pitch_at(in_scale(above) ? above : above + 1), -3});
                at_s += 0.075, length_s -= 0.075;
            }
            line.push_back({at_s, length_s, tone.hz, (tone.eighths == 1 ? -1.5 : 0.0) + 0.7 * take.rng.noise()});
        }
        Wave &track = tracks[WHISTLE];
        track.resize(frames(length_s), 0.0f);
        mix(track, whistle(line, take.rng), frames(start_s), 1, true);
    }

    // Turns each section up or down, gliding over half a beat before its first.
    void ride(Wave &wave) const {
        // Within a section both levels are the same and nothing changes. Before a step from 2.5 to
        // 1.5 dB, the middle of the last eighth is at 2 dB. The last bar glides towards the first,
        // so the loop's ends meet.
        for (size_t i = 0; i < bars.size(); i++) {
            const double now_db = bars[i].section->ride_db, next_db = bars[(i + 1) % bars.size()].section->ride_db;
            const size_t start = frames(bars[i].at_s), end = frames(bars[i].at_s + BAR_S), glide = frames(EIGHTH_S);
            for (size_t at = start; at < end; at++) {
                double over = at + glide < end ? 0.0 : 1 - double(end - at) / double(glide);
                wave[at] = float(wave[at] * gain(now_db + (next_db - now_db) * over));
            }
        }
    }

    // The tone for the steel pan under a tone of the tune: a third below in the scale, or for long tones the next one
    // down that belongs to the chord.
    double under(const Tone &tone) {
        int top = semitone_of(tone.hz);
        // Adding 48 keeps the number from going negative before %. Take G5 (43) over a G chord
        // (root 7): 3 and 4 below are E and D sharp, not in the chord, but 5 below is D, its
        // fifth. Six semitones in a row always hold a tone of a triad, so 3 to 8 is far enough.
        auto in_chord = [&](int semitone) {
            int key = (semitone - tone.chord->root + 48) % 12;
            return key == 0 || key == 7 || key == (tone.chord->minor ? 3 : 4);
        };
        for (int below = 3; below < 9; below++)
            if (tone.eighths >= 2 ? in_chord(top - below) : in_scale(top - below)) return pitch_at(top - below);
        return pitch_at(top - 12);
    }

    void tune() {
        const Bar *bar = bars.data();
        for (const Section &section : SONG) {
            const Bar *end = bar;
            while (!end->last) end++;
            std::vector<Tone> tones = read_tune(section.tune, bar);
            if (section.players & WHISTLE) whistled_tune(tones);
            for (const Tone &tone : tones) {
                double accent_db = tone.eighths == 1 ? -2.5 : 0;
                if (section.players & THIRDS) {
                    play(THIRDS, Pan{.ring = 1.2, .force = 0.75}(under(tone)), tone.at_s, accent_db);
                    if (tone.eighths >= 4) play(THIRDS, Pan{.force = 0.55}(under(tone)), tone.at_s + 2 * EIGHTH_S, -6);
                }
                if (section.players & MARIMBA_TUNE) {
                    play(MARIMBA, Mar{.ring = 2, .force = 0.9}(tone.hz), tone.at_s, 2.5 + accent_db);
                    play(MARIMBA, Mar{.ring = 2.2, .force = 0.7}(tone.hz / 2), tone.at_s, -4 + accent_db);
                }
            }
            for (const Tone &tone : read_tune(section.answer, end)) {
                play(MARIMBA, Mar{.ring = 2, .force = 0.85}(tone.hz), tone.at_s, 2);
                play(MARIMBA, Mar{.ring = 2, .force = 0.7}(tone.hz / 2), tone.at_s, -4);
            }
            bar = end + 1;
        }
    }

    void broken_chords() {
        constexpr std::array STEPS = {0, 7, 12, 7, 4, 7, 12}; // 1 5 8 5 3 5 8, and a breath
        for (const Bar &bar : bars)
            for (size_t i = 0; bar.section->players & MARIMBA && i < STEPS.size(); i++) {
                // In this bar the marimba has its answer to play, from tune().
                if (bar.last && *bar.section->answer) break;
                const Chord &chord = i < 4 ? *bar.first : *bar.second;
                int step = STEPS[i] == 4 && chord.minor ? 3 : STEPS[i];
                if (i == 6 && take.rng.chance(0.25)) step = 19;                       // up to the twelfth, for a change
                double db = (i % 4 ? -2 : 0) + (bar.section->players & HELD ? 3 : 0); // in front, while nobody sings
                play(MARIMBA, Mar{.ring = 2, .force = i % 4 ? 0.68 : 0.82}(pitch_at(chord.root + 12 + step)),
                     bar.at_s + double(i) * EIGHTH_S, db);
            }
    }

    void held_chords() {
        for (const Bar &bar : bars) {
            if (!(bar.section->players & HELD)) continue;
            // Brings the chords close together: C and D go up one octave, to 24 and 26, the others
            // two, to 28, 31 and 33. The first chord is held for the whole bar; CHORDS_C, used
            // with HELD, splits none.
            int root = bar.first->root + (bar.first->root > 11 ? 12 : 24);
            for (int half = 0; half < 2; half++)
                for (int step : {bar.first->minor ? 3 : 4, 7})
                    play(THIRDS, Pan{.ring = 2.6, .force = half ? 0.42 : 0.6}(pitch_at(root + step)),
                         bar.at_s + half * 4 * EIGHTH_S + (step == 7 ? 0.02 : 0), half ? -1.5 : 2.5);
        }
    }

    void percussion() {
        for (const Bar &bar : bars) {
            unsigned players = bar.section->players;
            for (int i = 0; players & SHAKER && i < 16; i++) {
                // i / 2 is cut down to the whole eighth: stroke 3 falls at (1 + 0.56) * 0.3 =
                // 0.468 s.
                double at_s = bar.at_s + (i / 2 + (i % 2 ? SWING : 0)) * EIGHTH_S;
                double force = i % 4 == 0 ? 1.0 : i % 2 == 0 ? 0.6 : 0.4;
                play(SHAKER, shaker_stroke(0.1, force), at_s, 0);
            }
            for (int beat = 0; beat < 4; beat++) {
                if (players & SNAPS && beat % 2) play(SNAPS, snap(), bar.at_s + beat * 2 * EIGHTH_S, 0);
                if (players & KICK && beat % 2 == 0) play(KICK, kick(), bar.at_s + beat * 2 * EIGHTH_S, beat ? -2 : 0);
            }
        }
    }

public:
    // Meant to run once on a Band, since every player adds to the tracks. All of them have to be
    // done before the seats are mixed, because a track's level is set by its loudest 100 ms.
    Clip perform() {
        ukulele();
        bass();
        tune();
        broken_chords();
        held_chords();
        percussion();

        Clip song;
        Wave hall(frames(length_s), 0.0f);
        song.left = song.right = hall;
        song.loop = true;
        for (const Seat &seat : SEATS) {
            const Wave &track = tracks.at(seat.who);
            // Panning at constant power: at pan 0 both sides get 1, at pan 1 the right gets 1.41
            // and the left nothing. The ukulele, at -0.45, gets 1.28 on the left and 0.59 on the
            // right.
            double level = gain(seat.db) / loudest_rms(track, 0.1), angle = (seat.pan + 1) * TAU / 8;
            mix(song.left, track, 0, level * std::sqrt(2.0) * std::cos(angle), true);
            mix(song.right, track, 0, level * std::sqrt(2.0) * std::sin(angle), true);
            mix(hall, track, 0, level * gain(seat.room_db), true);
        }
        // The hall is ridden before its echo is made, so the tail of a section keeps that
        // section's level and isn't turned up or down with the next one.
        for (Wave *wave : {&song.left, &song.right, &hall}) ride(*wave);
        Clip echo = Room{}.echo(hall, true);
        mix(song.left, echo.left, 0, 1, true);
        mix(song.right, echo.right, 0, 1, true);
        return song;
    }
};

} // namespace

Clip play_song() {
    Clip song = Band().perform();
    for (Wave *wave : {&song.left, &song.right})
        run_filter(*wave, [low_cut = high_pass(38)](double in) mutable { return low_cut(in); }, true);
    // Comes after the low cut, because that takes away some of the loudness measured here.
    set_level(song, MUSIC_LUFS, loudness_lufs, CEILING_DB - 0.4, 0.02);
    return song;
}

} // namespace sounds
