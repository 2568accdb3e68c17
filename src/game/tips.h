#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/array.hpp>
#include <godot_cpp/variant/dictionary.hpp>

class World;

using namespace godot;

// Explains each feature once on a farm, when the player first meets it: on the HUD's card, one at a time, never during
// the tutorial, a visit or a pause. Source: guidance/tips.cpp.
class FarmTips : public Node {
    GDCLASS(FarmTips, Node)

public:
    static const Dictionary &TEXT(); // key: tip

    World *world = nullptr;
    Dictionary seen; // keys of the tips that were shown
    Array queue;     // keys; a warning is "!" and its text

    void _process(double delta) override;

    void show(const String &key);   // once per farm, however often it is called
    void alert(const String &text); // a warning: goes first, even before the tutorial, and may come again
    bool warns() const { return show_time > 0 && is_warning; }
    void _dismiss();
    bool lessons_come_first() const;

    Array to_save() const; // the record's "tips"
    // A farm that is not `fresh` and has no "tips" was saved before the game had any, and needs none.
    void load_from(const Dictionary &farm, bool fresh);

protected:
    static void _bind_methods();

private:
    // Countdowns in real seconds, whatever the game's speed.
    float show_time = 0; // until the card on screen disappears
    float gap_time = 2;  // until the next card may appear
    float watch_time = 3;
    bool is_warning = false; // the latest card is a warning

    void _watch();
    void _show_next();
    void _take_card_away();
};
