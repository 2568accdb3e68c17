#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/array.hpp>
#include <godot_cpp/variant/dictionary.hpp>

class World;

using namespace godot;

// The gift boxes that wait to be opened, and what is in them: golden eggs, goods for the stalls, and cash for the goods
// that don't fit. A box is {"n": its tier, "theme": what it mainly holds, "why": key of the reason in REASONS(),
// "at": the number in the reason's text, "mul": factor on a team box's value}. Source: rewards/gifts.cpp.
class FarmGifts : public Node {
    GDCLASS(FarmGifts, Node)

public:
    static constexpr int BOX_EVERY_S = 1200; // seconds of play from one timed box to the next
    static constexpr int LEAST_GAP_S = 600;  // the least time between two boxes, unless the second is forced
    static constexpr int MOOD_FLOOR = 94;    // per cent; a record of the customers' mood above this gives a box

    World *world = nullptr;
    Array waiting;                 // oldest first
    int given = 0;                 // boxes given by award()
    double play_t = 0;             // real seconds towards the next timed box
    double clock = 0;              // real seconds of play in all
    double last_at = -LEAST_GAP_S; // value of `clock` at the last award
    int farm_dec = -1;             // tenths of the farm built so far; each further one gives a box; -1: not known
    int mood_best = MOOD_FLOOR;

    static const Array &TIERS();        // names, from tier 1
    static const Dictionary &REASONS(); // why: text
    static int tier(const Dictionary &box);
    static String tier_name(const Dictionary &box);
    static String reason(const Dictionary &box);

    Array products() const; // what the stalls on the player's own farm sell
    int64_t value(int tier) const;
    int64_t team_value(double mul) const;
    int seconds_to_next() const;

    void award(const String &why, int at = 0, bool force = false);
    void on_farm(int percent);
    void on_mood(int percent);
    void send_boxes(int tier, int count); // adds boxes that the web service has sent
    void award_team(double mul, int nth, int players);
    Dictionary open_next(); // {box, gold, items: {kind: count}, cash}; empty when none waits

    void _ready() override;
    Dictionary to_save() const;
    void load_from(const Dictionary &saved);

protected:
    static void _bind_methods() {}

private:
    void _tick(double delta);
    Dictionary _add_box(int tier, const String &why, int at);
    Array _kinds_in(const Dictionary &box) const;
    int _stock(const String &kind, int count); // puts goods on the stalls; returns how many found room
};
