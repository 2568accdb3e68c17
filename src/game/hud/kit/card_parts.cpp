#include "src/game/hud/kit/card_parts.h"

#include "src/game/callable_helpers.h"
#include "src/game/hud.h"

#include <godot_cpp/classes/scroll_container.hpp>

void add_tabs(Control *card, const Array &tabs, const String &current, const Callable &on_tab, const TabLook &look) {
    HBoxContainer *row = put(card, hbox(look.gap));
    row->set_alignment(BoxContainer::ALIGNMENT_CENTER);
    for (const Variant &entry : tabs) {
        const String tab = entry;
        const Color color(tab == current ? "ef6c00" : "8d6e63");
        put(row, UI::button(tab, color, look.font, look.size))->connect("pressed", on_tab.bind(tab));
    }
    mirror_in_arabic(row);
}

VBoxContainer *add_scrolling_body(Control *card, const Vector2 &size, int separation) {
    ScrollContainer *scroll = put(card, memnew(ScrollContainer));
    scroll->set_custom_minimum_size(size);
    scroll->set_horizontal_scroll_mode(ScrollContainer::SCROLL_MODE_DISABLED);
    VBoxContainer *body = put(scroll, vbox(separation));
    body->set_h_size_flags(Control::SIZE_EXPAND_FILL);
    return body;
}

void add_close_button(Control *card, Hud *hud) {
    put(card, UI::button("CLOSE", Color("1e88e5"), 34, Vector2(300, 84)))->connect("pressed", fn(hud, [hud] {
                                                                                       hud->_clear_overlay();
                                                                                   }));
}

void empty_body(Control *body) {
    for (const Variant &child : body->get_children()) {
        Control *row = vcast<Control>(child);
        row->hide(); // or the new rows would stand below it for a frame
        row->queue_free();
    }
}
