#include "src/game/callable_helpers.h"
#include "src/game/hud.h"
#include "src/game/hud/kit/boxes.h"
#include "src/game/presses.h"
#include "src/game/ui.h"

#include <godot_cpp/classes/color_rect.hpp>
#include <godot_cpp/classes/margin_container.hpp>
#include <godot_cpp/classes/property_tweener.hpp>
#include <godot_cpp/classes/scroll_container.hpp>
#include <godot_cpp/classes/tween.hpp>
#include <godot_cpp/classes/v_scroll_bar.hpp>
#include <godot_cpp/classes/viewport.hpp>

static constexpr float PHONE_WIDTH = 720;
static constexpr float SIDE_GAP = 18, TOP_GAP = 136, BOTTOM_GAP = 26;
static constexpr int MARGIN = 26; // between the sheet's sides and its contents
static constexpr double FADE_S = 0.18;
static constexpr double LAYOUT_S = 0.05; // after this time, new rows have their final size

VBoxContainer *Hud::sheet_card() {
    _cover();
    PanelContainer *sheet = mirrored(plate(padded(UI::flat(SH_BG(), 52, SH_EDGE(), 8, 18), 8, 8, 8)));
    sheet->set_mouse_filter(Control::MOUSE_FILTER_STOP);
    sheet->set_anchors_preset(Control::PRESET_FULL_RECT);
    sheet->set_offset(SIDE_TOP, inset_top + TOP_GAP);
    sheet->set_offset(SIDE_BOTTOM, -BOTTOM_GAP);
    _phone_width(sheet, SIDE_GAP);
    overlay->add_child(sheet);

    sheet->set_modulate(Color(1, 1, 1, 0));
    sheet->create_tween()->tween_property(sheet, "modulate:a", 1.0, FADE_S);
    return put(sheet, vbox(0));
}

void Hud::_open_sheet(const String &title, const Color &color, const Callable &fill) {
    VBoxContainer *card = sheet_card();
    panel_name = title;

    HBoxContainer *header = hbox(12);
    sheet_title = put(header, wide(leading(UI::label(title, 46, color))));
    sheet_buttons = put(header, hbox(4, BoxContainer::ALIGNMENT_END));
    put(card, _pad(header, MARGIN, MARGIN, 22, 14));

    ScrollContainer *scroll = put(card, scroll_box());
    scroll->set_v_size_flags(Control::SIZE_EXPAND_FILL);
    panel_body = wide(vbox(18));
    put(scroll, _pad(panel_body, MARGIN, MARGIN, 4, 24));

    put(card, at_least(memnew(ColorRect), 0, 4))->set_color(SH_RULE());
    sheet_foot = vbox(10);
    put(card, _pad(sheet_foot, MARGIN, MARGIN, 18, 22));

    panel_fill = fill;
    _sheet_fill();
}

void Hud::_sheet_fill() {
    empty_now(sheet_buttons);
    empty_now(sheet_foot);
    sheet_has_foot = false;
    panel_fill.call();
    if (sheet_foot && !sheet_has_foot) _foot({{"CLOSE", Color("1e88e5"), callable_mp(this, &Hud::_clear_overlay)}});
}

void Hud::_scroll_sheet(float share) {
    ScrollContainer *list = Presses::list_around(panel_body);
    if (!list) return;
    const auto scroll = [list, share] { list->set_v_scroll(int(share * list->get_v_scroll_bar()->get_max())); };
    share > 0 ? after(list, LAYOUT_S, scroll) : scroll();
}

void Hud::_foot(const std::vector<ButtonSpec> &buttons) {
    sheet_has_foot = true;
    HBoxContainer *row = put(sheet_foot, hbox(14));
    for (const ButtonSpec &spec : buttons) put(row, wide(wired(_sbtn(spec.text, spec.color, 30, 96), spec)));
}

void Hud::_foot_note(const String &text) { put(sheet_foot, wrapped(UI::label(text, 21, NOTE_INK()))); }

Button *Hud::_sbtn(const String &label, const Color &color, int font, int height) {
    Button *button = UI::button(label, color, font, Vector2(0, float(height)));
    set_disabled_look(button, Color("bcaaa4"), Color("a1887f"), 6, Color("f5f5f5"));
    return button;
}

MarginContainer *Hud::_pad(Control *control, int left, int right, int top, int bottom) {
    MarginContainer *margins = wide(memnew(MarginContainer));
    margins->add_theme_constant_override("margin_left", left);
    margins->add_theme_constant_override("margin_right", right);
    margins->add_theme_constant_override("margin_top", top);
    margins->add_theme_constant_override("margin_bottom", bottom);
    margins->add_child(control);
    return margins;
}

void Hud::_phone_width(Control *control, float inset) {
    const Callable fit = fn(control, [this, control, inset] {
        const Vector2 screen = get_viewport()->get_visible_rect().size;
        const float side = inset + (screen.x > screen.y ? (screen.x - PHONE_WIDTH) / 2 : 0);
        control->set_offset(SIDE_LEFT, side);
        control->set_offset(SIDE_RIGHT, -side);
    });
    overlay->connect("resized", fit);
    fit.call();
}
