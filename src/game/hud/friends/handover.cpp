#include "src/game/avatar_view.h"
#include "src/game/hud/friends/pieces.h"
#include "src/game/net.h"
#include "src/game/presses.h"
#include "src/game/record.h"

using namespace friends;

void Hud::ask_leave() {
    const Net &net = *Net::inst;
    if (!net.in_game()) return;
    if (net.is_host() && !_handover_list().is_empty()) {
        _show_friends();
        handover_open = true;
        return refresh_panel();
    }
    const Callable leave = fn(this, [this] {
        _clear_overlay();
        leave_room();
        toast("YOU LEFT THE GAME");
    });
    const bool ends_it = net.is_host() && !net.room().is_empty();
    _prompt("leave", ends_it ? "END THE GAME FOR ALL?" : "LEAVE THE GAME AND PLAY ALONE?", "LEAVE", "NO", leave,
            Callable(), {.place = 0});
}

// The members who can become the host: the others must be able to reach them.
Array Hud::_handover_list() {
    const Net &net = *Net::inst;
    Array peers;
    for (const int peer : net.room())
        if (net.live(peer) && !record::text(net.member(peer), "ip").is_empty()) peers.append(peer);
    return peers;
}

static void add_candidate(Hud &hud, int peer, bool best) {
    const Callable make_host = hud._for_member(peer, [&hud](int next) {
        const String refusal = Net::inst->hand_over(next, false);
        if (!refusal.is_empty()) hud.toast(refusal, Hud::TOAST_WARNING);
        hud.handover_open = false;
        hud.refresh_panel();
    });
    const String ping = Hud::_ping_text(peer);
    Presses::tell_apart(Hud::_crow(white_card(hud), Net::inst->name_of(peer),
                                   best ? String(U"BEST CHOICE · ") + ping : ping, best ? DONE_INK() : NOTE_INK(),
                                   {{"MAKE HOST", best ? GO : PLAIN, make_host}}, Hud::_room_avatar(peer, 72), true),
                        peer);
}

void Hud::_fill_handover() {
    _request_cards();
    _note("CHOOSE THE NEW HOST", ROOM_ACCENT(), 30);
    _note("EVERYONE MOVES TO THEIR GAME, NOTHING IS LOST", Color("546e7a"), 21);
    const Array candidates = _handover_list();
    for (int i = 0; i < candidates.size(); i++) add_candidate(*this, candidates[i], i == 0);

    _row("END THE GAME FOR ALL", "", NOTE_INK(), {{"END", STOP, _then_refresh(leave_room)}});
    _row("BACK", "", NOTE_INK(), {{"BACK", BACK, _then_refresh([this] { handover_open = false; })}});
}
