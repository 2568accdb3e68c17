#pragma once

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/style_box.hpp>

using namespace godot;

// The edges of one or two cards under another card, to show that more are waiting. Source: deck.cpp.
class CardDeck : public Control {
    GDCLASS(CardDeck, Control)

public:
    static CardDeck *behind(Control *cards);      // added just before that control, so drawn under it
    void follow(const Control *top, int waiting); // call it every frame; null or 0 hides the edges

    void _draw() override;

protected:
    static void _bind_methods() {}

private:
    int edges = 0;
    Ref<StyleBox> look; // the followed card's style box, with which the edges are drawn
};
