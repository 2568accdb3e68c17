#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/array.hpp>
#include <godot_cpp/variant/dictionary.hpp>

class World;

using namespace godot;

// The timed power-ups that the player owns and those that are running; their effects are the world's perks.
// Signal "changed": a boost was gained, started or has ended. (economy/boosts.cpp)
class Boosts : public Node {
    GDCLASS(Boosts, Node)

public:
    World *world = nullptr;
    Dictionary inv;    // type: how many are owned
    Dictionary active; // type: seconds left; only the running ones

    static const Dictionary &TYPES(); // type: {name, text, secs, base, per}

    int price(const String &type) const;
    int count(const String &type) const;
    bool is_on(const String &type) const;
    Array worn() const;      // types of the running boosts; none on a friend's farm
    Array hud_lines() const; // name and time left of those in worn(); four lines at most

    String buy(const String &type); // "", or the refusal
    void give(const String &type, int n = 1);
    String give_random();         // returns the name of the boost
    bool use(const String &type); // starts the boost or extends its time; false: none is owned

    void _process(double delta) override;
    Dictionary to_save() const;
    void load_from(const Dictionary &saved);

protected:
    static void _bind_methods();

private:
    void _end(const String &type);
};
