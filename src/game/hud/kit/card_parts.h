#pragma once

#include "src/game/hud/kit/boxes.h"

class Hud;

// What the card of every panel has under its title. Each is appended to the column that Hud::_dim() answers.

struct TabLook {
    Vector2 size;
    int font, gap;
};
void add_tabs(Control *card, const Array &tabs, const String &current, const Callable &on_tab, const TabLook &look);
VBoxContainer *add_scrolling_body(Control *card, const Vector2 &size, int separation);
void add_close_button(Control *card, Hud *hud);

// Before a body is filled again. Its rows live to the end of the frame, for one of their buttons may be calling.
void empty_body(Control *body);
