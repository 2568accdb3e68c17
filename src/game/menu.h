#pragma once

#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/variant/dictionary.hpp>

#include <functional>

namespace godot {
class Control;
class Label;
class Panel;
class PanelContainer;
class VBoxContainer;
} // namespace godot

using namespace godot;

// The title screen: the wooden sign, and a card to start a farm, choose one or change the language.
// Signal "play_pressed": open the current farm.
class Menu : public CanvasLayer {
    GDCLASS(Menu, CanvasLayer)

public:
    static bool name_later;     // the player has put off entering a name until the next run
    static String &declined();  // the newer version that the player has declined in this run
    static const Color &WOOD(); // colour of the wooden sign
    static const Color &WOOD_DARK();

    Control *ui = nullptr;
    VBoxContainer *box = nullptr; // what the card shows
    Control *overlay = nullptr;   // the list of farms or the notice of a new version
    PanelContainer *card = nullptr;
    bool lifted = false; // the card is raised above the on-screen keyboard
    String typed_name;

    // menu/screen.cpp
    void _ready() override;
    void _process(double delta) override;
    // Shows a message for some seconds, over any screen of `host`; see UI::toast_card().
    static void toast(Node *host, int kind, const String &text);

    // menu/look.cpp, also for the loading screen
    static void shades(Control *parent);
    // Calls `fit` now, and again whenever `screen` is resized.
    static void follow_size(Control *screen, Control *part, const std::function<void()> &fit);
    static Control *logo(float s);
    static PanelContainer *glass_card(Control *parent);
    static Panel *bar(float frac, float height, bool stripes); // its first child is the filled part
    static void swing(Control *c);
    static Label *_caps(const String &text);

    // menu/card.cpp
    void _fill_card();
    void _fill_name();
    static bool _focus_first(Node *within); // false: it has nothing that takes the focus

    // menu/overlays.cpp
    void _show_farms();
    void _show_update(const Dictionary &info);
    PanelContainer *_farm_row(int i);

protected:
    static void _bind_methods();

private:
    VBoxContainer *open_overlay(); // closes the old one; returns the column for the new one's contents
    void close_overlay();
    void save_name();
};

inline constexpr float CARD_GAP = 44; // below the card
// These two move a glass card without changing its height.
void raise_card(PanelContainer *card, float by, float gap = CARD_GAP);
void slide_up(PanelContainer *card, float from, double seconds, double delay = 0); // starts `from` units lower
