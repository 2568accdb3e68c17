#include "src/game/coop_ui.h"
#include "src/game/hotspot.h"
#include "src/game/hud/friends/pieces.h"
#include "src/game/net.h"
#include "src/game/presses.h"
#include "src/game/record.h"

using namespace friends;

// If this phone provides the network for a game that somebody else hosts, the network stays on: the other players may
// all be connected through it.
void friends::leave_room() {
    const bool carries_others = Hotspot::inst->makes_network() && !Net::inst->is_host();
    Net::inst->leave();
    if (!carries_others) Hotspot::inst->stop();
}

// ---- On the way in

enum Step { NETWORK, FIND, CONNECT, ADMISSION, PLAY, STEP_COUNT };
static constexpr const char *STEPS[STEP_COUNT] = {"JOIN THE NETWORK", "FIND THE GAME", "CONNECT",
                                                  "THE HOST LETS YOU IN", "PLAY TOGETHER"};

static Control *step_marker(int step, int current, int number) {
    if (step < current) return UI::disc_icon(GO, Ref<Texture2D>(), "check", 56);
    const bool now = step == current;
    return Hud::_letter(itos(number), now ? Hud::ROOM_ACCENT() : Hud::SH_TAN(), now ? C_WHITE : Hud::SH_SOFT(), 56,
                        true);
}

static void add_steps(Hud &hud) {
    const int first = Hotspot::inst->busy() ? NETWORK : FIND;
    const int current = Net::inst->state == Net::CONNECTING ? CONNECT : ADMISSION;
    VBoxContainer *steps = white_card(hud);
    for (int step = first; step < STEP_COUNT; step++) {
        HBoxContainer *row = put(steps, hbox(18));
        put(row, middle(step_marker(step, current, step - first + 1)));
        VBoxContainer *lines = put(row, wide(middle(vbox(0))));
        line(lines, STEPS[step], 27, step > current ? Hud::SH_MUTED() : Hud::SH_INK());
        if (step == current)
            line(lines, step == CONNECT ? "CONNECTING..." : "WAITING FOR THE HOST TO ACCEPT YOU...", 21,
                 Hud::ROOM_ACCENT());
    }
}

void Hud::_fill_joining() {
    const String address = Net::inst->host_ip;
    const Dictionary game = record::dictionary(Net::inst->found, address);
    VBoxContainer *where = card(*this, BUSY, 26);
    line(where, "JOINING", 21, ROOM_ACCENT());
    untranslated(line(where, record::text(game, "n", address), 34, SH_INK()));
    if (!game.is_empty())
        line(where,
             vformat(String(U"%d PLAYERS · %s"), record::count(game, "c"), _mode_name(record::text(game, "mode"))), 22,
             SH_SOFT());
    add_steps(*this);
    cancel_foot(*this, leave_room);
}

// ---- In the room

void Hud::_request_cards() {
    Net *net = Net::inst;
    if (!net->is_host()) return;
    for (const int peer : net->pending.keys()) {
        const String name = record::text(net->pending[peer], "n", "?");
        HBoxContainer *row = _crow(card(*this, WAITING), name, "WANTS TO JOIN", HEADING_INK(),
                                   {{"NO", STOP, _then_refresh([net, peer] { net->decline_join(peer, "DECLINED"); })},
                                    {"ACCEPT", GO, _then_refresh([net, peer] { net->accept_join(peer); })}},
                                   _letter(name, Color("f8bbd0"), Color("ad1457"), 72, true), true);
        Presses::tell_apart(row, peer);
    }
}

static void add_activity(Hud &hud) {
    const Array &feed = Net::inst->feed;
    if (feed.is_empty()) {
        centred_line(hud.panel_body, "NOTHING HAPPENED YET", 22, Hud::SH_MUTED());
        return;
    }
    VBoxContainer *news = white_card(hud);
    for (const String text : feed) untranslated(line(news, "", 22, Color("546e7a")))->set_text(UI::ltr(Lang::t(text)));
}

void Hud::_fill_in_game() {
    const Net &net = *Net::inst;
    _request_cards();
    if (net.reconnecting()) centred_line(card(*this, WAITING), "RECONNECTING...", 30, HEADING_INK());
    if (net.is_host()) _invite_card();
    _room_card();
    if (net.is_alone() && !net.found.is_empty()) add_games_nearby(*this);

    _seg({{vformat("PLAYERS %d", net.room().size()), "players"}, {"REWARDS", "rewards"}, {"ACTIVITY", "activity"}},
         friends_tab, _tab_setter(friends_tab), ROOM_ACCENT());
    if (friends_tab == "rewards")
        _fill_card([this] { CoopUI::fill_friends(this); });
    else if (friends_tab == "activity")
        add_activity(*this);
    else
        _fill_players();

    _foot({{net.is_host() ? "STOP HOSTING" : "LEAVE GAME", STOP, callable_mp(this, &Hud::ask_leave)},
           {"CLOSE", PLAIN, callable_mp(this, &Hud::_clear_overlay)}});
}
