/*
 * Runs the wolf raids on the farm's animal houses. A countdown runs between raids; when it ends, a
 * pack is placed beyond the edge, and each wolf then moves by its state: it approaches a house,
 * prowls there and leaves, or flees when hit. Guards ask for their wolf through hunting(), which
 * renews the orders at intervals, while contact with the player is tested in each wolf's own step.
 * The raid ends when the last wolf has gone. Only the countdown is saved, not a raid under way.
 */
#include "src/game/wolves.h"

#include "src/game/callable_helpers.h"
#include "src/game/chance.h"
#include "src/game/dev/switch_table.h"
#include "src/game/hud.h"
#include "src/game/models/kit/parts.h"
#include "src/game/models/kit/viewer_table.h"
#include "src/game/player.h"
#include "src/game/producer.h"
#include "src/game/raids.h"
#include "src/game/record.h"
#include "src/game/security.h"
#include "src/game/sfx.h"
#include "src/game/world.h"

#include <godot_cpp/classes/label3d.hpp>

using namespace parts;

static constexpr float FIRST_RAID_S = 720, LEAST_PEACE_S = 360, MOST_PEACE_S = 600;
static constexpr float PROWLS_S = 8;
static constexpr float SPEEDS[] = {4.3f, 1.6f, 6.5f, 4.3f}; // m/s, by State
static constexpr float COMES_FROM_Z = -35.5f, GONE_AT_Z = -37;
static constexpr float ASSIGN_EVERY_S = .5f;
static constexpr int GUARDS_A_WOLF = 2, WOLVES_A_HOUSE = 2;
static constexpr int LARGER_PACK_FROM[] = {4, 7, 11, 15}; // open areas; each of these numbers adds a wolf
static constexpr const char *PREY[] = {"egg", "milk", "calf", "hen", "wool"};

static Node3D *wolf_parts() {
    constexpr Paint FUR = "6d6d72", PALE = "b8b4ad";
    Node3D *wolf = model({
        {CAPSULE, {.22, .95}, FUR, {0, .5, 0}, {QUARTER, 0, 0}},              // body
        {BALL, .17, PALE, {0, .42, -.15}, 12, {1, .8, 1.6}},                  // chest
        {BALL, .26, times(FUR, .8), {0, .58, -.3}, 12, {1, 1, .9}},           // shoulders
        {CAPSULE, {.09, .6}, times(FUR, .9), {0, .5, .62}, {deg(115), 0, 0}}, // tail
        {BALL, .07, PALE, {0, .38, .86}, 12},                                 // tip of the tail
    });
    // The head's parts are placed relative to this pivot: the nose at z -.36 ends up at -.91 of
    // the wolf.
    Node3D *head = Models::_pivot("Head", Vector3(0, .72f, -.55f), wolf);
    add(head, {
                  {BALL, .19, FUR, {}, 12, {1, .9, 1.1}},                             // skull
                  {CYL, {.05, .11, .26}, PALE, {0, -.05, -.22}, 6, {-QUARTER, 0, 0}}, // snout
                  {BALL, .04, "1a1a1a", {0, -.03, -.36}, 12},                         // nose
              });
    for (const float s : SIDES) {
        add(head, {
                      {BALL, .03, "ffca28", {s * .08f, .05f, -.15f}, 12},              // eye
                      {CYL, {0, .07, .19}, times(FUR, .85), {s * .1f, .22f, .02f}, 4}, // ear
                  });
        for (const float end : SIDES)
            add(wolf, {{CYL, {.045, .04, .38}, times(FUR, .7), {s * .11f, .19f, end * .3f}, 6}});
    }
    return wolf;
}

static const ViewerRow rows[] = {{"wolf", wolf_parts}};
static ViewerTable viewer(rows);

Node3D *FarmWolves::wolf_model() { return Models::baked("wolf", Models::fn_node(wolf_parts)); }

void FarmWolves::load_from(const Dictionary &saved) {
    t_next = float(record::number(saved, "t_next", FIRST_RAID_S, 0, FIRST_RAID_S));
    if (const String wait_s = switch_value("--wolves="); !wait_s.is_empty()) t_next = float(wait_s.to_float());
}

Dictionary FarmWolves::to_save() const {
    Dictionary saved;
    saved["t_next"] = t_next;
    return saved;
}

// Animals the whole pack may take in one raid. The division drops the remainder: 5 open areas
// allow 1, 6 allow 2, and 12 or more allow 3.
int FarmWolves::max_loss() const { return std::min(int(world->open_regions.size()) / 6, 2) + 1; }

// With 3 open areas the pack has 2 wolves, with 7 it has 4, and from 15 on it has 6.
int FarmWolves::_size() const {
    return 2 + int(std::ranges::count_if(LARGER_PACK_FROM,
                                         [this](int areas) { return world->open_regions.size() >= areas; }));
}

// ---- A raid

static bool has_left(const FarmWolves::Wolf &wolf) {
    // The position alone won't do, since a wolf can start as far out as about -37, the same limit.
    return !wolf.attacks() && wolf.node->get_position().z <= GONE_AT_Z;
}

void FarmWolves::_process(double delta) {
    if (!world || world->visiting) return;
    const float dt = float(delta);
    if (!active()) {
        // Until "dairy" is open the second test isn't reached, so the countdown stands still.
        if (!world->open_regions.has("dairy") || !raids::comes(t_next, dt)) return;
        // Drawn before the attack, so a raid that finds no house to rob is dropped and the full
        // wait starts again.
        t_next = chance::between(LEAST_PEACE_S, MOST_PEACE_S);
        return _attack();
    }
    clock += dt;
    assign_in -= dt;
    for (Wolf &wolf : pack) {
        _tick(wolf, dt);
        if (!has_left(wolf)) continue;
        wolf.node->queue_free();
        wolf.alert->queue_free();
    }
    // queue_free() deletes only at the end of the frame, so has_left can still read the positions
    // here. Erasing inside the loop would upset the iteration.
    std::erase_if(pack, has_left);
    if (pack.empty()) _over();
}

std::vector<Producer *> FarmWolves::_prey_houses() const {
    std::vector<Producer *> houses;
    for (const Variant &entry : world->producers) {
        Producer *yard = vcast<Producer>(entry);
        if (!yard || yard->animal_count() < 1 || !raids::may_rob(yard)) continue;
        if (std::ranges::any_of(PREY, [yard](const char *kind) { return yard->kind == kind; })) houses.push_back(yard);
    }
    return houses;
}

void FarmWolves::_attack() {
    std::vector<Producer *> houses = _prey_houses();
    if (houses.empty()) return;
    const float centre = houses[size_t(chance::index(std::ssize(houses)))]->get_position().x;
    std::ranges::sort(houses, {},
                      [centre](const Producer *house) { return std::abs(house->get_position().x - centre); });

    const int size = _size();
    lost = chased = 0;
    // Lets the first guard who asks trigger an assignment at once.
    assign_in = 0;
    for (int i = 0; i < size; i++) {
        const float x = centre + chance::within(4) + (float(i) - float(size) / 2) * 1.3f;
        Node3D *node = parts::frame(world, Vector3(x, 0, COMES_FROM_Z - chance::between(0, 1.5f)), Vector3(0, PI, 0));
        Node3D *body = wolf_model();
        body->set_scale(Vector3(1.25f, 1.25f, 1.25f));
        node->add_child(body);
        // Houses nearest the centre are filled first, two wolves each, and the last one takes the
        // surplus: 5 wolves and 2 houses give 0, 0, 1, 1, 1.
        Producer *house = houses[std::min(size_t(i / WOLVES_A_HOUSE), houses.size() - 1)];
        const Vector3 off(chance::within(1.6f), 0, chance::between(.2f, 1.4f));
        pack.push_back({node, raids::make_warning(world), house, off, chance::angle()});
    }
    world->hud->toast("WOLVES ARE ATTACKING THE FARM!", Hud::TOAST_REFUSAL);
    Sfx::inst->play("fox");
    UtilityFunctions::print(
        vformat("WOLVES attack: %d wolves near x %.0f, guards %d", size, centre, int(world->security->guards.size())));
}

void FarmWolves::_over() {
    hunt.clear();
    if (lost == 0)
        world->hud->toast("THE FARM IS SAFE! WOLVES CHASED OFF", Hud::TOAST_SUCCESS);
    else
        world->hud->toast(vformat("WOLVES TOOK %d ANIMALS", lost), Hud::TOAST_REFUSAL);
    UtilityFunctions::print(vformat("WOLVES over: lost %d, chased %d", lost, chased));
}

// ---- One wolf

void FarmWolves::_tick(Wolf &wolf, float dt) {
    const float speed = SPEEDS[wolf.state];
    // A wolf that flees or leaves heads straight along z for a point 1 m past the limit, so it
    // still has a way to go when it crosses the limit.
    const Vector3 way = wolf.state == APPROACHING ? _approach(wolf)
                        : wolf.state == PROWLING  ? _prowl(wolf, dt)
                                                  : Vector3(0, 0, GONE_AT_Z - 1 - wolf.node->get_position().z);
    if (raids::caught(wolf.node, world->player)) hit(wolf, "farmer");
    raids::run(wolf.node, way, speed, dt, .1f * std::abs(std::sin(14 * clock + wolf.phase)));
    raids::hover(wolf.alert, wolf.node, 1.5f, wolf.attacks());
}

// _approach() and _prowl() return the direction in which the wolf wants to go.
Vector3 FarmWolves::_approach(Wolf &wolf) {
    // A wolf without a house takes the first in the world's order, not the nearest, and gets no
    // direction this frame. If none is left it flees, which doesn't count as chased.
    if (!wolf.target) {
        const std::vector<Producer *> houses = _prey_houses();
        if (houses.empty())
            wolf.state = FLEEING;
        else
            wolf.target = houses.front();
        return Vector3();
    }
    const Vector3 way = wolf.target->get_position() + wolf.off - wolf.node->get_position();
    if (way.length() < .5f) wolf.state = PROWLING;
    return way;
}

Vector3 FarmWolves::_prowl(Wolf &wolf, float dt) {
    wolf.t += dt;
    if (!wolf.target) {
        wolf.state = FLEEING;
    } else if (wolf.t >= PROWLS_S) {
        _take_animal(wolf.target);
        // Set even if nothing could be taken, so each wolf tries once at most.
        wolf.state = LEAVING;
    }
    return around_front(.6f, 2 * clock + wolf.phase);
}

// No house loses its last level.
void FarmWolves::_take_animal(Producer *house) {
    // The house is checked again because it may have changed since it was chosen. The limit is
    // shared: with 6 open areas 3 wolves come but only 2 can take an animal.
    if (lost >= max_loss() || house->level < 2 || !raids::may_rob(house)) return;
    house->lose_level();
    world->level_lost(house);
    lost++;
    world->hud->toast("A WOLF TOOK AN ANIMAL!", Hud::TOAST_REFUSAL);
    Sfx::inst->play("fox_steal");
}

// ---- Chasing the wolves away

void FarmWolves::hit(Wolf &wolf, const String &by) {
    // Contact is tested every frame, so this keeps a wolf from being counted, and the mission from
    // advancing, more than once.
    if (!wolf.attacks()) return;
    wolf.state = FLEEING;
    chased++;
    Sfx::inst->play_at("fox_steal", wolf.node->get_position());
    if (by == "farmer") world->mission_event("fox", "", 1);
}

// Position of the attacking wolf nearest to the player, or V3_INF when none attacks.
Vector3 FarmWolves::target() const {
    const Vector3 player = world->player->get_position();
    Vector3 nearest = V3_INF;
    for (const Wolf &wolf : pack) {
        const Vector3 at = wolf.node->get_position();
        if (wolf.attacks() && at.distance_to(player) < nearest.distance_to(player)) nearest = at;
    }
    return nearest;
}

// The pointer leads into `pack`, so it mustn't be kept once wolves are added or erased. The wolf
// may already be fleeing, as orders stay until the next assignment.
FarmWolves::Wolf *FarmWolves::hunting(const Node3D *guard) {
    if (assign_in <= 0) _assign();
    const auto order = hunt.find(guard);
    if (order == hunt.end()) return nullptr;
    // Orders name the wolf's node because erasing moves the Wolf entries. The node is only
    // compared here, so an order for a wolf that has gone simply yields null.
    const auto wolf = std::ranges::find(pack, order->second, &Wolf::node);
    return wolf != pack.end() ? &*wolf : nullptr;
}

// Every attacking wolf is assigned its nearest free guard before any wolf gets a second one.
void FarmWolves::_assign() {
    assign_in = ASSIGN_EVERY_S;
    hunt.clear();
    std::vector<Guard *> free = world->security->guards;
    // With 3 attacking wolves and 4 guards, the first round gives each wolf one guard and the
    // second gives the first wolf another.
    for (int round = 0; round < GUARDS_A_WOLF; round++)
        for (const Wolf &wolf : pack) {
            if (!wolf.attacks() || free.empty()) continue;
            const auto nearest = std::ranges::min_element(free, {}, [&wolf](const Guard *guard) {
                return guard->get_position().distance_to(wolf.node->get_position());
            });
            hunt[*nearest] = wolf.node;
            // Comes after the order is stored, since erasing invalidates `nearest`. `free` is a
            // copy, so the guards' own list stays whole.
            free.erase(nearest);
        }
}
