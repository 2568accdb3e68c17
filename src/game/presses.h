#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/rect2.hpp>

namespace godot {
class Control;
class ScrollContainer;
} // namespace godot

using namespace godot;

// Which presses count. A press is a tap: a finger that travels walks or scrolls, and presses nothing. The second click
// of a double click does nothing where something else lies by then: another price, the next row or question. And what
// the game itself has opened takes no press for its first half second. All else acts at once.
//
// Main makes it. It sees every press before the controls do, so nobody has to ask it. Source: ui/presses.cpp.
class Presses : public Node {
    GDCLASS(Presses, Node)

public:
    static constexpr float TAP_TRAVEL = 24; // viewport units; a finger that has gone so far doesn't tap

    // For whatever may show itself unasked, when it does. What opens by a press acts at once all the same.
    static void came(Node *card);
    // For a row or button that may say the same and mean another: two guests of one name, a switch that is on or off.
    static void tell_apart(Control *part, const Variant &by);
    static ScrollContainer *list_around(Node *node); // that it scrolls with; null: none

    Presses();
    ~Presses() override;
    void _process(double delta) override;
    void _input(const Ref<InputEvent> &event) override;

protected:
    static void _bind_methods() {}

private:
    static Presses *inst;
    double clock_s = 0;       // a long frame adds little: he has seen nothing new in it
    bool player_acts = false; // what happens now is his press's doing
    struct {
        double at_s = -1;
        Vector2 at;
        Rect2 place;   // on its button; a second click comes down there
        String words;  // of the button
    } last;            // that counted
    uint64_t held = 0; // the button that has it, while the finger is down

    bool _is_there(const Node *node) const;
    void _begin(Control *control, const Vector2 &at);
    void _follow(const Vector2 &at);
    void _refuse(Control *control);
};
