// --uitest shows the multiplayer screens without a session, so that they can be looked at on a device. --hosttools adds
// the host's tools, --chattest a private chat. The sample friend stays in the roster.

#include "src/game/advisor.h"
#include "src/game/callable_helpers.h"
#include "src/game/clocks.h"
#include "src/game/dev/switch_table.h"
#include "src/game/farm_data.h"
#include "src/game/hud.h"
#include "src/game/hud/friends/room_chips.h"
#include "src/game/hud/kit/boxes.h"
#include "src/game/lang.h"
#include "src/game/net.h"
#include "src/game/player.h"
#include "src/game/save.h"
#include "src/game/team_ui.h"
#include "src/game/world.h"

#include <godot_cpp/variant/utility_functions.hpp>

static constexpr int FRIEND = 99;
static const char *const FRIEND_NAME = "NOOR", *const FRIEND_TOKEN = "t99", *const HIS_NEWS = "BUILT THE DAIRY FARM!";

static void toasts(Hud &hud) {
    hud.toast("GAME SAVED!", Hud::TOAST_SUCCESS);
    hud.toast("A FOX! CHASE IT!", Hud::TOAST_WARNING);
    hud.toast("NOT ENOUGH MONEY");
    hud.toast("NOT ENOUGH MONEY");
    hud.toast("NEW AREA GOALS: SEE GOALS > AREA");
    if (hud.world) hud.fly_money(970, hud.world->player->get_position() + Vector3(0, 2, 0));
}

static void line_lost(Hud &hud) {
    hud.link_lost = true;
    hud._link_show();
    hud.ask("rejoin", "HOST YOUR GAME AGAIN?", "HOST AGAIN", Callable());
    hud.notify_pic(UI::icon("gift"), "DAILY TASK DONE!", "+$970");
}

static void line_back(Hud &hud) {
    hud._link_done(true);
    hud.link_lost = false;
    hud.toast(vformat("%s: %s", FRIEND_NAME, Lang::t(HIS_NEWS)));
}

static void offer(Hud &hud) {
    const String fair = vformat("FAIR PRICE ABOUT $%d", Hud::_fair_price("egg", 5));
    hud._prompt("t1", vformat("%s WANTS TO BUY 5 EGG FROM YOU FOR $12500", FRIEND_NAME), "ACCEPT", "NO", Callable(),
                Callable(), {.icon = Hud::_trade_icon("egg"), .sub = fair});
}

static void friend_comes(Hud &hud) {
    Net::inst->roster[FRIEND] = D({{"n", FRIEND_NAME}, {"p", 42}, {"col", 2}, {"av", "p:1"}});
    if (switched_on("--chattest")) Net::inst->member(FRIEND)["tok"] = FRIEND_TOKEN;
    Net::inst->unseen[FRIEND] = 3;

    Button *chip = put(hud.room_bar, room_chip::member(hud, FRIEND));
    if (switched_on("--hosttools"))
        room_chip::put_host_tools(hud, chip, FRIEND, true);
    else if (!Net::inst->shared_map())
        room_chip::put_go_to(hud, chip, FRIEND);
    room_chip::put_leave(hud, hud.room_bar);

    const Callable nothing = fn(&hud, [] {});
    hud.show_visit(FRIEND_NAME, nothing, callable_mp(&hud, &Hud::set_follow), nothing);
    hud.set_follow(true);
    hud._on_friend_event(FRIEND, HIS_NEWS, 2);
}

// clang-format off
static constexpr struct { const char *key, *title, *fix, *icon; } SAMPLE_ALERTS[] = {
    { "tip", "ANIMALS CAN GET SICK - THERE IS NO PHARMACY YET", "BUILD THE PHARMACY IN SERVICES", "medicine" },
    { "m:x", "CHEESE FACTORY IS SHORT OF MILK",                 "UPGRADE THE COWS (MORE MILK)",          "milk" },
    { "v",   "SICK ANIMALS (2) - THEY DIE WITHOUT MEDICINE",    "BUY THE MEDICINE ON THE PHARMACY CARD", "medicine" },
};
// clang-format on

static void alerts(Hud &hud) {
    if (hud.world && hud.world->advisor->alerts.is_empty()) {
        FarmAdvisor &advisor = *hud.world->advisor;
        const Vector3 at = hud.world->player->get_position();
        advisor.postpone_scan(99);
        for (const auto &[key, title, fix, icon] : SAMPLE_ALERTS) {
            const Array fixes = Array::make(D({{"text", fix}, {"at", at}}));
            advisor.alerts.push_back(D({{"key", key},
                                        {"title", title},
                                        {"icon", icon},
                                        {"why", Array()},
                                        {"fixes", fixes},
                                        {"fix", fix},
                                        {"at", at}}));
        }
        hud.set_alerts(int(advisor.alerts.size()));
    }
    hud._show_alerts();
}

static Dictionary add_line(const String &from, const String &name, const String &to, const String &text, int ago_s) {
    const int64_t at = clocks::whole_date_s() - ago_s;
    const String id = vformat("c%d", Net::inst->chat_log.size());
    const Dictionary line =
        D({{"id", id}, {"k", from}, {"n", name}, {"t", text}, {"p", ""}, {"at", at}, {"av", ""}, {"to", to}});
    Net::inst->chat_log.push_back(line);
    return line;
}

static void friend_writes(Hud &hud) {
    const String me = Save::inst->token();
    add_line(FRIEND_TOKEN, FRIEND_NAME, "", "Hello everybody!", 90);
    const Dictionary question = add_line(FRIEND_TOKEN, FRIEND_NAME, me, U"عندك 5 بيضات للبيع؟", 60);
    add_line(me, "ME", FRIEND_TOKEN, U"نعم، تعال إلى مزرعتي", 30);
    Net::inst->unread = 1;
    Net::inst->unread_dm[FRIEND_TOKEN] = 3;
    room_chip::put_chat_badge(hud, Object::cast_to<Button>(hud.room_bar->get_child(0)), FRIEND);
    hud._clear_overlay();
    // A chat line gets a toast only if no panel is open, and a closed panel counts as open until the next frame.
    after(&hud, 0.1, [question] { Net::inst->emit_signal("chat_received", question); });
}

static void private_chat(Hud &hud) { hud.team_ui->show_chat(FRIEND_TOKEN); }

static void trade_page(Hud &hud) {
    hud._open_sheet("FRIENDS", Color("3949ab"), fn(&hud, [&hud] {
                        hud.trade_peer = FRIEND;
                        hud.trade_mode = "SELL";
                        hud._fill_trade();
                    }));
    UtilityFunctions::print("SOWBROOK uitest done");
}

void Hud::_ui_test() {
    using Step = std::pair<double, void (*)(Hud &)>; // seconds from now
    std::vector<Step> steps = {{2, toasts}, {6.5, line_lost},     {9.5, line_back},
                               {13, offer}, {16.5, friend_comes}, {19.5, alerts}};
    if (switched_on("--chattest"))
        steps.insert(steps.end(), {{21.5, friend_writes}, {24.5, private_chat}, {27, trade_page}});
    else
        steps.emplace_back(22, trade_page);
    for (const auto &[at_s, step] : steps) after(this, at_s, [this, step] { step(*this); });
}
