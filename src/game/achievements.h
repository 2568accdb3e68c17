#pragma once

#include <godot_cpp/classes/ref_counted.hpp>
#include <godot_cpp/variant/array.hpp>
#include <godot_cpp/variant/dictionary.hpp>

class World;

using namespace godot;

// Lifetime counters with three goals each: every goal earns money and a star, the third also a boost.
// (rewards/achievements.cpp)
class Achievements : public RefCounted {
    GDCLASS(Achievements, RefCounted)

public:
    static constexpr int TIERS = 3;

    World *world = nullptr;
    Dictionary counts; // counter: its value; never goes down
    Dictionary tiers;  // key: how many of its goals are reached
    int bonus = 0;     // extra stars from the calendar, the album and the areas' checklists

    static const Array &LIST();           // of [key, text, [three goals]]
    static Array info(const String &key); // the key's row in LIST(); empty if there is none
    static int max_stars();
    static int64_t goal(const Array &row, int t); // goal number t, from 0; the last goal if t is higher
    static String goal_text(const Array &row, int t);

    int stars() const;
    int tier(const String &key) const;
    int64_t count(const String &key) const;
    int64_t reward(int t) const; // what goal number t, from 0, pays now

    void event(const String &key, int64_t n);         // adds n to the counter
    void set_state(const String &key, int64_t value); // for counters that mirror a state of the farm
    void add_bonus(int n);

    Dictionary to_save() const;
    void load_from(const Dictionary &saved);

protected:
    static void _bind_methods() {}

private:
    void _pay(const Array &row, int t);
};
