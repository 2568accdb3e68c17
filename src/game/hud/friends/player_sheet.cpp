#include "src/game/avatar_view.h"
#include "src/game/callable_helpers.h"
#include "src/game/clocks.h"
#include "src/game/hud.h"
#include "src/game/hud/kit/boxes.h"
#include "src/game/net.h"
#include "src/game/record.h"
#include "src/game/sfx.h"
#include "src/game/team_ui.h"
#include "src/game/voice.h"
#include "src/game/world.h"

#include <godot_cpp/classes/h_flow_container.hpp>
#include <godot_cpp/classes/panel.hpp>

static constexpr int NEWS_ROWS = 5;
static constexpr float NAME_WIDTH = 400;

// ---- Name and status

static String status_of(int peer) {
    const Dictionary member = Net::inst->member(peer);
    if (Net::inst->live(peer))
        return record::flag(member, "v") ? String("VISITING A FARM") : record::text(member, "act");
    return Net::inst->lost(peer) && member.has("m") ? "RECONNECTING..." : "CONNECTING";
}

static Control *badges(int peer) {
    HFlowContainer *flow = untouchable<HFlowContainer>();
    flow->add_theme_constant_override("h_separation", 10);
    flow->add_theme_constant_override("v_separation", 8);
    if (Net::inst->live(peer)) {
        const Dictionary member = Net::inst->member(peer);
        put(flow, Hud::_badge(UI::ltr("$" + Hud::fmt(record::whole(member, "m"))), Color("e8f5e9"), DONE_INK()));
        put(flow, Hud::_badge(vformat("FARM %d%%", record::count(member, "p")), Color("f3e6c8"), Hud::SH_INK()));
    }
    const Color ping = Hud::ROOM_PING_COLORS()[Hud::ping_level(peer)];
    put(flow, Hud::_badge(Hud::_ping_text(peer), ping.lightened(0.75f), ping.darkened(0.45f)));
    return flow;
}

static void put_header(Hud &hud, int peer) {
    Panel *handle = put(hud.room_sheet, at_least(untouchable<Panel>(), 82, 10));
    handle->set_h_size_flags(Control::SIZE_SHRINK_CENTER);
    handle->add_theme_stylebox_override("panel", UI::flat(Color("d7c49a"), 5));

    HBoxContainer *header = put(hud.room_sheet, hbox(22));
    put(header, Hud::_room_avatar(peer, 124))->set_v_size_flags(Control::SIZE_SHRINK_BEGIN);
    VBoxContainer *lines = put(header, wide(vbox(8)));
    const String name = Net::inst->name_of(peer);
    const int size = UI::fitting_size(name, NAME_WIDTH, 42, 20);
    put(lines, leading(verbatim_label(name, size, Hud::room_color(peer).darkened(0.3f))));
    put(lines, badges(peer));
    if (const String status = status_of(peer); !status.is_empty()) Hud::_txt(lines, status, 22, NOTE_INK(), false);

    Button *close = put(header, icon_button("close", Hud::SH_TAN(), 76, 28));
    close->set_v_size_flags(Control::SIZE_SHRINK_BEGIN);
    close->connect("pressed", callable_mp(&hud, &Hud::_clear_overlay));
}

// ---- Meeting, trade, gifts and chat

static Callable close_and(Hud &hud, int peer, std::function<void(int peer)> action) {
    return hud._for_member(peer, [&hud, action](int member) {
        hud._clear_overlay();
        action(member);
    });
}

static bool is_followed(const World *world, int peer) {
    return Net::inst->shared_map() && world && world->following && world->follow_peer == peer;
}

static Button *meeting_tile(Hud &hud, int peer) {
    World *world = hud.world;
    const bool live = Net::inst->live(peer);
    if (is_followed(world, peer))
        return Hud::_card_tile("STOP FOLLOWING", "friends", Color("e53935"), false,
                               close_and(hud, peer, [world](int) { world->set_follow(false); }));
    if (Net::inst->shared_map())
        return Hud::_card_tile("FOLLOW", "friends", Color("00897b"), !live || !world || !world->has_ghost(peer),
                               close_and(hud, peer, [world](int member) { world->follow_friend(member); }));
    return Hud::_card_tile("VISIT", "home", Color("00897b"), !live || hud.visiting,
                           close_and(hud, peer, [](int member) { Net::inst->visit(member); }));
}

static void put_actions(Hud &hud, int peer) {
    const String block = Net::inst->trade_block(peer);
    const auto trade = [&](const char *mode) {
        return hud._for_member(peer, [&hud, mode](int member) { hud.open_trade(member, mode); });
    };
    const Callable chat =
        close_and(hud, peer, [&hud](int member) { hud.team_ui->show_chat(Net::inst->tok_of(member)); });

    HBoxContainer *tiles = put(hud.room_sheet, hbox(14));
    put(tiles, meeting_tile(hud, peer));
    put(tiles, Hud::_card_tile("TRADE", "market", Color("ef6c00"), !block.is_empty(), trade("BUY")));
    put(tiles, Hud::_card_tile("GIFT", "gift", Color("d81b60"), !block.is_empty(), trade("GIFT")));
    put(tiles, Hud::_card_tile("CHAT", "chat", Color("3949ab"), !Net::inst->live(peer) || !hud.team_ui, chat));
    if (!block.is_empty()) Hud::_txt(hud.room_sheet, block, 21, Color("c62828"), false);
}

// ---- Latest news

static VBoxContainer *white_card(Hud &hud, int pad) {
    VBoxContainer *card = hud._card(C_WHITE, Hud::SH_LINE(), pad, hud.room_sheet);
    card->add_theme_constant_override("separation", 0);
    return card;
}

static void put_news(Hud &hud, int peer) {
    const Array news = record::array(Net::inst->events, peer);
    Hud::_txt(hud.room_sheet, "LATEST NEWS", 21, Hud::SH_SOFT(), false);
    if (news.is_empty()) Hud::_txt(hud.room_sheet, "NO NEWS YET", 22, Hud::SH_MUTED(), false);
    for (int i = 0; i < std::min<int64_t>(news.size(), NEWS_ROWS); i++) {
        const Dictionary entry = news[i];
        HBoxContainer *row = put(white_card(hud, 18), hbox(14));
        put(row, Hud::_dot(Hud::ROOM_NEWS_DOT()[record::count(entry, "l", 0, 0, 2)], 18));
        Hud::_txt(row, record::text(entry, "t"), 23, Hud::ROOM_INK(), false);
        if (i < hud.room_news) put(row, Hud::_badge("NEW", Hud::ROOM_NEW(), C_WHITE));
        put(row, UI::label(Hud::_ago(record::whole(entry, "at")), 19, Hud::SH_MUTED()));
    }
}

// ---- Muting and removing

static void put_voice_switch(Hud &hud, int peer) {
    const bool muted = Net::inst->voice->is_muted(peer);
    Hud::_tool_row(white_card(hud, 6), muted ? "mic" : "mute", muted ? "UNMUTE VOICE" : "MUTE VOICE", "ONLY YOU",
                   Hud::SH_INK(), hud._for_member(peer, [&hud, muted](int member) {
                       Net::inst->voice->set_muted(member, !muted);
                       Sfx::inst->play(muted ? "ui_toggle_on" : "ui_toggle_off");
                       hud._fill_room();
                   }));
}

static void put_host_tools(Hud &hud, int peer) {
    HBoxContainer *heading = put(hud.room_sheet, hbox(12));
    put(heading, UI::label("HOST TOOLS", 21, Hud::SH_SOFT()));
    put(heading, Hud::_badge("ONLY YOU SEE THIS", Hud::SH_EDGE(), C_WHITE));

    VBoxContainer *card = white_card(hud, 6);
    const bool muted = Net::inst->host_muted(peer);
    Hud::_tool_row(card, muted ? "mic" : "mute", muted ? "LET THEM TALK" : "MUTE", "FOR EVERYONE", Hud::SH_INK(),
                   hud._for_member(peer, [&hud, muted](int member) {
                       Net::inst->set_host_mute(member, !muted);
                       hud._fill_room();
                   }));
    if (!Net::inst->lost(peer)) // see Net::kick()
        Hud::_tool_row(card, "exit", "REMOVE FROM THE GAME", "", Hud::ROOM_KICK(),
                       hud._for_member(peer, [&hud](int member) { hud._ask_remove(member); }));
}

void Hud::_ask_remove(int peer) {
    _prompt(vformat("kick_%d", peer), vformat("REMOVE %s FROM THE GAME?", Net::inst->name_of(peer)), "REMOVE", "NO",
            _for_member(peer, [](int member) { Net::inst->kick(member); }), Callable(),
            {.icon = UI::icon("exit"), .sub = "THEY CANNOT COME BACK INTO THIS GAME", .place = 0});
}

// ---- The sheet

// Everything that the sheet shows: when this text changes, the sheet is filled again. It includes the current minute,
// because the sheet shows how old each piece of news is.
static String signature(const World *world, int peer) {
    const Net &net = *Net::inst;
    const int64_t minute = clocks::whole_date_s() / 60;
    Array shown = Array::make(peer, net.live(peer), net.trade_block(peer), Hud::ping_level(peer), minute);
    for (const char *key : {"n", "m", "p", "v", "av", "act"}) shown.push_back(net.member(peer).get(key, Variant()));
    shown.append_array(Array::make(net.voice->is_muted(peer), net.host_muted(peer), net.is_host()));
    shown.append_array(Array::make(is_followed(world, peer), world && world->has_ghost(peer)));
    shown.append_array(record::array(net.events, peer).slice(0, NEWS_ROWS));
    return Variant(shown).stringify();
}

void Hud::_fill_room() {
    if (!room_peer || !room_sheet) return;
    const int peer = room_peer;
    if (!Net::inst->in_game() || !Net::inst->roster.has(peer)) return _clear_overlay();
    const String now_shown = signature(world, peer);
    if (now_shown == room_seen || (finger_down && rows_in(room_sheet) > 0)) return;
    room_seen = now_shown; // set before seen_events(), which leads to another call of this function
    room_news += record::count(Net::inst->unseen, peer);
    Net::inst->seen_events(peer);

    empty_now(room_sheet);
    put_header(*this, peer);
    put_actions(*this, peer);
    put_news(*this, peer);
    put_voice_switch(*this, peer);
    if (Net::inst->is_host()) put_host_tools(*this, peer);
}
