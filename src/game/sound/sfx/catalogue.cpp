#include "src/game/sfx.h"

#include <optional>
#include <utility>
#include <vector>

namespace {

struct Row {
    const char *id, *bus;
    int n;                      // files NAME_1 to NAME_n; 0: one file NAME
    std::optional<double> db;   // level in decibels; {}: the default, as for the following members
    std::optional<double> cd;   // cooldown: minimum seconds between two plays
    std::optional<int> voices;  // how many copies may play at once
    std::optional<double> rand; // largest random change of pitch, up or down
    std::optional<int> prio;    // priority, 0 to 2; in a crowd, sounds of low priority are left out first
    std::vector<std::pair<const char *, Variant>> others;
};

Dictionary records(const std::vector<Row> &rows) {
    Dictionary table;
    for (const Row &row : rows) {
        Dictionary record;
        record["bus"] = row.bus;
        if (row.n) record["n"] = row.n;
        if (row.db) record["db"] = *row.db;
        if (row.cd) record["cd"] = *row.cd;
        if (row.voices) record["voices"] = *row.voices;
        if (row.rand) record["rand"] = *row.rand;
        if (row.prio) record["prio"] = *row.prio;
        for (const auto &[key, value] : row.others) record[Variant(key)] = value;
        table[Variant(row.id)] = record;
    }
    return table;
}

Dictionary pairs(const std::vector<std::pair<const char *, Variant>> &rows) {
    Dictionary table;
    for (const auto &[key, value] : rows) table[Variant(key)] = value;
    return table;
}

constexpr const char *FEEDBACK = "Feedback", *UI = "UI", *JINGLES = "Jingles", *AMBIENCE = "Ambience",
                     *ANIMALS = "Animals";

} // namespace

// The keys in `others`:
// src: the sound whose files are used. files: the files' names, if they don't follow the pattern above.
// src_cd: minimum seconds between two plays from the same source.
// near, maxd: the sound has its full level up to `near` metres, and is silent from `maxd` metres on.
// far_db, far_cd: for sounds that don't fade beyond `near`: their change of level and their cooldown there.
// tier: rank of a jingle. duck: change of the music's level during the sound, in dB.
// streak: the pitches that quick repeats go through. alert: at most one sound with this flag plays every four seconds.
// loop: can be played by loop().
const Dictionary &Sfx::DEF() {
    // clang-format off
    static const Dictionary table = records({
        // id                 bus       n  db     cd    vo. rand  prio  others
        {"item_pick",         FEEDBACK, 3, {},    0.09, 2,  0.01, 1,  {{"streak", UP()}}},
        {"item_drop",         FEEDBACK, 3, {},    0.09, 2,  0.02, 1,  {{"streak", DOWN()}}},
        {"stack_full",        FEEDBACK, 0, {},    1.0,  1,  {},   1,  {}},
        {"coin_pick",         FEEDBACK, 3, {},    0.12, 2,  0.01, 1,  {{"streak", Array::make(1.0, 1.1225, 1.3348, 1.4983)}}},
        {"coin_all",          FEEDBACK, 0, {},    1.0,  1,  {},   1,  {}},
        {"item_give",         FEEDBACK, 0, {},    0.08, 2,  0.04, 0,  {{"src_cd", 0.25}, {"near", 7.0}, {"maxd", 12.0}}},
        {"worker_pick",       FEEDBACK, 3, -6.0,  0.15, 2,  0.04, 0,  {{"src", "item_pick"}, {"src_cd", 0.5}, {"near", 4.0}, {"maxd", 9.0}}},
        {"worker_drop",       FEEDBACK, 3, -6.0,  0.15, 2,  0.04, 0,  {{"src", "item_drop"}, {"src_cd", 0.5}, {"near", 4.0}, {"maxd", 9.0}}},
        {"sale",              FEEDBACK, 0, {},    0.15, 2,  0.02, 1,  {{"src_cd", 0.35}, {"near", 9.0}, {"far_db", -15.0}, {"far_cd", 1.25}}},
        {"money_in",          FEEDBACK, 0, {},    0.5,  1,  {},   2,  {}},
        {"money_out",         FEEDBACK, 0, {},    0.5,  1,  {},   2,  {}},
        {"build_trickle",     FEEDBACK, 0, 0.0,   {},   {}, {},   {}, {{"loop", true}}},
        {"fox_steal",         FEEDBACK, 0, {},    0.5,  1,  0.06, 1,  {}},
        {"sit",               FEEDBACK, 3, {},    0.5,  1,  {},   1,  {{"src", "item_drop"}, {"pitch", 0.8}}},
        {"staff_level",       FEEDBACK, 0, -8.0,  1.0,  1,  {},   0,  {{"src", "upgrade_done"}, {"near", 8.0}, {"maxd", 16.0}}},

        {"ui_tap",            UI,       2, {},    0.06, 2,  0.03, 2,  {}},
        {"ui_open",           UI,       0, {},    0.25, 1,  {},   2,  {}},
        {"ui_toggle_on",      UI,       0, {},    0.1,  1,  {},   2,  {}},
        {"ui_toggle_off",     UI,       0, {},    0.1,  1,  {},   2,  {}},
        {"ui_deny",           UI,       0, {},    0.4,  1,  {},   2,  {}},
        {"travel",            UI,       0, {},    0.5,  1,  {},   2,  {}},
        {"gift_rattle",       UI,       3, {},    0.07, 2,  0.05, 2,  {}},

        {"upgrade_done",      JINGLES,  0, {},    0.6,  {}, {},   {}, {{"tier", 1}, {"duck", -3.0}}},
        {"build_done",        JINGLES,  0, {},    0.6,  {}, {},   {}, {{"tier", 2}, {"duck", -6.0}}},
        {"jingle_tut",        JINGLES,  0, {},    1.0,  {}, {},   {}, {{"tier", 1}, {"duck", -3.0}}},
        {"jingle_small",      JINGLES,  0, {},    1.5,  {}, {},   {}, {{"tier", 2}, {"duck", -4.0}}},
        {"jingle_mission",    JINGLES,  0, {},    1.5,  {}, {},   {}, {{"tier", 2}, {"duck", -4.0}}},
        {"gift_arrive",       JINGLES,  0, {},    3.0,  {}, {},   {}, {{"tier", 2}, {"duck", -3.0}}},
        {"rush_start",        JINGLES,  0, {},    2.0,  {}, {},   {}, {{"tier", 2}, {"duck", -4.0}}},
        {"vip_announce",      JINGLES,  0, {},    2.0,  {}, {},   {}, {{"tier", 2}, {"duck", -3.0}}},
        {"welcome_back",      JINGLES,  0, {},    3.0,  {}, {},   {}, {{"tier", 2}, {"duck", -4.0}}},
        {"season_spring",     JINGLES,  0, {},    3.0,  {}, {},   {}, {{"tier", 2}, {"duck", -4.0}}},
        {"season_summer",     JINGLES,  0, {},    3.0,  {}, {},   {}, {{"tier", 2}, {"duck", -4.0}}},
        {"season_autumn",     JINGLES,  0, {},    3.0,  {}, {},   {}, {{"tier", 2}, {"duck", -4.0}}},
        {"season_winter",     JINGLES,  0, {},    3.0,  {}, {},   {}, {{"tier", 2}, {"duck", -4.0}}},
        {"jingle_star",       JINGLES,  0, {},    2.0,  {}, {},   {}, {{"tier", 3}, {"duck", -4.0}}},
        {"land_open",         JINGLES,  0, {},    2.0,  {}, {},   {}, {{"tier", 4}, {"duck", -6.0}}},
        {"jingle_big",        JINGLES,  0, {},    3.0,  {}, {},   {}, {{"tier", 5}, {"duck", -6.0}}},
        {"jingle_victory",    JINGLES,  0, {},    5.0,  {}, {},   {}, {{"tier", 6}, {"duck", -60.0}}},
        {"toot",              JINGLES,  0, -4.0,  2.0,  1,  {},   2,  {{"near", 12.0}, {"far_db", -10.0}, {"far_cd", 3.0}}},
        {"truck_hurry",       JINGLES,  0, {},    2.0,  1,  {},   2,  {}},
        {"golden_egg_spawn",  JINGLES,  0, {},    5.0,  1,  {},   2,  {{"near", 10.0}, {"far_db", -8.0}, {"far_cd", 5.0}}},
        {"dusk",              JINGLES,  0, -2.0,  30.0, 1,  {},   2,  {}},
        {"lunch_whistle",     UI,       0, -3.0,  20.0, 1,  {},   2,  {}},
        {"alert_soft",        JINGLES,  0, {},    4.0,  1,  {},   2,  {{"alert", true}}},
        {"alert_loss",        JINGLES,  0, {},    4.0,  1,  {},   2,  {{"alert", true}}},
        {"stall_losing",      JINGLES,  0, {},    20.0, 1,  {},   2,  {{"alert", true}}},
        {"fox",               JINGLES,  0, -12.0, 10.0, 1,  {},   2,  {}},

        {"owl",               AMBIENCE, 0, -14.0, 20.0, 1,  0.06, 2,  {{"files", Array::make("owl", "owl_2")}}},
        {"thunder_near",      AMBIENCE, 2, -8.0,  2.0,  2,  0.08, 2,  {{"duck", -4.0}}},
        {"thunder_far",       AMBIENCE, 2, -11.0, 2.0,  2,  0.08, 2,  {{"duck", -2.0}}},
        {"rooster",           AMBIENCE, 2, -10.0, 60.0, 1,  0.03, 2,  {{"src", "rooster_crow"}}},
        {"crow_far",          AMBIENCE, 2, -14.0, 25.0, 1,  0.05, 2,  {}},

        {"chicken_cluck",     ANIMALS,  3, -8.0,  2.0,  1,  0.06, 0,  {{"src_cd", 8.0}, {"near", 3.0}, {"maxd", 16.0}}},
        {"hen_brood",         ANIMALS,  3, -8.0,  2.0,  1,  0.06, 0,  {{"src_cd", 10.0}, {"near", 3.0}, {"maxd", 16.0}}},
        {"cow_moo",           ANIMALS,  3, -11.0, 4.0,  1,  0.05, 0,  {{"src_cd", 15.0}, {"near", 3.0}, {"maxd", 18.0}}},
        {"calf_moo",          ANIMALS,  2, -10.0, 4.0,  1,  0.05, 0,  {{"src_cd", 15.0}, {"near", 3.0}, {"maxd", 16.0}}},
        {"sheep_baa",         ANIMALS,  3, -9.0,  3.0,  1,  0.06, 0,  {{"src_cd", 12.0}, {"near", 3.0}, {"maxd", 16.0}}},
        {"lay_egg",           ANIMALS,  3, -13.0, 1.5,  1,  0.06, 0,  {{"src", "chicken_cluck"}, {"pitch", 1.1}, {"src_cd", 5.0}, {"near", 3.0}, {"maxd", 10.0}}},
        {"lay_milk",          FEEDBACK, 2, -9.0,  1.0,  1,  0.05, 0,  {{"src", "milk_pail"}, {"src_cd", 3.0}, {"near", 3.0}, {"maxd", 12.0}}},
        {"fish_splash",       FEEDBACK, 2, -10.0, 1.2,  1,  0.08, 0,  {{"src_cd", 3.0}, {"near", 3.0}, {"maxd", 12.0}}},
        {"grain_pour",        FEEDBACK, 0, -12.0, 4.0,  1,  0.05, 0,  {{"src_cd", 15.0}, {"near", 3.0}, {"maxd", 10.0}}},
        {"scissors_snip",     FEEDBACK, 2, -12.0, 1.2,  1,  0.06, 0,  {{"src_cd", 2.5}, {"near", 3.0}, {"maxd", 9.0}}},
        {"chop",              FEEDBACK, 3, -10.0, 0.4,  1,  0.06, 0,  {{"src_cd", 0.8}, {"near", 3.0}, {"maxd", 10.0}}},
        {"crate_thud",        FEEDBACK, 3, -10.0, 0.2,  2,  0.06, 0,  {{"src_cd", 0.25}, {"near", 3.0}, {"maxd", 14.0}}},
        {"wood_creak",        AMBIENCE, 3, -16.0, 6.0,  1,  0.06, 0,  {{"near", 3.0}, {"maxd", 10.0}}},
        {"press_squeak",      AMBIENCE, 2, -16.0, 6.0,  1,  0.05, 0,  {{"near", 3.0}, {"maxd", 10.0}}},
        {"dog_bark",          ANIMALS,  3, -8.0,  3.0,  1,  0.04, 1,  {{"near", 4.0}, {"maxd", 22.0}}},
        {"dog_woof_soft",     ANIMALS,  0, -10.0, 20.0, 1,  0.04, 0,  {{"near", 3.0}, {"maxd", 16.0}}},
        {"dog_pant",          ANIMALS,  0, -15.0, 20.0, 1,  0.03, 0,  {{"near", 3.0}, {"maxd", 10.0}}},
        {"cat_meow",          ANIMALS,  3, -10.0, 20.0, 1,  0.05, 0,  {{"near", 3.0}, {"maxd", 14.0}}},
        {"pig_oink",          ANIMALS,  3, -8.0,  6.0,  1,  0.06, 0,  {{"near", 3.0}, {"maxd", 16.0}}},
        {"pig_snort",         ANIMALS,  1, -10.0, 6.0,  1,  0.06, 0,  {{"near", 3.0}, {"maxd", 12.0}}},
        {"horse_neigh",       ANIMALS,  2, -9.0,  10.0, 1,  0.03, 0,  {{"near", 3.0}, {"maxd", 18.0}}},
        {"horse_neigh_far",   ANIMALS,  0, -13.0, 30.0, 1,  0.03, 0,  {{"near", 3.0}, {"maxd", 22.0}}},
        {"truck_arrive",      FEEDBACK, 0, -11.0, 1.0,  1,  {},   0,  {{"src_cd", 6.0}, {"near", 5.0}, {"maxd", 25.0}}},
        {"truck_air_brake",   FEEDBACK, 0, -13.0, 1.0,  1,  0.04, 0,  {{"src_cd", 6.0}, {"near", 5.0}, {"maxd", 25.0}}},
        {"truck_leave",       FEEDBACK, 0, -11.0, 1.0,  1,  {},   0,  {{"src_cd", 6.0}, {"near", 5.0}, {"maxd", 25.0}}},

        // Loops that have a position on the farm. They are played in the slots of LOOP3D.
        {"truck_idle",        FEEDBACK, 0, -17.0, {},   {}, {},   {}, {{"maxd", 16.0}}},
        {"cart_roll",         ANIMALS,  0, -11.0, {},   {}, {},   {}, {{"maxd", 14.0}}},
        {"horse_steps",       ANIMALS,  0, -11.0, {},   {}, {},   {}, {{"maxd", 14.0}}},
        {"amb_bees",          AMBIENCE, 0, -14.0, {},   {}, {},   {}, {{"maxd", 10.0}}},
        {"amb_pond",          AMBIENCE, 0, -12.0, {},   {}, {},   {}, {{"maxd", 10.0}}},
        {"oven_hum_loop",     AMBIENCE, 0, -16.0, {},   {}, {},   {}, {{"maxd", 12.0}}},
        {"mill_loop",         AMBIENCE, 0, -14.0, {},   {}, {},   {}, {{"maxd", 12.0}}},
        {"loom_loop",         AMBIENCE, 0, -20.0, {},   {}, {},   {}, {{"maxd", 12.0}}},
        {"grill_sizzle_loop", AMBIENCE, 0, -16.0, {},   {}, {},   {}, {{"maxd", 12.0}}},
        {"press_loop",        AMBIENCE, 0, -14.0, {},   {}, {},   {}, {{"maxd", 12.0}}},
    });
    // clang-format on
    return table;
}

const Dictionary &Sfx::OLD() {
    static const Dictionary table = pairs({
        {"pop", "ui_tap"},
        {"coin", "coin_pick"},
        {"drop", "item_drop"},
        {"unlock", "build_done"},
        {"win", "jingle_small"},
        {"pay", "coin_pick"},
        {"register", "sale"},
        {"horn", "toot"},
        {"angry", "alert_soft"},
        {"star", "jingle_star"},
        {"quest", "jingle_mission"},
    });
    return table;
}

const Dictionary &Sfx::BUS_DB() {
    static const Dictionary table = pairs({
        {"Music", 0.0},
        {"Ambience", -6.0},
        {"Animals", -4.0},
        {"Feedback", -6.0},
        {"UI", -6.0},
        {"Jingles", -6.0},
        {"Voice", 0.0},
    });
    return table;
}

const Dictionary &Sfx::GROUPS() {
    static const Dictionary table = pairs({
        {"music", Array::make("Music")},
        {"ambience", Array::make("Ambience", "Animals")},
        {"effects", Array::make("Feedback", "UI", "Jingles")},
        {"voice", Array::make("Voice")},
    });
    return table;
}

const Dictionary &Sfx::POOL() {
    static const Dictionary table =
        pairs({{"Feedback", 6}, {"UI", 3}, {"Jingles", 3}, {"Ambience", 3}, {"Animals", 3}});
    return table;
}

// Pitches in tune with the music: 0, 2, 5, 7 and 12 semitones up; 0, 2, 5 and 7 down.
const Array &Sfx::UP() {
    static const Array pitches = Array::make(1.0, 1.1225, 1.3348, 1.4983, 2.0);
    return pitches;
}

const Array &Sfx::DOWN() {
    static const Array pitches = Array::make(1.0, 0.8909, 0.7492, 0.6674);
    return pitches;
}

const Array &Sfx::MUSIC() {
    static const Array files = Array::make("res://assets/music/feel_good_island.ogg");
    return files;
}

const Array &Sfx::AMBIENT() {
    static const Array ids = Array::make("amb_spring_day", "amb_summer_day", "amb_autumn_day", "amb_winter_day",
                                         "amb_night", "amb_winter_night", "rain", "storm_layer", "snow");
    return ids;
}

const Array &Sfx::LOOP3D() {
    static const Array slots = Array::make("mach0", "mach1", "nature", "truck", "cart");
    return slots;
}
