#pragma once

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/variant/dictionary.hpp>

#include <optional>
#include <vector>

namespace godot {
class Node3D;
}
class TruckDepot;
class World;

using namespace godot;

// The farm's areas as two rows of cards at the bottom of the screen, with the farmhouse, the trucks and the player on
// them. It follows the player and can be dragged sideways; a tap travels to that place. On a shared map it shows the
// four plots instead, while the player is away from home or has asked for it. (map/mini_map/)
class MiniMap : public Control {
    GDCLASS(MiniMap, Control)

public:
    static constexpr float CARD_WIDTH = 112, GAP = 8, COLUMN = CARD_WIDTH + GAP;

    World *world = nullptr; // set before it enters the tree

    // mini_map/strip.cpp: where things are, in the control's own units. Areas are given by their index in the
    // catalogue.
    enum Edge { WEST, EAST };
    struct Stop {
        const TruckDepot *depot;
        Vector2 at;
    };
    float _scroll = 0;

    static const Dictionary &SHORT();             // area id: the name on its card
    static String short_name(const String &area); // not translated yet
    static const Vector2 &SIGN_SIZE();            // of the wooden signs at both ends
    static int _area_at(float x);                 // the area at this x on the farm; -1: none
    Rect2 _card(int area) const;
    Rect2 _sign_rect(Edge edge) const;
    bool _more(Edge edge) const; // there are more cards beyond that edge
    float _max_scroll() const;
    std::vector<Stop> _stops() const; // the truck yards, then the factories' docks

    void _ready() override;
    void _process(double delta) override;

    // mini_map/touch.cpp
    void _gui_input(const Ref<InputEvent> &event) override;

    // mini_map/draw.cpp
    void _draw() override;

    // mini_map/map_view.cpp
    bool _showing_map() const;
    Rect2 _chip_rect() const; // the MAP/FARM button, which switches between the shared map and the farm's cards
    Vector2 _mp(const Vector3 &on_map) const;
    Rect2 _plot_rect(int slot) const;

protected:
    static void _bind_methods() {}

private:
    float _redraw_t = 0; // seconds since the last redraw
    float _hold = 0;     // seconds until the cards scroll with the player again

    static int _area_count();
    static String _area_id(int area);
    static int _per_row();
    int _here() const;
    float _scroll_for(int area) const;
    // Where on the cards something at this x on the farm is shown. `margin` (to the sides of the card) and `height` are
    // shares of the card's size.
    std::optional<Vector2> _spot(float x, float margin, float height) const;

    int _touch = -1; // the finger on the strip; -1: none
    Vector2 _press_pos;
    float _press_scroll = 0;
    bool _dragged = false;
    float _tapped_t = 1; // seconds since the last tap
    Vector2 _tapped_at;

    void _touched(int finger, bool pressed, const Vector2 &at);
    void _drag_to(const Vector2 &at);
    void _scroll_by_hand(float to, float hold_s);
    void _tap(const Vector2 &at);

    void _draw_farm();
    void _draw_card(int area, bool lit);
    void _draw_slots(const String &area, const Rect2 &card, bool owned);
    void _draw_name(const String &area, const Rect2 &card, bool owned);
    void _draw_outlined(const String &text, const Vector2 &at, int size, const Color &ink, const Color &outline);
    void _draw_house(const Vector2 &at);
    void _draw_truck(const Stop &stop);
    void _draw_edge(Edge edge);

    bool _chip_map = false; // the player has switched to the shared map while at home

    bool _map_on() const;
    bool _has_chip() const;
    void _draw_map();
    void _draw_plot(int slot, int peer);
    void _draw_walker(const Node3D *walker, float radius, const Color &color);
    void _draw_chip();
    void _tap_map(const Vector2 &at);
    void _travel_to_plot(int slot);
};
