#pragma once

#include "src/game/lang.h"
#include "src/game/ui.h"

#include <godot_cpp/classes/button.hpp>
#include <godot_cpp/classes/h_box_container.hpp>
#include <godot_cpp/classes/label.hpp>
#include <godot_cpp/classes/panel_container.hpp>
#include <godot_cpp/classes/texture_rect.hpp>
#include <godot_cpp/classes/v_box_container.hpp>

// The plain pieces that the HUD is put together from. Those made here let touches through.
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

HBoxContainer *hbox(int separation);
VBoxContainer *vbox(int separation);
PanelContainer *plate(const Ref<StyleBox> &style);
TextureRect *picture_box(const Ref<Texture2D> &texture, const Vector2 &size); // the picture keeps its shape
Ref<StyleBoxFlat> with_margins(const Ref<StyleBoxFlat> &style, float left, float right, float top, float bottom);

// The HUD's root is never mirrored, so rows turn round by hand in Arabic.
HorizontalAlignment reading_start();
void mirror_in_arabic(Control *row);
// A text that is translated already: shown as it is, from where reading starts.
Label *ready_label(const String &text, int size, const Color &color);
void wrap_text(Label *label, float min_width); // between words, and takes the width that is left
