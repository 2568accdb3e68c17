#pragma once

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/style_box.hpp>

using namespace godot;

// The edges of one or two cards that peek out from under another: more are waiting. Source: deck.cpp.
class CardDeck : public Control {
    GDCLASS(CardDeck, Control)

public:
    static CardDeck *behind(Control *cards);      // made just before that control, so drawn under it
    void follow(const Control *top, int waiting); // every frame; null or 0: hides the edges

    void _draw() override;

protected:
    static void _bind_methods() {}

private:
    int edges = 0;
    Ref<StyleBox> look; // of the followed card
};
