#pragma once

#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/variant/dictionary.hpp>

namespace godot {
class Control;
class Label;
class Panel;
class PanelContainer;
class VBoxContainer;
} // namespace godot

using namespace godot;

// The title screen: the wooden sign, and a card to start a farm, choose one or change the language.
// Signal "play_pressed": the current farm shall open.
class Menu : public CanvasLayer {
    GDCLASS(Menu, CanvasLayer)

public:
    static bool name_later;     // the player doesn't want to say his name in this run
    static const Color &WOOD(); // of the sign
    static const Color &WOOD_DARK();

    Control *ui = nullptr;
    VBoxContainer *box = nullptr; // what the card shows
    Control *overlay = nullptr;   // the list of farms or the notice of a new version
    PanelContainer *card = nullptr;
    float card_y = 0;    // where the card rests
    bool lifted = false; // above the keyboard on the screen
    String typed_name;

    void _ready() override;
    void _process(double delta) override;

    // Also for the loading screen.
    static void shades(Control *parent);
    static Control *logo(float s);
    static PanelContainer *glass_card(Control *parent);
    static Panel *bar(float frac, float height, bool stripes); // its first child is the filled part
    static void swing(Control *c);

    void _fill_card();
    void _fill_name();
    void _show_farms();
    void _show_update(const Dictionary &info);
    PanelContainer *_farm_row(int i);
    static Label *_caps(const String &text);
    static String _short(int64_t n); // money: "1.5M"

protected:
    static void _bind_methods();
};
