#pragma once

#include "src/game/lang.h"
#include "src/game/ui.h"

#include <godot_cpp/classes/button.hpp>
#include <godot_cpp/classes/center_container.hpp>
#include <godot_cpp/classes/grid_container.hpp>
#include <godot_cpp/classes/h_box_container.hpp>
#include <godot_cpp/classes/label.hpp>
#include <godot_cpp/classes/panel_container.hpp>
#include <godot_cpp/classes/scroll_container.hpp>
#include <godot_cpp/classes/texture_rect.hpp>
#include <godot_cpp/classes/tween.hpp>
#include <godot_cpp/classes/v_box_container.hpp>

#include <functional>

class Hud;
struct ButtonSpec;

// The plain pieces that the HUD is built from. The boxes made here let touches through.
//
//   HBoxContainer *row = put(card, hbox(8));
//   put(row, picture_box(texture, Vector2(46, 46)));

template <typename T> T *put(Node *parent, T *child) {
    parent->add_child(child);
    return child;
}

template <typename T> T *untouchable() {
    T *control = memnew(T);
    control->set_mouse_filter(Control::MOUSE_FILTER_IGNORE);
    return control;
}

HBoxContainer *hbox(int separation, BoxContainer::AlignmentMode alignment = BoxContainer::ALIGNMENT_BEGIN);
VBoxContainer *vbox(int separation, BoxContainer::AlignmentMode alignment = BoxContainer::ALIGNMENT_BEGIN);
GridContainer *grid(int columns, int h_separation, int v_separation);
CenterContainer *centred(Control *child);
PanelContainer *plate(const Ref<StyleBox> &style, Control *child = nullptr);
ScrollContainer *scroll_box();                                                          // scrolls up and down
TextureRect *picture_box(const Ref<Texture2D> &texture, const Vector2 &size);           // keeps the aspect ratio
Button *icon_button(const String &icon, const Color &color, float size, int icon_size); // square, without text
void fill_parent(Control *control, float sides, float top, float bottom);               // leaves these margins
Button *press_area(PanelContainer *card, const Callable &on_press); // makes a button of the whole card
// Hides the children now and frees them when the frame ends: one may be the button whose press led here, and Godot goes
// on asking that button whether it is in the tree.
void empty_now(Node *parent);
int64_t rows_in(const Node *parent); // without those that are about to be freed
Ref<StyleBoxFlat> with_margins(const Ref<StyleBoxFlat> &style, float left, float right, float top, float bottom);
Ref<StyleBoxFlat> padded(const Ref<StyleBoxFlat> &style, float sides, float top, float bottom);

// The HUD's root is never mirrored, so rows are mirrored by hand in Arabic.
HorizontalAlignment reading_start();
void mirror_in_arabic(Control *row);
// For numbers and text written by players: never translated.
Label *verbatim_label(const String &text, int size, const Color &color, int outline = 0);
// For text that is already translated. Aligned to the side where reading starts.
Label *ready_label(const String &text, int size, const Color &color);

// ---- Settings that return their control: put(row, wide(wrapped(UI::label(text, 23, NOTE_INK()))));

// Takes its share of the row's spare width.
template <typename T> T *wide(T *control) {
    control->set_h_size_flags(Control::SIZE_EXPAND_FILL);
    return control;
}

// Keeps its own height, centred vertically in the row.
template <typename T> T *middle(T *control) {
    control->set_v_size_flags(Control::SIZE_SHRINK_CENTER);
    return control;
}

template <typename T> T *at_least(T *control, float width, float height) {
    control->set_custom_minimum_size(Vector2(width, height));
    return control;
}

// Mirrored as a whole in Arabic, alignments included: mirror nothing in it by hand.
template <typename T> T *mirrored(T *control) {
    control->set_layout_direction(Lang::arabic() ? Control::LAYOUT_DIRECTION_RTL : Control::LAYOUT_DIRECTION_INHERITED);
    return control;
}

// The largest font size at which no line of the text has to wrap, but at least `smallest`.
int unbroken_size(const String &text, float width, int largest, int smallest);

Label *wrapped(Label *label, float min_width = 0);
Label *leading(Label *label);      // aligned left, or right where the layout is mirrored
Label *untranslated(Label *label); // for names and numbers

// ---- Looks

const Color &NOTE_INK(), &HEADING_INK(), &DONE_INK(); // text colours on a cream card

void set_styles(Control *control, std::initializer_list<const char *> names, const Ref<StyleBox> &style);
void set_ink(Button *button, const Color &ink); // the text colour in every state but disabled
// `thickness`: of the lower edge, into which a pressed button sinks. `darker`: how much pressing darkens it, 0 to 1.
void set_raised_look(Button *button, const Color &fill, const Color &edge, int thickness, float darker);
void set_disabled_look(Button *button, const Color &fill, const Color &edge, int edge_width, const Color &ink);
Ref<Tween> pulse(Control *control, float scale, double seconds); // grows and shrinks until the tween is killed

// ---- The pieces of a panel (panel.cpp, overlay.cpp)

void put_fitted(Control *overlay, Control *card); // centred, shrunk to fit the screen
void live_note(Hud *hud, const std::function<String()> &text, const Color &color, int size); // for countdowns
void empty_body(Control *body);
Button *close_button(const Callable &close);
Button *wired(Button *button, const ButtonSpec &spec); // sets its action and state; dragging it scrolls the list
