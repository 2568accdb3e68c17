// --foltest: asks to follow the host, then walks onto the host's plot on the shared map. Start the host with
// --folanswer=no to see how a guard keeps the player out.

#include "src/game/security.h"

#include "src/game/callable_helpers.h"
#include "src/game/net.h"
#include "src/game/player.h"
#include "src/game/shared_map.h"
#include "src/game/world.h"

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/scene_tree_timer.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

static constexpr int HOST = 1, REPORTS = 4;
static constexpr float ASK_AT_S = 14, WALK_AT_S = 18, REPORT_EVERY_S = 2;
static constexpr float START_BEYOND_M = 7, START_Z = 20;

void FarmSecurity::_fol_test() {
    const auto at_real_time = [this](float seconds, const std::function<void()> &step) {
        get_tree()->create_timer(seconds, true, false, true)->connect("timeout", fn(this, step));
    };
    const auto plot_end = [] { return SharedMap::rel(HOST).x + SharedMap::PLOT().get_end().x; };

    at_real_time(ASK_AT_S, [this] {
        UtilityFunctions::print("FOLTEST ask ghost=", world->has_ghost(HOST));
        world->follow_friend(HOST);
    });
    at_real_time(WALK_AT_S, [this, plot_end] {
        UtilityFunctions::print("FOLTEST follow=", world->following,
                                " barred=", refusals().has(Net::inst->tok_of(HOST)));
        world->set_follow(false);
        world->player->set_position(Vector3(plot_end() + START_BEYOND_M, 0, START_Z));
        World::debug_walk = Vector2(-1, 0);
    });
    for (int report = 1; report <= REPORTS; report++) {
        at_real_time(WALK_AT_S + REPORT_EVERY_S * float(report), [this, plot_end, report] {
            UtilityFunctions::print("FOLTEST x=", String::num(world->player->get_position().x, 1),
                                    " plot_end=", plot_end(), " gate=", gate_guard.get() != nullptr);
            if (report == REPORTS) World::debug_walk = Vector2(INFINITY, INFINITY);
        });
    }
}
