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
// Signal "play_pressed": the current farm shall open.
class Menu : public CanvasLayer {
    GDCLASS(Menu, CanvasLayer)

public:
    static bool name_later;     // the player doesn't want to say his name in this run
    static String &declined();  // the newer version that he doesn't want in this run
    static const Color &WOOD(); // of the sign
    static const Color &WOOD_DARK();

    Control *ui = nullptr;
    VBoxContainer *box = nullptr; // what the card shows
    Control *overlay = nullptr;   // the list of farms or the notice of a new version
    PanelContainer *card = nullptr;
    bool lifted = false; // above the keyboard on the screen
    String typed_name;

    // menu/screen.cpp
    void _ready() override;
    void _process(double delta) override;
    // For some seconds over whatever screens `host` shows; see UI::toast_card().
    static void toast(Node *host, int kind, const String &text);

    // menu/look.cpp, also for the loading screen
    static void shades(Control *parent);
    static void follow_size(Control *screen, Control *part, const std::function<void()> &fit); // now and at each change
    static Control *logo(float s);
    static PanelContainer *glass_card(Control *parent);
    static Panel *bar(float frac, float height, bool stripes); // its first child is the filled part
    static void swing(Control *c);
    static Label *_caps(const String &text);

    // menu/card.cpp
    void _fill_card();
    void _fill_name();
    static bool _focus_first(Node *within); // false: it has nothing for the keyboard

    // menu/overlays.cpp
    void _show_farms();
    void _show_update(const Dictionary &info);
    PanelContainer *_farm_row(int i);

protected:
    static void _bind_methods();

private:
    VBoxContainer *open_overlay(); // closes the old one; what the new one's card shows
    void close_overlay();
    void save_name();
};

// A glass card stays as high as what it holds while it moves.
inline constexpr float CARD_GAP = 44; // below it
void raise_card(PanelContainer *card, float by, float gap = CARD_GAP);
void slide_up(PanelContainer *card, float from, double seconds, double delay = 0); // from so far below
