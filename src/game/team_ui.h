#pragma once

#include "src/game/held.h"

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/ref.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <optional>
#include <set>

namespace godot {
class Button;
class Control;
class HBoxContainer;
class Label;
class ScrollContainer;
class Tween;
class VBoxContainer;
} // namespace godot
class Hud;

using namespace godot;

// The chat, the microphone and the player's own profile. The HUD creates this node, sets `hud` and adds it as a child.
// A conversation is identified by the other player's token; "" is the team chat. Sources: team/team_ui/.
class TeamUI : public Node {
    GDCLASS(TeamUI, Node)

public:
    Hud *hud = nullptr;

    // --- frame.cpp: the two buttons at the side, and what keeps the microphone on.
    VBoxContainer *bar = nullptr; // the HUD places it
    Button *chat_button = nullptr, *mic_button = nullptr;
    Label *badge = nullptr; // shows the number of unread messages

    TeamUI();
    ~TeamUI() override;
    void _ready() override;
    void _process(double delta) override;
    void _input(const Ref<InputEvent> &event) override;
    bool want_bar() const; // there is somebody to talk to

private:
    std::set<int> holds; // push-to-talk: the held fingers (by index), mouse and key, each until its release
    int unread_seen = 0;

    void _build_bar();
    void _refresh_badge();
    void _on_room_changed();
    void _make_talk_button(Button *button);
    void _hold(int holder, bool down);
    void _end_holds();

    // --- voice_bar.cpp: how the microphone's buttons look.
    struct VoiceState {
        bool open_mic, live, sending, host_muted;
        String status() const; // "": nothing to report
        bool operator==(const VoiceState &) const = default;
    };
    std::optional<VoiceState> voice_shown; // the state that the buttons show; none: they have to be painted again
    Control *slash = nullptr, *ring = nullptr;
    Ref<Tween> ring_tween;

    void _dress_mic_button();
    void _refresh_voice();
    void _pulse_ring(bool on);

    // --- chat.cpp: the sheet with the conversations. Its controls are freed with the HUD's overlay.
public:
    bool chat_open = false;
    String chat_tab;  // the conversation shown
    String chat_text; // typed and not sent yet

    void show_chat(const String &with); // `with`: a player's token; if nobody here has it, the team chat opens
    void closed();                      // called when the HUD has cleared its overlay
    int shown_lines() const { return chat_open ? shown_count : -1; }

private:
    Held<Control> chat_sheet, voice_row;
    Held<HBoxContainer> tabs_row;
    Held<ScrollContainer> chat_scroll;
    Held<VBoxContainer> chat_list;
    Held<Label> empty_label, voice_label, partner_status;
    Held<Button> chat_mic, open_mic_button, trade_button;
    int shown_count = 0;
    String last_line_id;
    float kb_lift = -1; // how far the screen keyboard last pushed the sheet up; -1: not yet

    Control *_chat_header(int peer);
    void _refresh_partner();
    Control *_private_band(int peer);
    Control *_message_list();
    Control *_chat_footer();
    Control *_input_row();
    void _fill_tabs();
    void _on_chat_changed();
    void _sync_lines();
    void _keyboard_lift();
    bool _say(const String &text, const String &preset); // false: refused, and the player is told

    // --- toasts.cpp: toasts for chat lines that arrive while the chat is closed.
    float toast_at = -100; // the HUD's clock at the last toast

    void _on_chat(const Dictionary &line);
    void _show_toast(const Dictionary &line);

    // --- profile.cpp: the name and the picture that friends see.
public:
    String profile_tab; // "BOYS", "GIRLS" or "PHOTO"

    void show_profile(const Callable &back); // what BACK does; if empty, the sheet has CLOSE instead

private:
    Callable profile_back;
    String profile_name; // as typed
    bool perm_wait = false;

    void _fill_profile();
    void _put_name_row();
    void _put_gallery();
    void _save_name();
    void _pick_photo();
    void _on_permission(const String &permission, bool granted);
    void _open_dialog();
    void _use_photo(const String &path);

protected:
    static void _bind_methods() {}
    void _notification(int what);
};
