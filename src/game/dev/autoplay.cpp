#include "src/game/world.h"

#include "src/game/callable_helpers.h"
#include "src/game/crop_field.h"
#include "src/game/dev/way_round.h"
#include "src/game/farm_data.h"
#include "src/game/farm_measures.h"
#include "src/game/player.h"

#include <godot_cpp/variant/utility_functions.hpp>

static constexpr float DROP_AFTER_S = 15; // without a target for this long, the bot drops its load
static constexpr float WANDER_EVERY_S = 2, WANDER_WITHIN_M = 4;
static constexpr float STUCK_CHECK_EVERY_S = 2, STUCK_BELOW_M = .6f;
static constexpr int DETOURS_BEFORE_JUMPING = 2;
static constexpr float ARRIVED_M = .3f, WAYPOINT_REACHED_M = .6f, NEAR_ENOUGH_M = 1.5f;
static constexpr float LEAST_INPUT = .05f;

Vector2 World::_bot_input() {
    const float dt = float(get_process_delta_time());
    Vector3 target = _guide_target();
    _bot_drop_useless(is_set(target), dt);
    if (is_set(target) && _bot_travel(target)) return Vector2();
    if (!is_set(target)) target = _bot_wander(dt);
    if (!is_set(target)) return Vector2();

    const Vector3 way = _bot_avoid(target, dt) - player->get_position();
    const Vector2 flat(way.x, way.z);
    if (flat.length() < ARRIVED_M) return Vector2();
    // The distance the player would walk in this frame at full speed. Closer to the target, the bot slows down, so that
    // the player doesn't overshoot.
    const float stride = MAX(player->speed * player->speed_mult * dt, .001f);
    return flat.normalized() * CLAMP(flat.length() / stride, LEAST_INPUT, 1.0f);
}

void World::_bot_drop_useless(bool has_target, float dt) {
    StackCore *load = player->stack_core;
    bot_idle = has_target || load->count() == 0 ? 0 : bot_idle + dt;
    if (bot_idle <= DROP_AFTER_S) return;
    while (ItemCore *item = load->take()) item->queue_free();
}

static bool spans(const Rect2 &land, float x, float margin) {
    return x >= land.position.x - margin && x <= land.get_end().x + margin;
}

// While the service land is separate from the farm, the bot travels between them by the map, as a player would.
bool World::_bot_travel(const Vector3 &target) {
    const Rect2 &apart = player->service_rect;
    if (apart.size.x <= 0) return false;
    const Rect2 &here = spans(apart, player->get_position().x, 1) ? apart : player->home_rect;
    if (spans(here, target.x, NEAR_ENOUGH_M)) return false;

    String nearest;
    float least = INFINITY;
    for (const Dictionary area : FarmData::REGIONS()) {
        const float distance = std::abs(float(area["x"]) - target.x);
        if (distance >= least || !open_regions.has(area["id"])) continue;
        nearest = area["id"];
        least = distance;
    }
    UtilityFunctions::print("SOWBROOK BOT travel ", nearest);
    travel_to(nearest);
    return true;
}

// In a nearly bare field the guide gives no target, so the bot walks to any plant that is left.
Vector3 World::_bot_wander(float dt) {
    const Vector3 at = player->get_position();
    for (const Variant &entry : fields.values()) {
        const CropField *field = vcast<CropField>(entry);
        if (!field->contains(at)) continue;
        bot_wander_time -= dt;
        if (bot_wander_time <= 0 || at.distance_to(bot_wander_at) < WAYPOINT_REACHED_M) {
            bot_wander_time = WANDER_EVERY_S;
            bot_wander_at = field->random_alive(at, WANDER_WITHIN_M);
        }
        return bot_wander_at;
    }
    return V3_INF;
}

// The next point to walk to: the target, or a corner of the way round an obstacle. If no way round is found, the bot
// takes the road.
Vector3 World::_bot_avoid(const Vector3 &target, float dt) {
    const Vector3 at = player->get_position(), on_the_road(at.x, 0, measures::MAIN_PATH.z);
    bot_stuck_time += dt;
    if (bot_stuck_time >= STUCK_CHECK_EVERY_S) {
        const bool is_stuck =
            at.distance_to(bot_check_at) < STUCK_BELOW_M && ground_distance(at, target) > NEAR_ENOUGH_M;
        bot_stuck_count = is_stuck ? bot_stuck_count + 1 : 0;
        if (bot_stuck_count > DETOURS_BEFORE_JUMPING) {
            player->set_position(on_the_road);
            bot_stuck_count = 0;
            bot_detour.clear();
        } else if (is_stuck && bot_detour.is_empty()) {
            bot_detour = way_round(*player, target);
            if (bot_detour.is_empty())
                bot_detour = Array::make(on_the_road, Vector3(target.x, 0, measures::MAIN_PATH.z));
        }
        bot_stuck_time = 0;
        bot_check_at = player->get_position();
    }
    if (!bot_detour.is_empty() && ground_distance(at, bot_detour[0]) < WAYPOINT_REACHED_M) bot_detour.pop_front();
    return bot_detour.is_empty() ? target : Vector3(bot_detour[0]);
}
