#include "src/game/sky.h"

#include "src/game/chance.h"
#include "src/game/farm_measures.h"
#include "src/game/hud.h"
#include "src/game/models.h"
#include "src/game/player.h"
#include "src/game/prizes.h"
#include "src/game/sfx.h"
#include "src/game/world.h"

static constexpr float LIES_S = 30;
static constexpr float PET_REACH_M = .3f;
static constexpr float NOT_NEARER_M = 2, FROM_WALLS_M = .4f, FROM_EDGE_M = .5f;
static constexpr int TRIES = 12;
static constexpr int PAYS = 60, PAYS_A_LEVEL = 20;

// A place near the player that they can walk to; V3_INF if no try finds one.
static Vector3 place_for_gold(const Player *player) {
    const Vector3 at = player->get_position();
    const Vector2 here(at.x, at.z);
    const Rect2 land = (player->is_apart(at) ? player->service_rect : player->home_rect).grow(-FROM_EDGE_M);
    const Vector2 front(land.get_end().x, std::min(land.get_end().y, measures::FRONT_PATH.z));
    for (int i = 0; i < TRIES; i++) {
        const Vector2 place = (here + Vector2(chance::within(6), chance::between(-5, 3))).max(land.position).min(front);
        bool free = place.distance_to(here) > NOT_NEARER_M;
        for (const Rect2 solid : player->solids) free = free && !solid.grow(FROM_WALLS_M).has_point(place);
        if (free) return Vector3(place.x, at.y, place.y);
    }
    return V3_INF;
}

void FarmSky::_lightning() {
    flash = 1;
    Sfx::inst->buzz(120);
    Sfx::inst->play("thunder");
    if (world->visiting) return; // a visitor could pick the gold up, but would never be paid
    if (const Vector3 place = place_for_gold(world->player); is_set(place)) _spawn_bonus(place);
}

void FarmSky::_spawn_bonus(const Vector3 &pos) {
    Node3D *gold = Models::money("gold");
    gold->set_scale(Vector3(2.2f, 2.2f, 2.2f));
    bonuses.push_back({prizes::lay(world, pos, gold, "$$", 1.2f), LIES_S});
    world->_burst(pos + Vector3(0, .4f, 0), Color("ffd54f"));
}

void FarmSky::_bonus_tick(float dt) {
    for (size_t i = bonuses.size(); i-- > 0;) {
        Bonus &bonus = bonuses[i];
        bonus.life_s -= dt;
        prizes::dance(bonus.node, 3 * dt, .25f, bonus.life_s);
        if (prizes::reached(bonus.node, world->player)) {
            _grab(i, "");
        } else if (bonus.life_s <= 0) {
            bonus.node->queue_free();
            bonuses.erase(bonuses.begin() + ptrdiff_t(i));
        }
    }
}

void FarmSky::_grab(size_t index, const String &by) {
    Node3D *node = bonuses[index].node;
    bonuses.erase(bonuses.begin() + ptrdiff_t(index));
    const int64_t amount = PAYS + int64_t(PAYS_A_LEVEL) * world->total_levels();
    world->gain(amount, node->get_global_position() + Vector3(0, .6f, 0));
    if (by == "pig")
        world->hud->notify("pig", "YOUR PIG FOUND LIGHTNING GOLD!", "+$" + Hud::fmt(amount));
    else
        world->hud->toast("LIGHTNING GOLD! +$" + Hud::fmt(amount), Hud::TOAST_SUCCESS);
    world->mission_event("lightning", "", 1);
    Sfx::inst->play("jingle_small");
    node->queue_free();
}

Vector3 FarmSky::nearest_bonus(const Vector3 &p, float max_dist) const {
    Vector3 nearest = V3_INF;
    for (const Bonus &bonus : bonuses) {
        const Vector3 at = bonus.node->get_global_position();
        if (ground_distance(at, p) >= max_dist) continue;
        max_dist = ground_distance(at, p);
        nearest = at;
    }
    return nearest;
}

void FarmSky::grab_bonus_at(const Vector3 &p, const String &by) {
    for (size_t i = 0; i < bonuses.size(); i++)
        if (ground_distance(bonuses[i].node->get_global_position(), p) < PET_REACH_M) return _grab(i, by);
}
