#include "src/game/callable_helpers.h"
#include "src/game/hud.h"
#include "src/game/hud/kit/boxes.h"
#include "src/game/net.h"
#include "src/game/sfx.h"
#include "src/game/team/team_ui/pieces.h"
#include "src/game/team_ui.h"
#include "src/game/voice.h"

#include <godot_cpp/classes/input_event_key.hpp>
#include <godot_cpp/classes/input_event_mouse_button.hpp>
#include <godot_cpp/classes/input_event_screen_touch.hpp>
#include <godot_cpp/classes/scene_tree.hpp>

static constexpr int BY_MOUSE = -1, BY_KEY = -2; // used in place of a finger's index, which is 0 or more
static constexpr int HIGHEST_COUNT = 9;

TeamUI::TeamUI() = default;
TeamUI::~TeamUI() = default;

void TeamUI::_ready() {
    _build_bar();
    Net::inst->connect("chat_changed", callable_mp(this, &TeamUI::_on_chat_changed));
    Net::inst->connect("chat_received", callable_mp(this, &TeamUI::_on_chat));
    Net::inst->connect("changed", callable_mp(this, &TeamUI::_on_room_changed));
    get_tree()->connect("on_request_permissions_result", callable_mp(this, &TeamUI::_on_permission));
}

void TeamUI::_process(double) {
    _refresh_voice();
    _refresh_partner();
    if (chat_open) _keyboard_lift();
}

bool TeamUI::want_bar() const { return Net::inst->online() && Net::inst->roster.size() > 1; }

void TeamUI::_on_room_changed() {
    hud->_layout_side();
    if (want_bar()) return;
    _end_holds();
    // Without the bar nothing shows that the microphone is on, so switch it off, unless only the connection is lost.
    if (Net::inst->online() && Net::inst->voice->live) Net::inst->voice->set_live(false);
}

// ---- The bar

static Button *side_button(const String &icon) {
    Button *button = at_least(memnew(Button), team::SIDE_BUTTON, team::SIDE_BUTTON);
    button->set_focus_mode(Control::FOCUS_NONE);
    button->set_h_size_flags(Control::SIZE_SHRINK_CENTER);
    team::paint_side(button, Hud::ROOM_BACK(), false);
    button->connect("pressed", fn(button, [] { Sfx::inst->play("ui_tap"); }));
    fill_parent(put(button, picture_box(UI::icon(icon), Vector2())), 15, 15, 15);
    return button;
}

// The team's chat, unless only private messages are unread: then the first of those chats.
static String conversation_to_open() {
    const Net &net = *Net::inst;
    return net.unread == 0 && !net.unread_dm.is_empty() ? String(net.unread_dm.keys().front()) : String();
}

void TeamUI::_build_bar() {
    bar = vbox(8);
    bar->set_anchors_preset(Control::PRESET_TOP_RIGHT);
    bar->set_offset(SIDE_LEFT, -112);
    bar->set_offset(SIDE_RIGHT, -16);
    bar->hide();
    hud->_add_control(bar);

    chat_button = put(bar, side_button("chat"));
    chat_button->connect("pressed", fn(this, [this] { show_chat(conversation_to_open()); }));
    badge = verbatim_label("", 20, C_WHITE);
    set_styles(badge, {"normal"}, padded(UI::flat(team::BADGE(), 16, C_WHITE, 3), 0, 0, 0));
    put(chat_button, badge);
    _refresh_badge(); // messages may have arrived while the farm was loading

    mic_button = put(bar, side_button("mic"));
    _make_talk_button(mic_button);
    _dress_mic_button();
}

void TeamUI::_refresh_badge() {
    const int unread = Net::inst->unread_total();
    const float width = unread > HIGHEST_COUNT ? 40 : 32;
    badge->set_visible(unread > 0);
    badge->set_text(unread > HIGHEST_COUNT ? vformat("%d+", HIGHEST_COUNT) : itos(unread));
    badge->set_size(Vector2(width, 32));
    badge->set_position(Vector2(84 - width, -8));
    badge->set_pivot_offset(badge->get_size() / 2);
    if (unread > std::exchange(unread_seen, unread)) UI::pop(badge, 1.3f);
}

// ---- Push-to-talk. A hold begins on a microphone button or with the V key, and ends wherever it is released.

static std::optional<int> holder_of(InputEvent *event) {
    if (const auto *finger = Object::cast_to<InputEventScreenTouch>(event)) return finger->get_index();
    const auto *mouse = Object::cast_to<InputEventMouseButton>(event);
    if (mouse && mouse->get_button_index() == MOUSE_BUTTON_LEFT) return BY_MOUSE;
    const auto *key = Object::cast_to<InputEventKey>(event);
    if (key && key->get_keycode() == KEY_V && !key->is_echo()) return BY_KEY;
    return std::nullopt;
}

void TeamUI::_make_talk_button(Button *button) {
    VoiceChat *voice = Net::inst->voice;
    button->connect("gui_input", fn_args(this, [this, voice](const Variant **arguments, int) {
                        InputEvent *event = vcast<InputEvent>(*arguments[0]);
                        const std::optional<int> holder = holder_of(event);
                        if (holder && event->is_pressed() && !voice->open_mic) _hold(*holder, true);
                        return Variant();
                    }));
    button->connect("pressed", fn(this, [voice] {
                        if (voice->open_mic) voice->set_live(!voice->live);
                    }));
}

void TeamUI::_input(const Ref<InputEvent> &event) {
    const std::optional<int> holder = holder_of(event.ptr());
    if (!holder) return;
    if (!event->is_pressed())
        _hold(*holder, false);
    else if (*holder == BY_KEY && want_bar() && !Net::inst->voice->open_mic && !hud->_typing())
        _hold(BY_KEY, true);
}

void TeamUI::_hold(int holder, bool down) {
    if (down) {
        holds.insert(holder);
        Net::inst->voice->talk(true);
    } else if (holds.erase(holder) && holds.empty()) {
        Net::inst->voice->talk(false);
    }
}

void TeamUI::_end_holds() {
    if (holds.empty()) return;
    holds.clear();
    if (Net::inst) Net::inst->voice->talk(false);
}

// Stops talking: after these notifications, the release of the button or key wouldn't arrive here.
void TeamUI::_notification(int what) {
    if (what == NOTIFICATION_APPLICATION_FOCUS_OUT || what == NOTIFICATION_WM_WINDOW_FOCUS_OUT ||
        what == NOTIFICATION_APPLICATION_PAUSED || what == NOTIFICATION_EXIT_TREE)
        _end_holds();
}
