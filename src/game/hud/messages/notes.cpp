#include "src/game/callable_helpers.h"
#include "src/game/hud.h"
#include "src/game/hud/kit/boxes.h"
#include "src/game/joystick.h"
#include "src/game/presses.h"
#include "src/game/services.h"
#include "src/game/world.h"

#include <godot_cpp/classes/callback_tweener.hpp>
#include <godot_cpp/classes/method_tweener.hpp>
#include <godot_cpp/classes/property_tweener.hpp>

constexpr size_t NOTES_WAITING = 4;
constexpr float NOTE_STAY_S = 2.8f;
constexpr float GIVE_WAY_SPEED = 1500; // how fast a note moves clear of other things; units per second
constexpr int MED_URGENT_S = 60;

namespace {
struct NoteLook {
    int radius, border;
    float left, right, above; // content margins
    float picture;
    int font;
    float text_width;
    float hurried_s; // how long the note stays if another one is waiting
};
} // namespace
constexpr NoteLook WIDE_NOTE{26, 5, 14, 20, 10, 104, 30, 440, NOTE_STAY_S};
constexpr NoteLook UPRIGHT_NOTE{22, 4, 10, 14, 6, 64, 22, 340, 2};

// ---- Notes

void Hud::notify(const String &pet, const String &title, const String &body) {
    notify_pic(_pet_icon(pet), title, body);
}

void Hud::notify_gift(const Dictionary &gift, const String &title, const String &body) {
    notify_pic(_gift_tex(gift), title, body);
}

void Hud::notify_pic(const Ref<Texture2D> &picture, const String &title, const String &body) {
    if (notes.size() < NOTES_WAITING) notes.push_back({picture, title, body});
    if (!note) _next_note();
}

// The title wraps. The body widens the card, and wraps only when the card is as wide as the screen.
static PanelContainer *note_card(const NoteLook &look, const Ref<Texture2D> &picture, const String &title,
                                 const String &body, float screen_width) {
    const Ref<StyleBoxFlat> style = UI::flat(UI::CREAM(), look.radius, Color("ffb300"), look.border, 10);
    PanelContainer *card = plate(with_margins(style, look.left, look.right, look.above, look.above));
    HBoxContainer *row = put(card, hbox(14));
    put(row, Hud::_icon(picture, look.picture))->set_mouse_filter(Control::MOUSE_FILTER_IGNORE);
    VBoxContainer *lines = put(row, vbox(2, BoxContainer::ALIGNMENT_CENTER));
    const float room = screen_width - 2 * 16 - look.left - look.picture - 14 - look.right;
    const float width = MAX(look.text_width, MIN(UI::text_width(body, look.font) + 4, room));
    put(lines, wrapped(ready_label(title, look.font, HEADING_INK()), width));
    put(lines, wrapped(ready_label(body, look.font, DONE_INK()), width));
    mirror_in_arabic(row);
    return card;
}

void Hud::_next_note() {
    note = nullptr;
    if (notes.empty()) return;
    const Note told = notes.front();
    notes.erase(notes.begin());
    const NoteLook &look = _compact() ? UPRIGHT_NOTE : WIDE_NOTE;
    const Vector2 screen = root->get_size();
    PanelContainer *card =
        put(root, note_card(look, told.picture, UI::ltr(Lang::t(told.title)), UI::ltr(Lang::t(told.body)), screen.x));
    note = card;
    card->reset_size();
    const float below_screen = screen.y + 20;
    card->set_position(Vector2(_card_left(card->get_size().x), below_screen));
    const auto rest = [this, card] {
        return _clear_top(card, root->get_size().y - _map_bottom() - card->get_size().y);
    };
    const Callable give_way = fn(card, [card, rest] { // moves clear of anything that appears meanwhile
        const float step = GIVE_WAY_SPEED * float(card->get_process_delta_time());
        card->set_position(Vector2(card->get_position().x, Math::move_toward(card->get_position().y, rest(), step)));
    });

    const Ref<Tween> visit = card->create_tween();
    note_visit = visit;
    visit->tween_property(card, "position:y", rest(), 0.35)->set_trans(Tween::TRANS_BACK)->set_ease(Tween::EASE_OUT);
    visit->tween_method(give_way, 0, 1, notes.empty() ? NOTE_STAY_S : look.hurried_s);
    visit->tween_property(card, "position:y", below_screen, 0.3)
        ->set_trans(Tween::TRANS_SINE)
        ->set_ease(Tween::EASE_IN);
    visit->tween_callback(fn(card, [this, card] {
        card->queue_free();
        _next_note();
    }));
}

void Hud::_note_tick() {
    if (note) _run_while_read(note, note_visit.ptr());
}

// ---- The vet's card

void Hud::_build_med_card() {
    med_card = plate(with_margins(UI::flat(UI::CREAM(), 26, Color("43a047"), 6, 10), 20, 20, 12, 14));
    root->move_child(put(root, med_card), overlay->get_index());
    VBoxContainer *column = put(med_card, vbox(6));
    HBoxContainer *header = put(column, hbox(12));
    put(header, UI::label("+", 34, Color("43a047")));
    med_title = put(header, wide(leading(untranslated(UI::label("", 20, DONE_INK())))));
    med_time = put(header, untranslated(UI::label("", 28, Color("ffd54f"), 8)));
    med_body = put(column, wrapped(UI::label("", 21, UI::INK()), 440));

    med_button = put(column, UI::button("BUY", Color("43a047"), 24, Vector2(420, 56)));
    med_button->set_auto_translate(false);
    set_disabled_look(med_button, Color("78909c"), C_CLEAR, 0, Color("eceff1"));
    med_button->add_theme_constant_override("outline_size", 0);
    med_button->connect("pressed", fn(this, [this] {
                            Node3D *yard = Object::cast_to<Node3D>(ObjectDB::get_instance(med_building_id));
                            if (yard && world && world->services) world->services->buy_med(yard);
                        }));
    joystick->blockers.push_back(med_button);
}

static String med_offer(const Dictionary &need) {
    if (!need["pharmacy"]) return Lang::t("BUILD A PHARMACY IN SERVICES");
    return Lang::t(need["afford"] ? "BUY" : "NOT ENOUGH MONEY") + "  " + UI::ltr("$" + Hud::fmt(need["price"]));
}

void Hud::_write_med_card(const Dictionary &need) {
    med_title->set_text(Lang::t("PHARMACY") + String(U"  ·  ") + Lang::t(need["cause"]));
    med_body->set_text(vformat("THE VET NEEDS %s FOR THE %s", need["name"], need["animals"]));
    med_button->set_text(med_offer(need));
    med_button->set_disabled(!need["pharmacy"] || !need["afford"]);
    const int left_s = need["left"], more = need["more"];
    med_time->set_text(vformat("%d:%02d%s", left_s / 60, left_s % 60, more > 0 ? vformat(" (+%d)", more) : String()));
    med_time->add_theme_color_override("font_color", Color(left_s <= MED_URGENT_S ? "ff5252" : "ffd54f"));
}

void Hud::set_med(const Dictionary &need) {
    const Node3D *yard = vcast<Node3D>(need.get("b", Variant()));
    med_building_id = ObjectID(yard ? yard->get_instance_id() : 0);
    if (need.is_empty()) {
        if (med_card) med_card->hide();
        return;
    }
    if (!med_card) _build_med_card();
    if (!med_card->is_visible()) Presses::came(med_card);
    med_card->set_visible(overlay_free());
    _write_med_card(need);
    Presses::tell_apart(med_button, uint64_t(med_building_id)); // the next yard's medicine may cost the same
    _place_cards();
}
