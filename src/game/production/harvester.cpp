#include "src/game/harvester.h"

#include "src/game/crop_field.h"
#include "src/game/item.h"
#include "src/game/models.h"
#include "src/game/pile.h"
#include "src/game/posing.h"
#include "src/game/sfx.h"
#include "src/game/world.h"
#include "src/mowstead.h"

static constexpr float BASE_SPEED = 2.8f; // m/s
static constexpr float SPEED_A_LEVEL = 0.05f, GROWTH_A_LEVEL = 0.15f, YIELD_A_LEVEL = 0.12f;
static constexpr int PALLET_ROOM = 44; // goods that fit on the pallet, plus one per level
static constexpr int MOST_LOADS = 10;
static constexpr float ROW_WIDTH = 1.6f, HEADLAND = 0.9f, ARRIVED = 0.25f; // metres
static constexpr float REEL_AHEAD = 1.4f, REEL_REACH = 1.15f;
static constexpr int MOST_CUT_A_STEP = 12;
// A longer step would carry the harvester past its turning point, where it would swing back and forth.
static constexpr float LONGEST_STEP_S = 0.05f;

void Harvester::_bind_methods() {
    ClassDB::bind_method(D_METHOD("set_level", "l"), &Harvester::set_level);
    ClassDB::bind_method(D_METHOD("_ship"), &Harvester::_ship);
}

void Harvester::set_level(int l) {
    level = l;
    speed = BASE_SPEED * (1 + SPEED_A_LEVEL * float(level - 1));
    if (field) field->grow_mult = 1 + GROWTH_A_LEVEL * float(level - 1);
    if (pile) pile->max_items = PALLET_ROOM + level;
}

void Harvester::_ready() {
    _add_tractor();
    if (!field) return;
    _plan_rows();
    const Vector2 corner = field->rect.get_end();
    set_position({corner.x + 1.5f, 0, corner.y + 2});
}

void Harvester::_add_tractor() {
    body = Models::tractor(body_color);
    reel = body->get_node<Node3D>("Rollers");
    body->remove_child(reel); // otherwise flatten() would make it part of the body's mesh
    Models::flatten(body, "tractor_" + body_color.to_html(), true, true);
    body->add_child(Models::flatten(reel, "tractor_reel", true, true));
    add_child(body);
}

void Harvester::_plan_rows() {
    const Vector2 first = field->rect.position, last = field->rect.get_end();
    float from_x = first.x + HEADLAND, to_x = last.x - HEADLAND;
    for (float z = first.y + 1; z < last.y - 0.5f; z += ROW_WIDTH) {
        path.push_back({from_x, 0, z});
        path.push_back({to_x, 0, z});
        std::swap(from_x, to_x);
    }
}

void Harvester::_process(double delta) {
    const float dt = World::lod_dt(this, float(delta), NEAR_VIEW_M, AWAY_TURN_S);
    if (dt <= 0 || path.empty()) return;
    const int steps = int(std::ceil(dt / LONGEST_STEP_S));
    for (int i = 0; i < steps; i++) _drive(dt / float(steps));
}

void Harvester::_drive(float dt) {
    const Vector3 way = path[waypoint] - get_position();
    if (way.length() < ARRIVED) {
        waypoint = (waypoint + 1) % path.size();
        return _ship();
    }
    velocity = velocity.lerp(way.normalized() * speed, posing::ease_share(4, dt));
    set_position(get_position() + velocity * dt);
    posing::ease_yaw(body, posing::yaw_toward(velocity), posing::ease_share(5, dt));
    posing::ease_pitch(reel, std::fmod(reel->get_rotation().x - 8 * dt, float(Math::TAU)));
    _cut();
}

void Harvester::_cut() {
    if (pile->is_full()) return;
    const Vector3 reel_at = get_position() - body->get_basis().get_column(2) * REEL_AHEAD;
    const int plants = field->collect_at(reel_at, REEL_REACH, MOST_CUT_A_STEP);
    carry += int(std::lround(float(plants) * (1 + YIELD_A_LEVEL * float(level - 1))));
    for (; carry >= PLANTS_A_GOOD && loads < MOST_LOADS; loads++) carry -= PLANTS_A_GOOD;
    if (loads >= MOST_LOADS) _ship();
}

std::vector<UnderWay> Harvester::under_way() const { return {{pile, kind, loads}}; }

// Moves the harvested loads to the pallet. Those that don't fit wait until there is room.
void Harvester::_ship() {
    const int count = std::min(loads, pile->max_items - pile->count());
    if (count <= 0) return;
    for (int i = 0; i < count; i++)
        pile->add(Item::spawn(kind, get_position() + Vector3(0, 1.6f, 0)), 0.6f + 0.05f * float(i));
    loads -= count;
    Sfx::inst->play_at("worker_drop", get_global_position(), int64_t(get_instance_id()));
}
