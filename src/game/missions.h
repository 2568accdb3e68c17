#pragma once

#include <godot_cpp/classes/ref_counted.hpp>
#include <godot_cpp/variant/array.hpp>
#include <godot_cpp/variant/dictionary.hpp>

class World;

using namespace godot;

// Three short missions at a time, chosen from what the farm can do. The world pays the rewards. (rewards/missions.cpp)
class Missions : public RefCounted {
    GDCLASS(Missions, RefCounted)

public:
    World *world = nullptr;
    Array list; // of {type, kind, goal, have, reward, done}, oldest first; saved as it is

    void load_from(const Variant &saved); // keeps only valid, unfinished missions
    void ensure();                        // drops finished missions, then adds new ones until there are three
    void replace_lost();                  // replaces missions that the farm can no longer finish
    // Advances the missions of that type; returns those that are now finished.
    Array event(const String &type, const String &kind, int64_t n);
    static String text(const Dictionary &mission);

protected:
    static void _bind_methods() {}

private:
    Dictionary _make() const;
    Array _candidates(int levels) const;        // in random order, but new land first
    bool _has(const Dictionary &mission) const; // whether `list` has one of the same type and kind
    bool _land_near() const;
};
