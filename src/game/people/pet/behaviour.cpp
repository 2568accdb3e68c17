// Pets have no state machine: ten times a second, each one chooses anew between its home, its job, a place beside its
// owner and a stroll.

#include "src/game/pet.h"

#include "src/game/callable_helpers.h"
#include "src/game/chance.h"
#include "src/game/events.h"
#include "src/game/item.h"
#include "src/game/player.h"
#include "src/game/sfx.h"
#include "src/game/sky.h"
#include "src/game/wardrobe.h"
#include "src/game/world.h"

static constexpr float RUN_M_S = 7.5f, GO_HOME_M_S = 3.52f, STROLL_M_S = 2.2f;
static constexpr float CATCH_UP_M_S = 1.5f; // how much faster than its owner a pet runs to catch up
// The cat fetches cash that is this far from the player, who picks up nearer cash anyway.
static constexpr float CASH_FROM_M = 1.6f, CASH_UP_TO_M = 9;
static constexpr float CAT_BILLS_PER_S = 30, PIG_SMELLS_M = 70;
static constexpr float SAME_SPOT_M = 0.2f;
// A stroll keeps to the main path.
static constexpr float STROLL_REACH_M = 14, STROLL_FROM_Z = -1, STROLL_TO_Z = 3.2f, OFF_THE_FENCE_M = 1;
static constexpr float STROLL_ARRIVED_M = 0.3f, SHORTEST_SNIFF_S = 1.5f, LONGEST_SNIFF_S = 4;

// Where a pet walks beside its owner: on which side, how far to that side, and how far behind.
static const struct Heel {
    const char *kind;
    float side;
    Vector2 offset;
} HEELS[] = {{"cat", -1, {0.8f, 1.1f}}, {"dog", -1, {1, 2}}, {"pig", 1, {0.4f, 3.2f}}, {"horse", 1, {0.9f, 2.3f}}};

static const Heel &heel_of(const String &kind) {
    for (const Heel &row : HEELS)
        if (kind == row.kind) return row;
    return HEELS[0];
}

void Pet::_bind_methods() {
    ClassDB::bind_method(D_METHOD("think", "dt"), &Pet::think);
    ClassDB::bind_method(D_METHOD("_work", "goal", "dt"), &Pet::_work);
    ClassDB::bind_method(D_METHOD("horse_tick"), &Pet::horse_tick);
    ClassDB::bind_method(D_METHOD("set_gear", "horse_lv", "cart_lv"), &Pet::set_gear);
}

void Pet::_ready() {
    if (!lead) lead = world->player;
    _build_body();
    core_join(kind == "horse", _follows(), body);
    if (horse) _saddle_up();
}

bool Pet::_follows() const { return remote || kind == "horse" || kind == "cat"; }
bool Pet::_home() const { return !remote && world->pets_home.has(kind); }
Vector3 Pet::_house_spot() const { return World::house_spot(int(Wardrobe::PETS().keys().find(kind))); }

float Pet::_lead_speed() const {
    if (const Player *player = Object::cast_to<Player>(lead.get())) return player->speed * player->speed_mult;
    return std::max(lead->speed, lead->velocity.length());
}

void Pet::place() {
    stroll_to = V3_INF;
    if (_home()) return set_position(_house_spot());
    if (_follows()) {
        // A horse has to start exactly in its place beside the owner. If it had to step back, it would turn round and
        // swing its cart into the owner.
        const Heel &at = heel_of(kind);
        const Vector2 offset = horse ? at.offset : Vector2(1, 1.5f);
        const float yaw = lead->model->get_rotation().y;
        set_rotation(Vector3(0, yaw, 0));
        set_position(lead->get_position() + Vector3(at.side * offset.x, 0, offset.y).rotated(Vector3(0, 1, 0), yaw));
        if (cart) _pull_cart(get_global_rotation().y);
        return;
    }
    const float x = chance::between(-4, 4), z = chance::between(-4, 1);
    set_position(lead->get_position() + Vector3(x, 0, z));
}

void Pet::think(float dt) {
    if (!lead) return;
    if (_home()) return core_set(lead, _house_spot(), GO_HOME_M_S, false, true);
    if (const Vector3 job = remote ? V3_INF : _job_target(); is_set(job))
        return core_set(lead, job, RUN_M_S, true, false);
    if (!_follows()) return core_set(lead, _stroll(dt), STROLL_M_S, false, false);
    const Heel &at = heel_of(kind);
    core_heel(lead, at.offset, at.side, remote || horse ? _lead_speed() + CATCH_UP_M_S : RUN_M_S);
}

Vector3 Pet::_stroll(float dt) {
    if (is_set(stroll_to)) {
        if (ground_distance(get_position(), stroll_to) < STROLL_ARRIVED_M) stroll_wait -= dt;
        if (stroll_wait > 0) return stroll_to;
    }
    const Rect2 land = world->player->home_rect.grow(-OFF_THE_FENCE_M);
    const float x = get_position().x + chance::within(STROLL_REACH_M);
    stroll_to =
        Vector3(std::clamp(x, land.position.x, land.get_end().x), 0, chance::between(STROLL_FROM_Z, STROLL_TO_Z));
    stroll_wait = chance::between(SHORTEST_SNIFF_S, LONGEST_SNIFF_S);
    return stroll_to;
}

// ---- jobs

Vector3 Pet::_job_target() const {
    if (kind == "dog") return world->events->fox_target();
    if (kind == "cat") return _cash_near_lead();
    if (kind != "pig") return V3_INF;
    const Vector3 egg = world->events->gold_pos();
    return is_set(egg) ? egg : world->sky->nearest_bonus(get_position(), PIG_SMELLS_M);
}

Vector3 Pet::_cash_near_lead() const {
    Vector3 nearest = V3_INF;
    float nearest_m = CASH_UP_TO_M;
    for (const Variant &entry : CashCore::near(world->cash_tiles, lead->get_position(), CASH_UP_TO_M)) {
        const CashTile *tile = vcast<CashTile>(entry);
        const float away_m = ground_distance(tile->get_global_position(), lead->get_position());
        if (away_m <= CASH_FROM_M || away_m >= nearest_m || !tile->is_visible_in_tree() || !tile->can_process())
            continue;
        nearest = tile->get_global_position();
        nearest_m = away_m;
    }
    return nearest;
}

void Pet::_work(const Vector3 &at, float dt) {
    if (kind == "dog") world->events->chase_fox("dog");
    if (kind == "cat") _fetch_cash(at, dt);
    if (kind == "pig") _dig_gold(at);
}

void Pet::_fetch_cash(const Vector3 &at, float dt) {
    for (cash_acc += CAT_BILLS_PER_S * dt; cash_acc >= 1; cash_acc--) {
        const Array tiles = CashCore::near(world->cash_tiles, at, SAME_SPOT_M);
        if (tiles.is_empty()) {
            cash_acc = 0;
            return;
        }
        world->collect_bill(vcast<CashTile>(tiles[0])->take_bill());
        Sfx::inst->play_at("cat_meow", get_global_position());
    }
}

void Pet::_dig_gold(const Vector3 &at) {
    const Vector3 egg = world->events->gold_pos();
    if (!is_set(egg) || ground_distance(egg, at) >= SAME_SPOT_M) return world->sky->grab_bonus_at(at, "pig");
    Sfx::inst->play_at("pig_oink", get_global_position());
    world->events->grab_gold("pig");
}
