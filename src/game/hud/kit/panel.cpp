#include "src/game/callable_helpers.h"
#include "src/game/hud.h"
#include "src/game/hud/kit/boxes.h"
#include "src/game/presses.h"
#include "src/game/ui.h"

#include <godot_cpp/classes/callback_tweener.hpp>
#include <godot_cpp/classes/margin_container.hpp>
#include <godot_cpp/classes/scroll_container.hpp>
#include <godot_cpp/classes/time.hpp>
#include <godot_cpp/classes/viewport.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

static constexpr float BODY_WIDTH = 600, BODY_HEIGHT = 760, NOTE_WIDTH = 570;
static constexpr int BESIDE_BAR = 8;      // gap between the rows and the scroll bar
static constexpr int NOTE_SHRINKS_BY = 3; // a note's font may be reduced by this many points to avoid wrapping
static constexpr uint64_t SLOW_MS = 40;

static HBoxContainer *tab_row(const Array &tabs, const String &current, const Callable &on_tab) {
    const float width = tabs.size() <= 3 ? 190 : tabs.size() == 4 ? 140 : 112;
    HBoxContainer *row = mirrored(hbox(8, BoxContainer::ALIGNMENT_CENTER));
    for (const String tab : tabs) {
        Button *button = put(row, UI::button("", Color(tab == current ? "ef6c00" : "8d6e63"), 24, Vector2(width, 66)));
        button->set_text(tab); // set only now: UI::button() adds an icon to some words, and a tab has no room for it
        button->connect("pressed", on_tab.bind(tab));
    }
    return row;
}

static VBoxContainer *put_scrolling_body(Control *card) {
    ScrollContainer *scroll = put(card, at_least(scroll_box(), BODY_WIDTH, BODY_HEIGHT));
    VBoxContainer *body = wide(vbox(12));
    put(scroll, Hud::_pad(body, 0, BESIDE_BAR, 0, 0));
    return body;
}

// The old rows stay until the frame ends: this may be called by the press of one of their buttons, and without any rows
// the list would lose its scroll offset.
void empty_body(Control *body) {
    for (int i = 0; i < body->get_child_count(); i++) body->get_child(i)->queue_free();
}

Button *close_button(const Callable &close) {
    Button *button = UI::button("CLOSE", Color("1e88e5"), 34, Vector2(300, 84));
    button->connect("pressed", close);
    return button;
}

Button *wired(Button *button, const ButtonSpec &spec) {
    button->set_disabled(spec.disabled);
    button->set_mouse_filter(Control::MOUSE_FILTER_PASS);
    if (spec.action.is_valid()) button->connect("pressed", spec.action);
    return button;
}

void Hud::_open_panel(const String &title, const Color &color, const Callable &fill, const Array &tabs,
                      const String &tab, const Callable &on_tab) {
    VBoxContainer *card = _dim();
    panel_name = title;
    put(card, wrapped(UI::label(title, 50, color), BODY_WIDTH));
    if (!tabs.is_empty()) put(card, tab_row(tabs, tab, on_tab));

    panel_body = put_scrolling_body(card);
    panel_fill = fill;
    panel_fill.call();

    put(card, close_button(callable_mp(this, &Hud::_clear_overlay)));
}

void Hud::refresh_panel() {
    refresh_pending = false;
    if (!panel_body) return;
    const int old_rows = int(rows_in(panel_body)), end = panel_body->get_child_count();
    empty_body(panel_body);

    const uint64_t began = Time::get_singleton()->get_ticks_msec();
    if (sheet_foot)
        _sheet_fill();
    else
        panel_fill.call();
    for (int i = end; panel_body && i < panel_body->get_child_count(); i++)
        Presses::replaced(i < end + old_rows ? panel_body->get_child(i - old_rows) : nullptr, panel_body->get_child(i));
    const uint64_t took = Time::get_singleton()->get_ticks_msec() - began;
    if (took > SLOW_MS && panel_body)
        UtilityFunctions::print(vformat("SLOW panel %d ms  nodes %d", took, panel_body->get_child_count()));
}

// A panel is as wide as its rows and notes need; in a sheet, they fill the available width.
HBoxContainer *Hud::_row(const String &title, const String &sub, const Color &sub_color,
                         const std::vector<ButtonSpec> &buttons, const Ref<Texture2D> &icon) {
    const bool several = buttons.size() > 1, has_icon = icon.is_valid();
    const bool stacked = several && has_icon; // side by side, the buttons would leave room for only two words a line
    const float text_width = sheet_foot ? 0 : (several ? 250 : 318) - (has_icon ? 50 : 0);
    const Vector2 button_size = stacked ? Vector2(140, 62) : Vector2(several ? 160 : 200, 74);

    HBoxContainer *row = mirrored(hbox(8));
    if (has_icon) put(row, _icon(icon, 100));
    VBoxContainer *texts = put(row, wide(at_least(vbox(0, BoxContainer::ALIGNMENT_CENTER), text_width, 0)));
    put(texts, leading(wrapped(UI::label(title, 27, UI::INK()))));
    put(texts, leading(wrapped(UI::label(sub, 20, sub_color))))->set_visible(!sub.is_empty());
    Control *holder = row;
    // Taller than the two buttons, to leave a gap between them and the next row's.
    if (stacked) holder = put(row, at_least(vbox(2, BoxContainer::ALIGNMENT_CENTER), 0, 146));
    for (const ButtonSpec &spec : buttons) {
        Button *button = put(holder, middle(wired(UI::button(spec.text, spec.color, 24, button_size), spec)));
        set_disabled_look(button, Color("bdbdbd"), Color("9e9e9e"), 6, Color("f5f5f5"));
    }
    return put(panel_body, row);
}

void Hud::_note(const String &text, const Color &color, int size) {
    // Slightly smaller if that avoids wrapping; otherwise the text wraps at its full size.
    const int snug = unbroken_size(text, NOTE_WIDTH, size, size - NOTE_SHRINKS_BY - 1);
    put(panel_body,
        wrapped(UI::label(text, size - snug <= NOTE_SHRINKS_BY ? snug : size, color), sheet_foot ? 0 : NOTE_WIDTH));
}

void live_note(Hud *hud, const std::function<String()> &text, const Color &color, int size) {
    hud->_note(text(), color, size);
    Label *note = vcast<Label>(hud->panel_body->get_child(-1));
    const Ref<Tween> clock = note->create_tween()->set_loops();
    clock->tween_callback(fn(note, [=] { note->set_text(text()); }))->set_delay(0.5);
}

ButtonSpec Hud::_price_button(const std::function<int64_t()> &price, const std::function<String()> &buy,
                              const Color &color, WhenBought then) {
    const int64_t told = price();
    const auto press = [=, this] {
        get_viewport()->gui_release_focus(); // stops any typing, so that the purchase can refill the whole panel
        if (price() == told) {
            const String refusal = buy();
            if (refusal.is_empty()) return then == PANEL_CLOSES ? _clear_overlay() : void();
            toast(refusal, TOAST_WARNING);
        }
        refresh_pending = true; // The row may be out of date. What replaces it has come by itself.
    };
    return {"$" + fmt(told), color, fn(this, press)};
}
