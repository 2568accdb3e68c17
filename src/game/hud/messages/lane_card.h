#pragma once

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/tween.hpp>

namespace godot {
class Label;
}

using namespace godot;

// One place in the toast lane. It holds any content, takes on its size, opens and closes the gap for it, and frees
// itself after leaving. Source: lane_card.cpp.
class LaneCard : public Control {
    GDCLASS(LaneCard, Control)

public:
    String key;           // another toast with this text gets no card, but raises this card's repeat count
    bool leaving = false; // the card is moving out and no longer counts as shown

    Control *content() const { return held; }
    bool is_timed() const { return seconds > 0; }
    void hold(Control *content, float for_s); // replaces the old content; 0 s: stays until leave()
    void enter();
    void count_repeat();
    void age(float dt);
    void make_way(int waiting); // shortens the time left if others are waiting, and shows how many
    void leave();

protected:
    static void _bind_methods() {}

private:
    Control *held = nullptr;
    Label *count = nullptr; // a label in the content for repeats or waiting toasts, if it has one
    float seconds = 0, left_s = 0;
    int repeats = 1, waiting_shown = 0;
    Ref<Tween> motion;

    void fit();
};
