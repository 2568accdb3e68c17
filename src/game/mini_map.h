#pragma once

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/variant/array.hpp>
#include <godot_cpp/variant/dictionary.hpp>

#include <optional>

class TruckDepot;
class World;

using namespace godot;

// The farm's areas as two rows of cards at the bottom of the screen, with the farmhouse, the trucks and the player on
// them. It follows the player, can be dragged sideways, and a tap travels. (map/mini_map/)
class MiniMap : public Control {
    GDCLASS(MiniMap, Control)

public:
    static constexpr float CARD_WIDTH = 112, GAP = 8, COLUMN = CARD_WIDTH + GAP;

    World *world = nullptr; // set before it enters the tree

    // mini_map/strip.cpp: where things are, in the control's own units
    static const Dictionary &SHORT();             // area: the name on its card
    static String short_name(const String &area); // not translated yet
    static const Vector2 &SIGN_SIZE();            // of the wooden signs at both ends
    static int _per_row();
    static int _area_at(float x); // index of the area that holds this x of the farm; -1: none

    float _scroll = 0;

    void _ready() override;
    void _process(double delta) override;
    Rect2 _card(int area) const;
    Rect2 _sign_rect(int side) const; // 0: left, 1: right
    bool _more(int side) const;       // cards lie beyond that edge
    float _max_scroll() const;
    float _scroll_for(int area) const;
    int _here() const;
    Array _stops() const;                                      // depots and docks
    std::optional<Vector2> _stop_pos(TruckDepot *depot) const; // none: it lies in no area

    // mini_map/touch.cpp
    void _gui_input(const Ref<InputEvent> &event) override;
    void _tap(const Vector2 &at);

    // mini_map/draw.cpp
    void _draw() override;

protected:
    static void _bind_methods() {}

private:
    float _redraw_t = 0; // seconds since the last time
    float _hold = 0;     // seconds until it follows the player again
    int _touch = -1;     // the finger on it
    Vector2 _press_pos;
    float _press_scroll = 0;
    bool _dragged = false;

    void _scroll_by_hand(float to, float hold_s);
    void _touched(int finger, bool pressed, const Vector2 &at);
    void _drag_to(const Vector2 &at);

    void _draw_card(int area, bool lit);
    void _draw_slots(const String &area, const Rect2 &card, bool owned);
    void _draw_name(const String &area, const Rect2 &card, bool owned);
    void _draw_house();
    void _draw_truck(const Vector2 &at, Color color, bool waiting);
    void _draw_edge(int side);
};
