#include "src/game/hotspot.h"
#include "src/game/hud/friends/pieces.h"
#include "src/game/net.h"
#include "src/game/record.h"
#include "src/game/save.h"
#include "src/game/shared_map.h"

#include <godot_cpp/classes/panel.hpp>

using namespace friends;
using Pick = Hud::RoomPick;

void Hud::start_pick(const String &act, const String &ip) {
    if (Save::inst->farms.is_empty()) Save::inst->save_data(); // the first save puts the first farm on the list
    pick = Pick{act, ip, Save::inst->active, Net::MODE_SEPARATE(), SharedMap::THEMES()[0]};
    // Visitors keep the farm that they play: they aren't home yet, where another one could be loaded.
    const bool nothing_to_choose = act == "join" && (visiting || Save::inst->farms.size() == 1);
    nothing_to_choose ? _go_pick() : refresh_panel();
}

void Hud::_go_pick() {
    if (!pick) return;
    const Pick chosen = *std::exchange(pick, std::nullopt);
    Net *net = Net::inst;
    const Dictionary lost = Save::inst->net_last;
    net->leave();                // before another farm is loaded: this one takes back what was under way
    Save::inst->net_last = lost; // if nobody lets the player in, the lost room may still come back
    friends_sig = String();      // so that the sheet is refreshed even if the host declines at once
    if (chosen.phone) Hotspot::inst->host();
    if (chosen.farm != Save::inst->active) _clear_overlay();
    // If another farm has to be loaded, this HUD is gone by then, so the callback uses only `net`.
    net->play_farm(chosen.farm,
                   fn(net, [net, chosen] { net->open_room(chosen.act, chosen.ip, chosen.mode, chosen.theme); }));
}

// ---- The page

// A tile that sets `what` in the player's choice to `value`.
template <typename T> static VBoxContainer *add_choice(Hud &hud, GridContainer *tiles, T Pick::*what, const T &value) {
    const Callable choose = hud._then_refresh([&hud, what, value] {
        if (hud.pick) *hud.pick.*what = value;
    });
    return Hud::_tile(tiles, *hud.pick.*what == value, choose, GO, Color("e8f5e9"));
}

static String farm_name(int index) { return record::text(Save::inst->farms[index], "name"); }

static String farm_summary(const Dictionary &farm) {
    if (!Save::started(farm)) return "NEW";
    return vformat(String(U"%d%% · $%s"), int(std::lround(Save::built(farm) * 100)),
                   Hud::fmt(record::whole(farm, "money")));
}

static void add_farms(Hud &hud) {
    const Save &save = *Save::inst;
    if (hud.pick->farm != save.active)
        line(hud.panel_body, vformat("YOUR FARM IS SAVED, THEN %s OPENS", farm_name(hud.pick->farm)), 21,
             HEADING_INK());
    hud._section("WHICH FARM DO YOU BRING?", "", C_CLEAR);
    GridContainer *tiles = hud._grid();
    for (int i = 0; i < save.farms.size(); i++) {
        const bool playing = i == save.active;
        VBoxContainer *tile = add_choice(hud, tiles, &Pick::farm, i);
        line(tile, farm_name(i), 28, Hud::SH_INK());
        if (playing) line(tile, "PLAYING NOW", 20, DONE_INK());
        line(tile, farm_summary(playing ? save.own_farm() : record::dictionary(save.farms[i], "farm")), 20, NOTE_INK());
    }
    line(hud.panel_body, "EVERYTHING YOU EARN TOGETHER GOES TO THIS FARM", 20, Hud::SH_SOFT());
}

static void add_modes(Hud &hud) {
    hud._section("HOW DO YOU PLAY TOGETHER?", "", C_CLEAR);
    GridContainer *tiles = hud._grid();
    const auto add = [&](const String &mode, Control *picture, const String &about) {
        VBoxContainer *tile = add_choice(hud, tiles, &Pick::mode, mode);
        put(tile, picture);
        line(tile, Hud::_mode_name(mode), 26, Hud::SH_INK());
        line(tile, about, 19, hud.pick->mode == mode ? DONE_INK() : NOTE_INK());
    };
    add(Net::MODE_SEPARATE(), Hud::_plots(2, {{Color("a5d6a7"), ""}, {Color("e0e0e0"), ""}}, 96, 42),
        vformat(String(U"EACH ON OWN LAND · VISIT TO SEE A FRIEND · UP TO %d PLAYERS"),
                Net::most_players(Net::MODE_SEPARATE())));
    add(Net::MODE_SHARED(), Hud::_plots(2, std::vector<Hud::PlotCell>(SharedMap::SLOTS, {Color("66bb6a"), ""}), 96, 18),
        vformat("UP TO %d FARMS SIDE BY SIDE, ROADS BETWEEN", SharedMap::SLOTS));
}

static void add_themes(Hud &hud) {
    hud._section("WHAT IS AROUND THE FARMS?", "", C_CLEAR);
    GridContainer *tiles = hud._grid();
    for (const String theme : SharedMap::OFFERED()) {
        VBoxContainer *tile = add_choice(hud, tiles, &Pick::theme, theme);
        put(tile, at_least(plate(UI::flat(Hud::THEME_SWATCH().get(theme, Color("a5d6a7")), 18)), 0, 52));
        line(tile, SharedMap::THEME_NAMES()[theme], 25, Hud::SH_INK());
        line(tile, SharedMap::THEME_INFO()[theme], 18, NOTE_INK());
    }
}

static VBoxContainer *add_title(Hud &hud, const String &title) {
    VBoxContainer *lines = put(back_row(hud, [&hud] { hud.pick.reset(); }), wide(middle(vbox(0))));
    line(lines, title, 32, Hud::ROOM_ACCENT());
    return lines;
}

// Shows the player's choices above the button. Each part is translated by itself.
static void add_foot(Hud &hud, const std::vector<String> &chosen, const String &label, const Color &color) {
    PackedStringArray parts;
    for (const String &part : chosen)
        if (!part.is_empty()) parts.append(Lang::t(part));
    hud._foot_note(String(U" · ").join(parts));
    hud._foot({{label, color, callable_mp(&hud, &Hud::_go_pick)}});
}

static void fill_hosting(Hud &hud, const Pick &pick) {
    const bool shared = pick.mode == Net::MODE_SHARED();
    line(add_title(hud, "HOST THE GAME"), pick.phone ? U"NO INTERNET · YOUR PHONE MAKES THE NETWORK" : U"SAME WI-FI",
         20, VISIT);
    add_farms(hud);
    add_modes(hud);
    if (shared) add_themes(hud);
    const String theme = shared ? String(SharedMap::THEME_NAMES()[pick.theme]) : String();
    add_foot(hud, {farm_name(pick.farm), Hud::_mode_name(pick.mode), theme},
             pick.phone ? "MAKE NETWORK + HOST" : "HOST THE GAME", GO);
}

static void fill_joining(Hud &hud, const Pick &pick) {
    const Dictionary game = record::dictionary(Net::inst->found, pick.ip);
    add_title(hud, vformat("JOIN %s'S GAME", record::text(game, "n", pick.ip)));
    add_farms(hud);
    const String mode = game.is_empty() ? String() : Hud::_mode_name(record::text(game, "mode"));
    add_foot(hud, {farm_name(pick.farm), mode}, "JOIN", PLAIN);
}

void Hud::_fill_pick() { pick->act == "host" ? fill_hosting(*this, *pick) : fill_joining(*this, *pick); }
