#include "src/game/hud/friends/room_chips.h"

#include "src/game/avatar_view.h"
#include "src/game/callable_helpers.h"
#include "src/game/hud.h"
#include "src/game/hud/kit/boxes.h"
#include "src/game/joystick.h"
#include "src/game/net.h"
#include "src/game/record.h"
#include "src/game/sfx.h"
#include "src/game/team_ui.h"
#include "src/game/voice.h"
#include "src/game/world.h"

#include <godot_cpp/classes/panel.hpp>
#include <godot_cpp/classes/scene_tree.hpp>

static constexpr float CHIP_WIDTH = 96, CHIP_HEIGHT = 128, PICTURE = 62, TOOL = 38;
static constexpr int WHOLE_NAME = 7; // characters; longer names are cut
static constexpr int HIGHEST_COUNT = 9;

// ---- Buttons

static Button *plain_button(const Vector2 &size, const Ref<StyleBox> &look, const Ref<StyleBox> &pressed,
                            const Callable &action) {
    Button *button = at_least(memnew(Button), size.x, size.y);
    button->set_focus_mode(Control::FOCUS_NONE);
    set_styles(button, {"normal", "hover", "focus", "disabled"}, look);
    set_styles(button, {"pressed"}, pressed);
    button->connect("pressed", fn(button, [] { Sfx::inst->play("ui_tap"); }));
    button->connect("pressed", action);
    return button;
}

// Adds a column for the chip's content and returns it.
static VBoxContainer *dress_chip(Button *chip) {
    VBoxContainer *column = put(chip, vbox(-9));
    fill_parent(column, 0, 6, 0);
    return column;
}

static Button *chip_button(float height, const Callable &action) {
    const Color &back = Hud::ROOM_BACK();
    return plain_button(Vector2(CHIP_WIDTH, height), UI::flat(back, 22), UI::flat(back.lightened(0.08f), 22), action);
}

// The button may stick out of the bar, so it is added to the joystick's `blockers` separately.
static Button *small_button(Hud &hud, const Vector2 &size, const Color &fill, int edge, const String &tooltip,
                            const Callable &action) {
    const auto look = [&](const Color &color) {
        return padded(UI::flat(color, int(size.y / 2), C_WHITE, edge), 0, 0, 0);
    };
    Button *button = plain_button(size, look(fill), look(fill.darkened(0.25f)), action);
    button->set_tooltip_text(tooltip);
    hud.joystick->blockers.push_back(button);
    return button;
}

template <typename T> static T *put_at(Control *parent, T *child, float x, float y) {
    child->set_position(Vector2(x, y));
    child->set_size(child->get_combined_minimum_size());
    return put(parent, child);
}

static Label *count_label(int count, const Color &ink) {
    return verbatim_label(itos(std::min(count, HIGHEST_COUNT)), 18, ink);
}

// ---- Tools

static Button *tool(Hud &hud, const String &icon, const Color &fill, const String &tooltip, const Callable &action) {
    Button *button = small_button(hud, Vector2(TOOL, TOOL), fill, 2, tooltip, action);
    put_at(button, picture_box(UI::icon(icon), Vector2(TOOL, TOOL) * 0.6f), TOOL * 0.2f, TOOL * 0.2f);
    return button;
}

static Button *go_to_button(Hud &hud, int peer, float size) {
    Button *button = small_button(hud, Vector2(size, size), Hud::room_color(peer), 3, "GO TO THEM",
                                  hud._for_member(peer, [&hud](int member) { hud.world->go_to_friend(member); }));
    put_at(button, UI::glyph("pin", size * 0.62f, C_WHITE), size * 0.19f, size * 0.17f);
    button->set_disabled(Net::inst->lost(peer) || !hud.world || !hud.world->has_ghost(peer));
    button->set_modulate(Color(C_WHITE, button->is_disabled() ? 0.45f : 1));
    return button;
}

void room_chip::put_go_to(Hud &hud, Button *chip, int peer) { put_at(chip, go_to_button(hud, peer, 50), -56, 12); }

void room_chip::put_host_tools(Hud &hud, Button *chip, int peer, bool with_go_to) {
    VBoxContainer *tools = put_at(chip, vbox(4), -44, 2);
    if (with_go_to) put(tools, go_to_button(hud, peer, TOOL));

    const bool muted = Net::inst->host_muted(peer);
    const Callable mute = hud._for_member(peer, [muted](int member) { Net::inst->set_host_mute(member, !muted); });
    put(tools, muted ? tool(hud, "mic", Hud::ROOM_KICK().lightened(0.15f), "LET THEM TALK", mute)
                     : tool(hud, "mute", Hud::ROOM_MUTE(), "MUTE", mute));
    if (!Net::inst->lost(peer)) // see Net::kick()
        put(tools, tool(hud, "exit", Hud::ROOM_KICK(), "REMOVE FROM THE GAME",
                        hud._for_member(peer, [&hud](int member) { hud._ask_remove(member); })));
}

// ---- Marks around a member's picture

void room_chip::put_chat_badge(Hud &hud, Button *chip, int peer) {
    const String token = Net::inst->tok_of(peer);
    const int unread = record::count(Net::inst->unread_dm, token);
    if (unread < 1 || !hud.team_ui) return;
    Button *badge = small_button(hud, Vector2(48, 30), Hud::ROOM_DM(), 2, "PRIVATE CHAT",
                                 fn(&hud, [&hud, token] { hud.team_ui->show_chat(token); }));
    put_at(badge, picture_box(UI::icon("chat"), Vector2(20, 20)), 5, 5);
    Label *count = put(badge, count_label(unread, C_WHITE));
    count->set_anchors_preset(Control::PRESET_FULL_RECT);
    count->set_v_grow_direction(Control::GROW_DIRECTION_BOTH);
    count->set_offset(SIDE_LEFT, 20);
    put_at(chip, badge, 5, 44);
}

static void put_ping_dot(Button *chip, int peer) {
    Panel *dot = at_least(untouchable<Panel>(), 14, 14);
    const Color color = Hud::ROOM_PING_COLORS()[Hud::ping_level(peer)];
    dot->add_theme_stylebox_override("panel", UI::flat(color, 7, Color(Hud::ROOM_BACK(), 1), 2));
    put_at(chip, dot, 62, 51);
}

static void put_bell(Button *chip, int peer) {
    const int unseen = record::count(Net::inst->unseen, peer);
    if (unseen < 1) return;
    HBoxContainer *row = hbox(1);
    put(row, picture_box(UI::icon("bell"), Vector2(16, 16)));
    put(row, count_label(unseen, Hud::ROOM_BADGE_INK()));
    const Ref<StyleBoxFlat> look = with_margins(UI::flat(Hud::ROOM_BADGE(), 13, C_WHITE, 2), 4, 6, 0, 0);
    put_at(chip, at_least(plate(look, row), 26, 26), 57, -2);
}

// While the member speaks, a disc is shown and the picture pulses.
static void put_talk_disc(Hud &hud, Button *chip, Control *picture, int peer) {
    Control *wave = centred(UI::glyph("wave", 15.84f, Hud::ROOM_BADGE_INK()));
    Control *disc = put_at(chip, at_least(plate(padded(UI::flat(Hud::ROOM_TALK(), 11), 0, 0, 0), wave), 22, 22), 11, 2);
    disc->set_name("Talking");
    disc->hide();
    const auto follow_voice = [disc, picture, peer, breathing = Ref<Tween>()]() mutable {
        const bool speaks = Net::inst->voice->speaking(peer);
        if (speaks == disc->is_visible()) return;
        disc->set_visible(speaks);
        if (breathing.is_valid()) breathing->kill();
        picture->set_scale(Vector2(1, 1));
        breathing = speaks ? pulse(picture, 1.08f, 0.35) : Ref<Tween>();
    };
    hud.get_tree()->connect("process_frame", fn(chip, follow_voice));
}

// ---- Chips

static Control *member_picture(int peer) {
    AvatarView *picture = Hud::_room_avatar(peer, PICTURE);
    picture->ring_width = 4;
    picture->set_pivot_offset(Vector2(PICTURE, PICTURE) / 2);
    if (Net::inst->lost(peer))
        picture->set_modulate(Color(0.6f, 0.6f, 0.6f, 0.45f));
    else if (record::flag(Net::inst->member(peer), "v"))
        picture->set_modulate(Color(C_WHITE, 0.6f));
    return picture;
}

static void bounce(Control *picture) {
    if (picture->is_inside_tree()) pulse(picture, 1.18f, 0.2)->set_loops(3);
}

// A long name gets smaller letters, since the chip can't grow.
static Label *name_label(const String &name) {
    const String shown = name.length() > WHOLE_NAME ? name.left(WHOLE_NAME - 1) + String(U"…") : name;
    Label *label = verbatim_label(shown, UI::fitting_size(shown, CHIP_WIDTH - 6, 20, 13), C_WHITE);
    label->set_v_size_flags(Control::SIZE_EXPAND_FILL);
    return label;
}

Button *room_chip::member(Hud &hud, int peer) {
    const Net &net = *Net::inst;
    Button *chip = chip_button(CHIP_HEIGHT, hud._for_member(peer, [&hud](int member) { hud.show_room(member); }));
    VBoxContainer *column = dress_chip(chip);
    Control *picture = member_picture(peer);
    put(column, centred(picture));
    put(column, name_label(net.name_of(peer)));
    put(column, verbatim_label(vformat("%d%%", record::count(net.member(peer), "p")), 20, Hud::ROOM_TALK()));

    put_ping_dot(chip, peer);
    put_talk_disc(hud, chip, picture, peer);
    put_bell(chip, peer);
    put_chat_badge(hud, chip, peer);
    if (net.is_host())
        put_host_tools(hud, chip, peer, net.shared_map());
    else if (net.shared_map())
        put_go_to(hud, chip, peer);

    if (hud.room_chips.erase(peer))
        fn(picture, [picture] { bounce(picture); }).call_deferred(); // deferred until the picture is in the tree
    return chip;
}

static CenterContainer *disc(const Color &fill, float size, float margin, Control *content) {
    const Ref<StyleBoxFlat> look = padded(UI::flat(fill, int(size / 2), C_WHITE, 3, 4), margin, margin, margin);
    return centred(at_least(plate(look, content), size, size));
}

Button *room_chip::more(Hud &hud, int hidden) {
    Button *chip = chip_button(CHIP_HEIGHT, callable_mp(&hud, &Hud::_show_friends));
    Label *count = verbatim_label(vformat("+%d", hidden), 26, C_WHITE, 6);
    put(dress_chip(chip), disc(Hud::ROOM_BACK(), PICTURE, 0, count))->set_v_size_flags(Control::SIZE_EXPAND_FILL);
    return chip;
}

void room_chip::put_leave(Hud &hud, Control *bar) {
    put(bar, at_least(untouchable<Control>(), 0, 8));
    VBoxContainer *column = dress_chip(put(bar, chip_button(92, callable_mp(&hud, &Hud::ask_leave))));
    put(column, disc(Hud::ROOM_EXIT(), 50, 10, picture_box(UI::icon("exit"), Vector2(30, 30))));
    put(column, UI::label("LEAVE", 20, C_WHITE))->set_v_size_flags(Control::SIZE_EXPAND_FILL);
}
