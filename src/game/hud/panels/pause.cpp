#include "src/game/callable_helpers.h"
#include "src/game/hud.h"
#include "src/game/hud/kit/boxes.h"
#include "src/game/notifications.h"
#include "src/game/presses.h"
#include "src/game/save.h"
#include "src/game/sfx.h"
#include "src/game/team_ui.h"
#include "src/game/world.h"

#include <godot_cpp/classes/h_slider.hpp>
#include <godot_cpp/classes/panel.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/style_box_empty.hpp>

static constexpr float WIDTH = 580;
static constexpr int BUZZ_MS = 60;

namespace {

struct Setting {
    const char *label, *icon;
    bool Save::*on;
    void (*apply)(bool on);
};

// clang-format off
constexpr Setting SETTINGS[] = {
    { "SOUND",         "sound",   &Save::sound_on,   [](bool) { Sfx::inst->apply_volumes(); } },
    { "MUSIC",         "music",   &Save::music_on,   [](bool on) { Sfx::inst->set_music(on); } },
    { "NOTIFICATIONS", "vibrate", &Save::notify_on,  [](bool on) { on ? Notify::ask() : Notify::disarm(); } },
    { "VIBRATION",     "vibrate", &Save::vibrate_on, [](bool) { Sfx::inst->buzz(BUZZ_MS); } },
};

constexpr struct {
    const char *label, *group;
    const char *sample = nullptr; // played after a change, for a group that is silent during the pause
} VOLUMES[] = {
    { "MUSIC",    "music" },
    { "AMBIENCE", "ambience" },
    { "EFFECTS",  "effects", "coin_pick" },
    { "VOICE",    "voice" },
};
// clang-format on

// A big button that shows whether its setting is on.
struct Switch {
    Button *button = at_least(memnew(Button), 269, 176);
    TextureRect *icon;
    Panel *slash = untouchable<Panel>();
    Label *name, *state = UI::label("", 20, C_WHITE);
    PanelContainer *pill = plate(UI::flat(C_CLEAR, 14), state);

    explicit Switch(const Setting &setting);
    void paint(bool on) const;
};

Switch::Switch(const Setting &setting)
    : icon(picture_box(UI::icon(setting.icon), Vector2(60, 60))), name(UI::label(setting.label, 26, C_WHITE)) {
    set_styles(button, {"focus"}, Ref<StyleBoxEmpty>(memnew(StyleBoxEmpty)));
    slash->add_theme_stylebox_override("panel", UI::flat(Color("e53935"), 4, Color("f6ead0"), 2));
    slash->set_position(Vector2(-10, 25.5f));
    slash->set_size(Vector2(80, 9));
    slash->set_pivot_offset(slash->get_size() / 2);
    slash->set_rotation(float(Math::PI) / 4);
    Control *icon_box = at_least(untouchable<Control>(), 60, 60);
    icon_box->add_child(icon);
    icon_box->add_child(slash);

    VBoxContainer *face = vbox(2, BoxContainer::ALIGNMENT_CENTER);
    face->set_layout_direction(Control::LAYOUT_DIRECTION_LTR);
    face->set_anchors_preset(Control::PRESET_FULL_RECT);
    face->set_offset(SIDE_TOP, 6);
    face->set_offset(SIDE_BOTTOM, -12);
    put(face, centred(icon_box));
    put(face, name);
    put(face, centred(pill));
    button->add_child(face);
}

void Switch::paint(bool on) const {
    set_raised_look(button, Color(on ? "43a047" : "ddd3c2"), Color(on ? "2e7d32" : "bcae97"), 10, 0.08f);
    icon->set_modulate(on ? C_WHITE : Color(0.55f, 0.52f, 0.48f, 0.8f));
    slash->set_visible(!on);
    name->add_theme_color_override("font_color", on ? C_WHITE : Color("6d5f52"));
    state->set_text(on ? "ON" : "OFF");
    Presses::tell_apart(button, on);
    pill->add_theme_stylebox_override("panel", padded(UI::flat(Color(on ? "1b5e20" : "a89a86"), 14), 14, 1, 1));
}

} // namespace

// ---- The settings

static Button *setting_switch(const Setting &setting) {
    const Switch shown(setting);
    shown.paint(Save::inst->*setting.on);
    shown.button->connect("pressed", fn(shown.button, [shown, setting] {
                              const bool on = !(Save::inst->*setting.on);
                              Save::inst->*setting.on = on;
                              setting.apply(on);
                              Save::inst->save_data();
                              Sfx::inst->play(on ? "ui_toggle_on" : "ui_toggle_off");
                              shown.paint(on);
                              UI::pop(shown.button, 1.06f);
                          }));
    return shown.button;
}

static HBoxContainer *volume_row(const char *label, const char *group, const char *sample) {
    HBoxContainer *row = hbox(12);
    put(row, at_least(leading(UI::label(label, 26, Color("6d5f52"))), 190, 0));
    HSlider *slider = put(row, Hud::slider(0, 1, 0.05, Sfx::inst->volume(group)));
    slider->set_layout_direction(Control::LAYOUT_DIRECTION_LTR);
    slider->connect("value_changed",
                    fn(slider, [slider, group] { Sfx::inst->set_volume(group, slider->get_value()); }));
    slider->connect("drag_ended", fn(slider, [sample] {
                        Save::inst->save_data();
                        if (sample) Sfx::inst->play(sample);
                    }));
    return row;
}

static void paint_language(Button *button, bool chosen) {
    set_styles(button, {"normal", "hover", "pressed"}, UI::flat(chosen ? NOTE_INK() : C_CLEAR, 26));
    set_ink(button, chosen ? C_WHITE : Color("8d7b6a"));
}

static Button *language_button(const String &own_name) {
    Button *button = at_least(memnew(Button), 150, 76);
    button->set_auto_translate(false);
    button->set_text(own_name);
    button->add_theme_font_size_override("font_size", 26);
    set_styles(button, {"focus"}, Ref<StyleBoxEmpty>(memnew(StyleBoxEmpty)));
    return button;
}

// Switching the language mirrors `box`, but the two buttons keep their order.
static HBoxContainer *language_row(Control *box) {
    HBoxContainer *row = hbox(12), *choices = hbox(4);
    put(row, wide(leading(UI::label("LANGUAGE", 28, Color("6d5f52")))));
    put(row, plate(padded(UI::flat(Color("e6d8bd"), 30), 5, 5, 5), choices));
    choices->set_layout_direction(Control::LAYOUT_DIRECTION_LTR);
    Button *english = put(choices, language_button("ENGLISH")), *arabic = put(choices, language_button(U"العربية"));

    const auto paint = [=] {
        paint_language(english, !Lang::arabic());
        paint_language(arabic, Lang::arabic());
        mirrored(box);
    };
    const auto choose = [paint](bool wants_arabic) {
        if (wants_arabic == Lang::arabic()) return;
        Sfx::inst->play("ui_toggle_on");
        Save::inst->set_lang(wants_arabic ? "ar" : "en");
        paint();
    };
    english->connect("pressed", fn(english, [choose] { choose(false); }));
    arabic->connect("pressed", fn(arabic, [choose] { choose(true); }));
    paint();
    return row;
}

static PanelContainer *settings_box() {
    VBoxContainer *box = vbox(14);
    put(box, UI::label("SETTINGS", 26, Color("a1887f")));
    GridContainer *switches = put(box, grid(2, 10, 10));
    for (const Setting &setting : SETTINGS) put(switches, wide(setting_switch(setting)));
    for (const auto &[label, group, sample] : VOLUMES) put(box, volume_row(label, group, sample));
    put(box, language_row(box));
    return at_least(plate(padded(UI::flat(Color("f6ead0"), 32, Color("ead6ad"), 3), 16, 12, 16), box), WIDTH, 0);
}

// ---- Help, saving, profile and menu

static Button *soft_button(const String &text) {
    return wide(Hud::_pause_soft(text, C_WHITE, Color("d7c3a0"), Color("5d4037"), Vector2(282, 88)));
}

// The world saves the game; Save emits a signal if that fails.
static bool save_game(Hud *hud) {
    bool in_place = true;
    const Callable failed = fn(hud, [&in_place] { in_place = false; });
    Save::inst->connect("not_saved", failed);
    hud->emit_signal("save_pressed");
    Save::inst->disconnect("not_saved", failed);
    return in_place;
}

static void show_saved(Button *button, bool in_place) {
    button->set_text(in_place ? "SAVED!" : "GAME NOT SAVED");
    button->set_button_icon(in_place ? UI::icon("save") : Ref<Texture2D>());
    button->add_theme_font_size_override("font_size", in_place ? 30 : 26);
    if (in_place)
        Hud::_pause_soft_style(button, Color("e8f5e9"), Color("66bb6a"), DONE_INK());
    else
        Hud::_pause_soft_style(button, Color("ffebee"), Color("ef9a9a"), Color("c62828"));
    UI::pop(button, 1.08f);
}

static HBoxContainer *help_and_save_row(Hud *hud) {
    HBoxContainer *row = hbox(16);
    if (!hud->visiting) // on a friend's farm, no step of the tutorial can be done
        put(row, soft_button("HOW TO PLAY"))->connect("pressed", fn(hud, [hud] {
                                                          hud->_clear_overlay();
                                                          hud->world->start_tutorial();
                                                      }));
    Button *save = put(row, soft_button("SAVE GAME"));
    save->connect("pressed", fn(save, [hud, save] { show_saved(save, save_game(hud)); }));
    return row;
}

static HBoxContainer *profile_and_menu_row(Hud *hud) {
    HBoxContainer *row = hbox(16);
    put(row, soft_button("MY PROFILE"))->connect("pressed", fn(hud, [hud] { hud->team_ui->show_profile(Callable()); }));
    Button *leave = put(row, soft_button("SAVE & MENU"));
    Hud::_pause_soft_style(leave, Color("e3f2fd"), Color("90caf9"), Color("1565c0"));
    leave->connect("pressed", fn(hud, [hud] {
                       hud->_clear_overlay();
                       hud->emit_signal("home_pressed");
                   }));
    return row;
}

void Hud::show_pause() {
    if (overlay_free()) _show_pause();
}

void Hud::_show_pause() {
    show(); // the camera flight over a new farm hides the HUD; the pause stops that flight
    VBoxContainer *card = _dim();
    pause_open = true;
    get_tree()->set_pause(true);

    card->add_theme_constant_override("separation", 22);
    put(card, UI::label("PAUSED", 64, Color("ffb300"), 14));
    put(card, UI::button("RESUME", Color("43a047"), 46, Vector2(WIDTH, 112)))
        ->connect("pressed", callable_mp(this, &Hud::_clear_overlay));
    put(card, settings_box());
    put(card, help_and_save_row(this));
    put(card, profile_and_menu_row(this));
}
