#pragma once

// What the sources of FarmSchedule share: the day's windows, and one walker's state in it.

#include "src/game/schedule.h"

// A stretch of the day clock.
struct DayWindow {
    float from = 0, until = 0;

    bool holds(float t) const { return from <= t && t < until; }
    float length() const { return until - from; }
};

inline constexpr DayWindow LUNCH_TIME = {152, 178}, SLEEP_TIME = {345, 452};
inline constexpr DayWindow COFFEE_TIMES[] = {{25, 140}, {195, 320}};

// In the order in which they are wanted.
enum class Break { LUNCH, SLEEP, MORNING_COFFEE, AFTERNOON_COFFEE, NONE };
inline constexpr int BREAKS = int(Break::NONE);

inline bool is_coffee(Break which) { return which == Break::MORNING_COFFEE || which == Break::AFTERNOON_COFFEE; }

// The way to a rest place or back. Nobody walks what nobody sees: far stretches pass hidden. Source: route.cpp.
class Route {
public:
    enum End { NONE, START, GOAL };

    // He leaves by the points `out`, from a door, and comes in by `in`, through one; either may be empty, which is
    // straight to or from the road.
    // One end may lie indoors: unless the other is watched he passes the whole way hidden, in the time of the walk.
    void plan(Walker *walker, const Vector3 &to, const Array &out, const Array &in, End indoors = NONE);
    bool follow(Walker *walker, float dt); // true: he is there

    static void put(Walker *walker, const Vector3 &at); // with his load, and standing still
    static void show(Walker *walker, bool shown);       // likewise

private:
    Vector3 goal;
    Array entry;
    End indoors = NONE;
    bool hops = false;  // when his path ends he goes on hidden
    float hidden_s = 0; // left of that

    void reappear(Walker *walker);
};

struct StaffDay {
    enum Trip { AT_POST, GOING, STAYING, RETURNING };
    enum Place { HOME, CANTEEN, COFFEE_HOUSE };

    // Who he is, and his timetable.
    int64_t hash = 0; // of his staff id
    String job;       // his team
    bool night_shift = false;
    DayWindow windows[BREAKS];               // empty until his team is counted
    int taken_on[BREAKS] = {-1, -1, -1, -1}; // the day on which each was last taken in its window

    // Before he leaves.
    Break wanted = Break::NONE; // and on a trip: what it is for
    bool late = false;          // it is the owed one
    Break owed = Break::NONE;   // refused in its window
    float waited_s = 0;         // for his work to let him go
    float thirsty_s = 0;        // without a mate, wanting coffee

    // His trip.
    Trip trip = AT_POST;
    Place place = HOME;
    Held<Node3D> building;
    int seat = -1;
    float stayed_s = 0;
    Route route;
    Vector3 post; // where he left off,
    Array path;   // and where he was going
    Held<Walker> covered_by, covers;

    // What he brings back.
    float boost = 0; // share of his speed
    float boost_s = 0;

    template <typename T> T *building_as() const { return Object::cast_to<T>(building.get()); }
    bool is_inside() const { return trip == STAYING && seat < 0; } // and so not seen
    void grant(float share, float seconds);                        // unless a better one still runs
};

// teams.cpp
void start_covering(Walker *mate, Walker *absent);
void stop_covering(Walker *mate);
