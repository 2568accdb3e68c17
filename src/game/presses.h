#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/callable.hpp>
#include <godot_cpp/variant/rect2.hpp>

#include <unordered_set>
#include <vector>

namespace godot {
class Control;
class InputEvent;
class ScrollContainer;
} // namespace godot

using namespace godot;

// A press counts for what the player has seen. What has just appeared under the finger takes none for its first half
// second, and a button whose panel is going takes none at all. Nor does a row of a list that is still moving: that
// press only stops the list. This node knows of every button that joins the tree: nobody has to ask it.
//
// Panels are filled anew all the time, so a button that comes back in its place and says what it said is the old one:
// ten quick taps on BUY buy ten. Another price on it, or another row that slid into its place, is new. A button says
// its own text and the title of its row. Of the numbers only a price on the button itself counts: the others tick.
//
// Main makes it. Source: ui/presses.cpp.
class Presses : public Node {
    GDCLASS(Presses, Node)

public:
    // For what takes clicks without being a button. The callable gets the input that counts.
    static void watch(Control *control, const Callable &on_input = Callable());
    // For rows that may say the same and mean another, such as two guests of one name. On the row or the button.
    static void tell_apart(Control *control, const Variant &by);
    static bool would_count(const Control *control); // a press on its middle, now
    static ScrollContainer *list_around(Node *node); // that it scrolls with; null: none

    Presses();
    ~Presses() override;
    void _ready() override;
    void _process(double delta) override;

protected:
    static void _bind_methods() {}

private:
    // A place on the screen and what stands there, whichever node shows it.
    struct Sight {
        uint64_t control = 0; // the latest that showed it
        uint32_t words = 0;
        Rect2 place, in_list; // on the screen, and in the list that it scrolls with
        Rect2 open;           // the part of `place` that the list lets through
        Vector2 list_size;    // zero: it is in none
        uint64_t since_ms = 0, last_ms = 0;
        bool moves = false; // with its list, since the look before

        bool is_same(const Sight &other) const;
        bool has_scrolled(const Sight &before) const;
    };

    static Presses *inst;
    std::unordered_set<uint64_t> watched; // instance ids
    std::vector<Sight> sights;            // of the last half second
    uint64_t now_ms = 0;                  // when this frame began; an event may be as old as the frame before
    uint64_t look_ms = 0, look_before_ms = 0;
    uint64_t held = 0; // the control that has taken a press
    uint32_t held_words = 0;

    static Sight sight_of(const Control *control);
    const Sight *_find(const Sight &seen_now) const;
    void _look();
    bool _counts(const Control *control, const Vector2 &at) const;
    bool _refuses(Control *control, const InputEvent *event);
};
