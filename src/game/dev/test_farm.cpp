#include "src/game/world.h"

#include "src/game/farm_data.h"
#include "src/game/player.h"
#include "src/game/save.h"

#include <godot_cpp/variant/utility_functions.hpp>

static constexpr int FIRST_TEST_EXTRA = 2000, HELPERS_A_JOB = 3;
static constexpr float HIDING_HEIGHT_M = 40;

// clang-format off
static const char *const COFFEE_CHAIN[] = {
    "land_mill", "land_coffee", "bean_farm_a", "stall_bean", "bean_hauler", "bean_farm_b", "coffee_grinder",
    "grinder_feeder", "stall_coffee", "coffee_hauler", "ahwa", "ahwa_helper", "qahwagi", "worker_homes", "canteen",
    "svc_plumber_1", "svc_appliance_1",
};
// clang-format on

bool World::max_all, World::hide_player, World::debug_coffee, World::debug_annex, World::debug_tut, World::debug_visit;
int World::stage, World::debug_away;
int64_t World::debug_money;
float World::debug_zoom, World::start_x, World::start_z;
Vector2 World::debug_walk;

void World::reset_switches() {
    max_all = hide_player = debug_coffee = debug_annex = debug_tut = debug_visit = false;
    stage = 0;
    debug_money = debug_away = -1;
    debug_zoom = 1;
    start_x = start_z = INFINITY;
    debug_walk = Vector2(INFINITY, INFINITY);
}

// ---- The full farm

static void hire_helpers_everywhere(World &world, int &n) {
    for (const Dictionary node : FarmData::nodes().duplicate()) {
        if (String(node["kind"]) != "hauler" || node.get("extra", false)) continue;
        for (int i = 0; i < HELPERS_A_JOB; i++)
            world._add_extra_nodes(D({{"type", "helper"}, {"of", node["id"]}, {"n", n++}}));
    }
}

// One building of each type in turn, as near to the type's own area as there is room.
static void build_on_every_slot(World &world, int &n) {
    for (const Dictionary area : FarmData::REGIONS())
        world.open_regions[area["id"]] = true; // the search for a slot looks only at open areas
    const Array types = FarmData::EXTRAS().keys();
    for (int64_t turn = 0;; turn++) {
        const String type = types[turn % types.size()];
        const Array slot = world.free_slot(Array(FarmData::EXTRAS()[type])[EXTRA_AREA]);
        if (slot.is_empty()) break;
        world._add_extra_nodes(D({{"type", type}, {"n", n++}, {"region", slot[0]}, {"slot", slot[1]}}));
    }
    world.open_regions.clear();
}

void World::_fill_for_test() {
    if (int n = FIRST_TEST_EXTRA; _next_n() <= n) { // otherwise the saved farm has already been filled
        hire_helpers_everywhere(*this, n);
        build_on_every_slot(*this, n);
    }
    Dictionary all;
    for (const Dictionary node : FarmData::nodes()) all[node["id"]] = Array(node["costs"]).size();
    Save::inst->data["levels"] = all;
    UtilityFunctions::print("MAXFARM nodes=", FarmData::nodes().size(), " extras=", extras.size());
}

// ---- Smaller gifts

void World::_grant_coffee_chain() {
    for (const char *id : COFFEE_CHAIN)
        if (node_by_id.has(id) && level_of(id) == 0) _apply(node_by_id[id], 1, true);
    _auto_free();
}

static Dictionary cheapest_on_offer(const World &world) {
    Dictionary cheapest;
    int least = INT32_MAX;
    for (const Dictionary node : FarmData::nodes()) {
        const int cost = world.next_cost(node);
        if (cost <= 0 || cost >= least || !world._req_ok(node)) continue;
        cheapest = node;
        least = cost;
    }
    return cheapest;
}

void World::_grant_cheapest_levels(int count) {
    for (int i = 0; i < count; i++) {
        const Dictionary node = cheapest_on_offer(*this);
        if (node.is_empty()) return;
        _apply(node, level_of(node["id"]) + 1, true);
        _auto_free();
    }
}

void World::_place_for_test() {
    Vector3 at = player->get_position();
    if (std::isfinite(start_x)) at.x = start_x;
    if (std::isfinite(start_z)) at.z = start_z;
    hidden_at = at;
    if (hide_player) at.y = HIDING_HEIGHT_M;
    player->set_position(at);
}
