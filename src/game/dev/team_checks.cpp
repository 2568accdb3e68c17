#include "src/game/main.h"

#include "src/game/avatars.h"
#include "src/game/callable_helpers.h"
#include "src/game/clocks.h"
#include "src/game/dev/made_up_room.h"
#include "src/game/farm_data.h"
#include "src/game/hud.h"
#include "src/game/net.h"
#include "src/game/save.h"
#include "src/game/team_ui.h"
#include "src/game/world.h"

#include <godot_cpp/variant/utility_functions.hpp>

using UF = UtilityFunctions;

static constexpr double CHAT_AT_S = 2, PROFILE_AT_S = 5, CLOSE_AT_S = 8;

static void add_sample_chat(Net &net) {
    const int64_t now = clocks::whole_date_s();
    const auto from_friend = [&](const char *id, const String &text, const char *preset) {
        net._add_chat(
            D({{"id", id}, {"k", "test"}, {"n", "SARA"}, {"t", text}, {"p", preset}, {"at", now}, {"av", "p:g2"}}),
            true);
    };
    from_friend("t1", U"مرحبا! تعالى نتاجر 5 بيض", "");
    from_friend("t2", "", "like");
    net._add_chat(D({{"id", "t3"},
                     {"k", Save::inst->token()},
                     {"n", "ME"},
                     {"t", ""},
                     {"p", "come"},
                     {"at", now},
                     {"av", Avatars::mine()}}),
                  false);
}

void Main::_team_test(World *world) {
    add_sample_chat(*Net::inst);
    after(world, CHAT_AT_S, [world] {
        world->hud->team_ui->show_chat("");
        UF::print("TEAMTEST chat lines=", world->hud->team_ui->shown_lines(), " unread=", Net::inst->unread);
    });
    after(world, PROFILE_AT_S, [world] {
        world->hud->team_ui->show_profile(Callable());
        UF::print("TEAMTEST profile open, avatar=", Avatars::mine());
    });
    after(world, CLOSE_AT_S, [world] {
        world->hud->_clear_overlay();
        UF::print("TEAMTEST closed");
    });
}

void Main::_pick_test(World *world, const String &act) {
    Save &save = *Save::inst;
    MadeUpRoom::list_games();
    world->hud->_show_friends();
    Net::inst->search(false);
    if (!act.is_empty()) world->hud->start_pick(act, MadeUpRoom::OPEN_MAP_AT);
    UF::print("PICKTEST farms=", save.farms.size(), " active=", save.active, " id=", save.farm_id(-1), " act=", act);
}

void Main::_pick_switch_test() {
    switched_farm = true;
    const Save &save = *Save::inst;
    const int next = (save.active + 1) % std::max(int(save.farms.size()), 1); // `farms` is empty before the first save
    UF::print("PICKTEST switch from ", save.active, " money ", save.data.get("money", 0), " to ", next);
    Net::inst->play_farm(next, fn(this, [] {
                             UF::print("PICKTEST now on ", Save::inst->active, " id ", Save::inst->farm_id(-1),
                                       " money ", Net::inst->_live_world()->money);
                         }));
}
