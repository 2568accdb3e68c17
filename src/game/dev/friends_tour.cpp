// The stops of the panel tour that need a multiplayer session: the FRIENDS panel, its questions and its banners.

#include "src/game/coop.h"
#include "src/game/dev/made_up_room.h"
#include "src/game/dev/panel_tour.h"
#include "src/game/farm_data.h"
#include "src/game/hotspot.h"
#include "src/game/hud.h"
#include "src/game/lang.h"
#include "src/game/save.h"
#include "src/game/team_help.h"
#include "src/game/team_ui.h"
#include "src/game/trade_home.h"
#include "src/game/world.h"

#include <godot_cpp/classes/button.hpp>
#include <godot_cpp/classes/v_box_container.hpp>

namespace PanelTour {

using Room = MadeUpRoom;

static constexpr int CODE_MODULES = 29;

// ---- Before a game

static void lobby(Hud &hud, const String &name) {
    Save::inst->name = name;
    hud._show_friends();
    Net::inst->search(false);
}

static void lobby(Hud &hud) { lobby(hud, Lang::arabic() ? U"عمر" : U"OMAR"); }

static void games(Hud &hud) {
    Room::list_games();
    Net::inst->error = "COULD NOT CONNECT";
    lobby(hud);
}

// Makes up a hotspot, with stripes in place of its QR code.
static void set_hotspot(Hotspot::State state) {
    Hotspot &hotspot = *Hotspot::inst;
    hotspot.state = state;
    hotspot.ssid = "AndroidShare_4821";
    hotspot.pass = "x7k2m9qw4tz8b3n";
    hotspot.gateway = state == Hotspot::JOINED ? Room::OPEN_MAP_AT : "";
    hotspot.qr =
        Hotspot::qr_texture((String("110").repeat(CODE_MODULES).left(CODE_MODULES) + "\n").repeat(CODE_MODULES));
}

static void no_internet(Hud &hud, Hotspot::State state) {
    Room::list_games();
    set_hotspot(state);
    hud.link_tab = "phone";
    lobby(hud);
}

static void pick(Hud &hud, const String &act, const String &mode, int farm) {
    Save &save = *Save::inst;
    if (save.farms.size() == 1) save.farms.append(D({{"name", "FARM 2"}, {"id", "second"}, {"farm", Dictionary()}}));
    Room::list_games();
    lobby(hud);
    hud.pick = Hud::RoomPick{act, Room::OPEN_MAP_AT, farm, mode, "desert", farm > 0};
    hud.refresh_panel();
}

static void joining(Hud &hud, Net::State state, Hotspot::State network) {
    Room::list_games();
    Room::open(state, "sep", 0);
    set_hotspot(network);
    lobby(hud);
}

// ---- In a game

static void room(Hud &hud, Net::State state, const String &mode, int players, const String &tab = "players") {
    Room::open(state, mode, players);
    lobby(hud);
    hud.friends_tab = tab;
    hud.refresh_panel();
}

static void invite(Hud &hud, Hotspot::State state) {
    set_hotspot(state);
    room(hud, Net::HOSTING, "sep", 1);
}

static void week_goal(Hud &hud) {
    Net::inst->coop->_day_check();
    Net::inst->coop->goal = D({{"k", "cookies"}, {"h", 125}, {"g", 410}, {"n", 2}});
    room(hud, Net::HOSTING, "map", 3, "rewards");
}

static void leaving(Hud &hud, Net::State state) {
    room(hud, state, "sep", 4);
    hud.ask_leave();
}

static void trade(Hud &hud, const String &mode, const String &kind) {
    for (const char *good : {"egg", "orange_juice", "grilled_chicken", "sunflower"})
        if (TradeHome::have(good) == 0) TradeHome::put(good, 24);
    Room::open(Net::HOSTING, "map", 2);
    if (mode == "SELL") Room::add_offer();
    hud.open_help(Room::FRIEND, kind, mode);
}

static void player_sheet(Hud &hud, Net::State state, int peer) {
    Room::open(state, "sep", 4);
    if (peer == Room::FRIEND) Room::add_news();
    hud.show_room(peer);
}

static void chat(Hud &hud, int with_peer) {
    Room::open(Net::HOSTING, "sep", 3);
    Room::add_chat();
    hud.team_ui->show_chat(with_peer ? Net::inst->tok_of(with_peer) : String());
}

static void empty_chat(Hud &hud) {
    Room::open(Net::JOINED, "sep", 2);
    hud.team_ui->show_chat("");
}

static void profile(Hud &hud, const String &tab) {
    lobby(hud);
    hud.team_ui->show_profile(callable_mp(&hud, &Hud::_show_friends));
    hud.team_ui->profile_tab = tab;
    hud.refresh_panel();
}

// ---- Over the farm

static String friend_name() {
    Room::open(Net::HOSTING, "sep", 2);
    return Net::inst->name_of(Room::FRIEND);
}

static void offer(Hud &) {
    Net::inst->emit_signal("offer_received", D({{"id", "made_up"},
                                                {"who", friend_name()},
                                                {"side", "buy"},
                                                {"kind", "grilled_chicken"},
                                                {"n", 25},
                                                {"price", 1200}}));
}

static void help(Hud &hud, std::optional<TeamHelp::Way> way) {
    TeamHelp *helper = Object::cast_to<TeamHelp>(hud.world->find_children("*", "TeamHelp", false, false).front());
    const TeamHelp::Need need = {"", friend_name(), "flour"};
    way ? helper->_amount(need, *way) : helper->_suggest(need, 34);
}

static void news(Hud &hud, const std::function<void()> &tell) {
    for (const Variant &card : hud.lane->get_children())
        hud.lane_drop(ObjectID(Object::cast_to<Node>(card)->get_instance_id()));
    hud.lane->set_modulate(Color(1, 1, 1));
    hud.friend_toast_at = -INFINITY;
    tell();
}

static void friend_news(Hud &hud) {
    friend_name();
    news(hud, [&hud] { hud._on_friend_event(Room::FRIEND, "WEEKLY TEAM GOAL DONE!", 2); });
}

static void room_bar(Hud &hud) {
    Room::open(Net::HOSTING, "map", 4);
    Room::add_news();
    news(hud, Room::add_chat);
}

static void visit(Hud &hud) {
    hud.show_visit(friend_name(), callable_mp(&hud, &Hud::refresh_panel), Callable(),
                   callable_mp(&hud, &Hud::refresh_panel));
    hud.follow_button->set_text("WALK ALONE");
}

// clang-format off
static constexpr Stop STOPS[] = {
    { "coop_goals",        [](Hud &hud) { hud.show_goals_tab("CO-OP"); } },
    { "name",              [](Hud &hud) { lobby(hud, ""); } },
    { "lobby",             [](Hud &hud) { lobby(hud); } },
    { "games",             games },
    { "no_internet",       [](Hud &hud) { no_internet(hud, Hotspot::IDLE); } },
    { "scanning",          [](Hud &hud) { no_internet(hud, Hotspot::SCANNING); } },
    { "network_joining",   [](Hud &hud) { no_internet(hud, Hotspot::JOINING); } },
    { "network_joined",    [](Hud &hud) { no_internet(hud, Hotspot::JOINED); } },
    { "network_left_on",   [](Hud &hud) { no_internet(hud, Hotspot::HOSTING); } },
    { "pick_farms",        [](Hud &hud) { pick(hud, "host", "sep", 0); } },
    { "pick_map",          [](Hud &hud) { pick(hud, "host", "map", 1); } },
    { "pick_join",         [](Hud &hud) { pick(hud, "join", "sep", 0); } },
    { "connecting",        [](Hud &hud) { joining(hud, Net::CONNECTING, Hotspot::JOINED); } },
    { "asking",            [](Hud &hud) { joining(hud, Net::AWAITING_ADMISSION, Hotspot::IDLE); } },
    { "network_making",    [](Hud &hud) { invite(hud, Hotspot::STARTING); } },
    { "invite",            [](Hud &hud) { invite(hud, Hotspot::HOSTING); } },
    { "hosting",           [](Hud &hud) { Room::add_request(); room(hud, Net::HOSTING, "map", 4); } },
    { "guest",             [](Hud &hud) { room(hud, Net::JOINED, "sep", 2); } },
    { "rewards",           [](Hud &hud) { room(hud, Net::JOINED, "sep", 2, "rewards"); } },
    { "week_goal",         week_goal },
    { "activity",          [](Hud &hud) { room(hud, Net::HOSTING, "sep", 3, "activity"); } },
    { "handover",          [](Hud &hud) { leaving(hud, Net::HOSTING); } },
    { "leave",             [](Hud &hud) { leaving(hud, Net::JOINED); } },
    { "buy",               [](Hud &hud) { trade(hud, "BUY", ""); } },
    { "sell",              [](Hud &hud) { trade(hud, "SELL", "egg"); } },
    { "gift_list",         [](Hud &hud) { trade(hud, "GIFT", ""); } },
    { "gift_goods",        [](Hud &hud) { trade(hud, "GIFT", "grilled_chicken"); } },
    { "gift_money",        [](Hud &hud) { trade(hud, "GIFT", "$"); } },
    { "player",            [](Hud &hud) { player_sheet(hud, Net::HOSTING, Room::FRIEND); } },
    { "player_lost",       [](Hud &hud) { player_sheet(hud, Net::JOINED, Room::LOST); } },
    { "chat_empty",        empty_chat },
    { "chat",              [](Hud &hud) { chat(hud, 0); } },
    { "chat_private",      [](Hud &hud) { chat(hud, Room::FRIEND); } },
    { "profile",           [](Hud &hud) { profile(hud, "GIRLS"); } },
    { "profile_photo",     [](Hud &hud) { profile(hud, "PHOTO"); } },
    { "remove_question",   [](Hud &hud) { friend_name(); hud._ask_remove(Room::FRIEND); } },
    { "join_question",     [](Hud &) { Net::inst->emit_signal("join_requested", 9, friend_name()); } },
    { "offer_question",    offer },
    { "help_question",     [](Hud &hud) { help(hud, std::nullopt); } },
    { "help_gift",         [](Hud &hud) { help(hud, TeamHelp::GIFT); } },
    { "help_sale",         [](Hud &hud) { help(hud, TeamHelp::SALE); } },
    { "following",         [](Hud &hud) { hud.set_follow(true); } },
    { "visit",             visit },
    { "friend_news",       friend_news },
    { "line_lost",         [](Hud &hud) { news(hud, [] { Room::open(Net::RECONNECTING, "sep", 2); }); } },
    { "reconnecting",      [](Hud &hud) { Room::list_games(); room(hud, Net::RECONNECTING, "sep", 2); } },
    { "alone",             [](Hud &hud) { Room::list_games(); room(hud, Net::HOSTING, "sep", 1); } },
    { "room_bar",          room_bar },
};
// clang-format on

std::span<const Stop> friends_stops() { return STOPS; }

void leave_friends(Hud &hud) {
    Room::close();
    Hotspot::inst->state = Hotspot::IDLE;
    hud.link_tab = "wifi";
    hud.set_follow(false);
    for (const String key : hud.prompts.keys()) hud._close_prompt(key);
    if (Control *banner = std::exchange(hud.visit_banner, nullptr)) banner->queue_free();
    hud.visiting = false;
}

} // namespace PanelTour
