#include "src/game/callable_helpers.h"
#include "src/game/clocks.h"
#include "src/game/hud.h"
#include "src/game/hud/kit/boxes.h"
#include "src/game/net.h"
#include "src/game/sfx.h"

#include <godot_cpp/classes/color_rect.hpp>
#include <godot_cpp/classes/property_tweener.hpp>
#include <godot_cpp/classes/style_box_empty.hpp>

static constexpr double FADE_S = 0.18;
static constexpr float AIR_ABOVE = 40; // free space above the sheet, at least; a tap there closes the sheet
static constexpr int LONG_LABEL = 9;   // labels with this many characters or more get smaller letters
static constexpr int64_t MINUTE_S = 60, HOUR_S = 3600;

void Hud::show_room(int peer) {
    Net &net = *Net::inst;
    if (!net.roster.has(peer) || peer == net.my_id()) return;
    room_sheet = _bottom_sheet();
    room_seen = String();
    room_news = net.unseen.get(peer, 0);
    net.seen_events(peer);
    room_peer = peer;
    _fill_room();
}

// ---- The frame

static void close_on_tap(Hud *hud, Control *backdrop) {
    Button *button = memnew(Button);
    button->set_anchors_preset(Control::PRESET_FULL_RECT);
    button->set_focus_mode(Control::FOCUS_NONE);
    set_styles(button, {"normal", "hover", "pressed", "disabled"}, Ref<StyleBoxEmpty>(memnew(StyleBoxEmpty)));
    put(backdrop, button)->connect("pressed", callable_mp(hud, &Hud::_clear_overlay));
}

// The sheet can't scroll, so it shrinks if the screen is not high enough.
static void keep_on_screen(Control *sheet) {
    const Callable fit = fn(sheet, [sheet] {
        const Vector2 size = sheet->get_size();
        const float scale =
            std::min(1.f, (sheet->get_parent_control()->get_size().y - AIR_ABOVE) / std::max(size.y, 1.f));
        sheet->set_pivot_offset(Vector2(size.x / 2, size.y));
        sheet->set_scale(Vector2(scale, scale));
    });
    for (Control *sized : {sheet, sheet->get_parent_control()}) sized->connect("resized", fit);
}

VBoxContainer *Hud::_bottom_sheet() {
    ColorRect *backdrop = _cover();
    backdrop->set_color(Color(backdrop->get_color(), 0.55f));
    close_on_tap(this, backdrop);

    const Ref<StyleBoxFlat> look = padded(UI::flat(SH_BG(), 52, SH_EDGE(), 0, 18), 30, 14, 40 + inset_bottom);
    for (const Corner corner : {CORNER_BOTTOM_LEFT, CORNER_BOTTOM_RIGHT}) look->set_corner_radius(corner, 0);
    look->set_border_width(SIDE_TOP, 8);

    PanelContainer *sheet = mirrored(plate(look));
    sheet->set_mouse_filter(Control::MOUSE_FILTER_STOP);
    sheet->set_anchors_preset(Control::PRESET_BOTTOM_WIDE);
    sheet->set_v_grow_direction(Control::GROW_DIRECTION_BEGIN);
    sheet->set_h_grow_direction(Control::GROW_DIRECTION_BOTH);
    _phone_width(sheet, 0);
    keep_on_screen(put(overlay, sheet));

    sheet->set_modulate(Color(C_WHITE, 0));
    sheet->create_tween()->tween_property(sheet, "modulate:a", 1.0, FADE_S);
    return put(sheet, vbox(20));
}

// ---- Pieces of the sheet

template <typename Box> static Box *spread_over(Button *button, Box *content) {
    content->set_anchors_preset(Control::PRESET_FULL_RECT);
    return put(button, content);
}

Button *Hud::_card_tile(const String &label, const String &icon, const Color &color, bool disabled,
                        const Callable &on_press) {
    Button *tile = wide(wired(_sbtn("", color, 22, 132), {"", color, on_press, disabled}));
    VBoxContainer *content = spread_over(tile, vbox(4, BoxContainer::ALIGNMENT_CENTER));
    content->set_offset(SIDE_BOTTOM, -8); // leaves out the button's thick lower edge
    put(content, picture_box(UI::icon(icon), Vector2(0, 44)))->set_modulate(Color(C_WHITE, disabled ? 0.5f : 1));
    put(content, wrapped(UI::label(label, label.length() < LONG_LABEL ? 23 : 20, C_WHITE, 6)));
    return tile;
}

void Hud::_tool_row(Control *list, const String &icon, const String &label, const String &note, const Color &color,
                    const Callable &on_press) {
    if (list->get_child_count() > 0) put(list, at_least(untouchable<ColorRect>(), 0, 4))->set_color(Color("f3e6c8"));

    Button *button = put(list, at_least(memnew(Button), 0, 94));
    button->set_focus_mode(Control::FOCUS_NONE);
    set_styles(button, {"normal", "hover", "focus"}, Ref<StyleBoxEmpty>(memnew(StyleBoxEmpty)));
    set_styles(button, {"pressed"}, UI::flat(Color(C_BLACK, 0.05f), 20));
    button->connect("pressed", fn(button, [] { Sfx::inst->play("ui_tap"); }));
    wired(button, {"", color, on_press});

    HBoxContainer *row = spread_over(button, hbox(16));
    row->set_offset(SIDE_LEFT, 16);
    row->set_offset(SIDE_RIGHT, -16);
    put(row, picture_box(UI::icon(icon), Vector2(44, 44)));
    put(row, wide(leading(UI::label(label, 26, color))));
    if (!note.is_empty()) put(row, UI::label(note, 19, SH_MUTED()));
}

String Hud::_ago(int64_t unix_time) {
    const int64_t seconds = clocks::whole_date_s() - unix_time;
    if (seconds < MINUTE_S) return "JUST NOW";
    return seconds < HOUR_S ? vformat("%d MIN AGO", seconds / MINUTE_S) : vformat("%d H AGO", seconds / HOUR_S);
}
