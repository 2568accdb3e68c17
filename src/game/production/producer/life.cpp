// The animals of a yard walk, eat, lie down, swim and fly. They go straight from point to point and ignore obstacles:
// every point that they choose is in the open.

#include "src/game/producer.h"

#include "src/game/callable_helpers.h"
#include "src/game/chance.h"
#include "src/game/models/kit/parts.h"
#include "src/game/posing.h"

#include <godot_cpp/classes/callback_tweener.hpp>
#include <godot_cpp/classes/method_tweener.hpp>

#include <span>

using namespace posing;
using parts::PI;
using Animal = Producer::Animal;

static constexpr float RUSH_SPEED = 2.2f, GRAZE_SPEED = 0.16f, FISH_SPEED = 0.6f, BEE_SPEED = 1.3f; // m/s
static constexpr float CALF_LIES_DOWN = 0.3f;                                                       // probability
static constexpr float LIE_SPEED = 0.9f; // fraction of lying down or getting up completed per second
static constexpr float JUMP_S = 0.64f, JUMP_HEIGHT = 0.55f, JUMP_LENGTH = 0.45f;

// How long the animals do each thing.
static constexpr chance::Range FEEDS_S{4, 8}, LINGERS_S{2, 4.5f}, LIES_S{7, 14}, WANDERER_RESTS_S{0.6f, 2.5f};
static constexpr chance::Range GRAIN_EVERY_S{18, 32}, JUMP_EVERY_S{4, 9};
static constexpr float PECKS_THERE = 0.55f, WALKS_SHORT = 0.6f, GRAZES_ON_THE_WAY = 0.55f; // probabilities
static constexpr float ARRIVED_M = 0.06f, WANDERER_ARRIVED_M = 0.1f;
// An animal turns on the spot until it faces its goal to within this angle. In a rush, it sets off sooner.
static constexpr float STEPS_WITHIN_RAD = 0.6f, RUSHES_WITHIN_RAD = 1.2f;
static constexpr float STANDS_BELOW = 0.05f; // 0: standing, 1: lying down; an animal walks only below this

struct Gait {
    float speed;      // m/s
    float turn_rate;  // easing rate per second, for ease_share()
    float cadence;    // rad/s by which the phase of the steps advances
    float swing;      // of a leg, rad
    float head_rate;  // easing rate of the head's movements, per second
    float to_feed;    // probability that a walk leads to a feed spot
    float short_walk; // m
};
static constexpr Gait POULTRY{0.75f, 7, 15, 0.7f, 16, 0.45f, 1.2f}, CATTLE{0.42f, 3, 6.5f, 0.42f, 5, 0.3f, 2.2f};
static constexpr float RUSH_CADENCE = 26;

struct FeedSpot {
    float x, z, yaw; // x is for a yard of full width, and is scaled for narrower ones
};
static constexpr int WATER_SPOT = 2;
static constexpr FeedSpot CALF_SPOTS[] = {
    {-1.6f, 0, 0}, {-1.05f, 0, 0}, {1.6f, .3f, PI}, {-1.9f, .32f, PI}, {-1.15f, 1, PI / 2}};
static constexpr FeedSpot CATTLE_SPOTS[] = {{-1.6f, 0, 0}, {-1.05f, 0, 0}, {1.6f, .3f, PI}, {-1.85f, .3f, PI}};
static constexpr FeedSpot POULTRY_SPOTS[] = {{-1.8f, -.25f, 0}, {-1.3f, -.25f, 0}, {-.85f, -.25f, 0},
                                             {1.3f, .6f, PI},   {1.9f, .6f, PI},   {-1.7f, .55f, PI}};

static std::span<const FeedSpot> feed_spots(const String &kind, bool big) {
    if (kind == "calf") return CALF_SPOTS;
    if (big) return CATTLE_SPOTS;
    return POULTRY_SPOTS;
}

static float wave(double angle) { return float(std::sin(angle)); }

void Producer::animate(float dt) {
    if (!herd.empty()) _behave(dt);
    if (!wanderers.empty()) _wander(dt);
    if (swarm.is_valid()) _swarm_tick();
}

// ---- poses

// Diagonal legs swing together; lying folds them all under the body.
static void pose_legs(const Animal &animal, float swing, float lying, float dt) {
    const float share = ease_share(14, dt);
    for (size_t i = 0; i < animal.legs.size(); i++) {
        const float step = i == 0 || i == 3 ? swing : -swing, folded = i < 2 ? -1.45f : 1.45f;
        ease_pitch(animal.legs[i], eased(step, folded, lying), share);
    }
}

// The pitch and yaw of the animal's head.
static Vector2 head_pose(const Animal &animal, bool big, double now) {
    const double own = animal.phase; // so that the animals don't all nod in step
    const float chewing = 0.06f * wave(3 * now + own);
    switch (animal.state) {
    case Animal::WALKING: return {animal.graze ? -0.95f + chewing : 0, 0};
    case Animal::IDLE: return {0, 0.6f * wave(0.9 * now + own)};
    case Animal::LYING: return {0.15f + 0.03f * wave(4 * now + own), 0.5f * wave(0.4 * now + own)};
    case Animal::EATING:
    case Animal::HELD: break;
    }
    if (!big) {
        const double peck = std::fmod(1.6 * now + own, 1) / 0.35;
        return {peck < 1 ? -1.1f * wave(PI * peck) : 0, 0};
    }
    if (animal.state == Animal::HELD) return {-0.15f, 0};
    return {animal.drink ? -0.85f + 0.05f * std::max(0.0f, wave(5 * now + own)) : -1 + chewing, 0};
}

static void pose_bird(const Animal &bird, float stride, bool moving, float dt) {
    const bool walks = bird.state == Animal::WALKING;
    const bool pecks = bird.state == Animal::EATING || bird.state == Animal::HELD;
    ease_roll(bird.rig, 0.12f * stride); // waddles
    ease_height(bird.rig, 0.04f * std::abs(stride));
    ease_pitch(bird.rig, pecks ? -0.35f : walks && bird.rush ? 0.25f : 0, ease_share(10, dt));
    if (walks && bird.head)
        bird.head->set_position(bird.head_rest - Vector3(0, 0, moving ? 0.04f * wave(2 * bird.phase) : 0));
}

static void pose(Animal &animal, bool big, bool moving, double now, float dt) {
    const Gait &gait = big ? CATTLE : POULTRY;
    if (moving) animal.phase += (animal.rush ? RUSH_CADENCE : gait.cadence) * (animal.graze ? dt / 2 : dt);
    const float stride = moving ? wave(animal.phase) : 0;
    animal.lie =
        float(Math::move_toward(double(animal.lie), animal.state == Animal::LYING ? 1.0 : 0.0, double(LIE_SPEED * dt)));
    const float lying = float(Math::smoothstep(0.0, 1.0, double(animal.lie)));

    pose_legs(animal, gait.swing * stride, lying, dt);
    if (big) {
        ease_height(animal.rig, 0.03f * std::abs(stride) - 0.5f * lying);
        ease_roll(animal.rig, 0.12f * lying);
    } else {
        pose_bird(animal, stride, moving, dt);
    }
    const Vector2 head = head_pose(animal, big, now);
    ease_pitch(animal.head, head.x, ease_share(gait.head_rate, dt));
    ease_yaw(animal.head, head.y, ease_share(3, dt));
}

// ---- animals with legs

void Animal::enter(State next, float seconds) {
    state = next;
    left_s = seconds;
    if (next != WALKING && !feed) face = INFINITY;
}

static void arrive(Animal &animal) {
    animal.rush = animal.graze = false;
    if (animal.feed)
        animal.enter(Animal::EATING, FEEDS_S.draw());
    else
        animal.enter(chance::happens(PECKS_THERE) ? Animal::EATING : Animal::IDLE, LINGERS_S.draw());
}

void Producer::_behave(float dt) {
    if (!big && (grain_t -= dt) <= 0) {
        grain_t = GRAIN_EVERY_S.draw();
        _scatter_grain();
    }
    const double now = clock_s();
    for (Animal &animal : herd) {
        animal.left_s -= dt;
        bool moving = false;
        if (animal.state == Animal::WALKING)
            moving = _walk(animal, dt);
        else
            _linger(animal, dt);
        pose(animal, big, moving, now, dt);
    }
}

// The animal first turns and gets up, and only then walks.
bool Producer::_walk(Animal &animal, float dt) const {
    const Gait &gait = big ? CATTLE : POULTRY;
    const Vector3 at = animal.node->get_position(), way = posing::on_ground(animal.goal - at);
    const float distance = way.length();
    if (distance < ARRIVED_M) {
        arrive(animal);
        return false;
    }
    const float yaw = yaw_toward(way);
    ease_yaw(animal.node, yaw, ease_share(gait.turn_rate, dt));
    const float off_course = std::abs(shortest_turn(animal.node->get_rotation().y, yaw));
    if (off_course >= (animal.rush ? RUSHES_WITHIN_RAD : STEPS_WITHIN_RAD) || animal.lie >= STANDS_BELOW) return false;
    const float speed = animal.rush ? RUSH_SPEED : animal.graze ? GRAZE_SPEED : gait.speed;
    animal.node->set_position(at + way.limit_length(speed * dt));
    return true;
}

void Producer::_linger(Animal &animal, float dt) const {
    if (std::isfinite(animal.face)) ease_yaw(animal.node, animal.face, ease_share(3, dt));
    if (animal.left_s > 0) return;
    if (animal.state == Animal::HELD)
        animal.enter(Animal::IDLE, 1);
    else
        _next_goal(animal);
}

void Producer::_next_goal(Animal &animal) const {
    const Gait &gait = big ? CATTLE : POULTRY;
    animal.feed = animal.drink = animal.graze = false;
    if (kind == "calf" && animal.state != Animal::LYING && chance::happens(CALF_LIES_DOWN))
        return animal.enter(Animal::LYING, LIES_S.draw());

    animal.feed = chance::happens(gait.to_feed);
    if (animal.feed) {
        const std::span<const FeedSpot> spots = feed_spots(kind, big);
        const int which = chance::index(std::ssize(spots));
        const FeedSpot &spot = spots[size_t(which)];
        animal.drink = which == WATER_SPOT;
        animal.goal = Vector3(spot.x * yard_k(kind) + chance::within(.12f), 0, spot.z + chance::within(.08f));
        animal.face = spot.yaw;
    } else {
        const Vector3 at = posing::on_ground(animal.node->get_position()), point = _yard_point();
        animal.goal = chance::happens(WALKS_SHORT) ? at + (point - at).limit_length(gait.short_walk) : point;
        animal.face = INFINITY;
        animal.graze = big && chance::happens(GRAZES_ON_THE_WAY);
    }
    animal.enter(Animal::WALKING, 0);
}

Node3D *Producer::hold_animal(const Vector3 &near, float sec) {
    constexpr float SHORN_DETOUR = 50; // metres added for a shorn sheep, so that any woolly one is preferred
    Animal *nearest = nullptr;
    float best = INFINITY;
    for (Animal &animal : herd) {
        const float score = animal.node->get_position().distance_to(near) + (animal.shorn_s > 0 ? SHORN_DETOUR : 0);
        if (animal.state == Animal::HELD || score >= best) continue;
        nearest = &animal;
        best = score;
    }
    if (!nearest) return nullptr;
    nearest->goal = nearest->node->get_position();
    nearest->feed = false;
    nearest->enter(Animal::HELD, sec);
    return nearest->node;
}

// ---- fish and bees

void Producer::_wander(float dt) {
    const bool flying = swarm.is_valid();
    const float step = (flying ? BEE_SPEED : FISH_SPEED) * dt, turn = ease_share(6, dt);
    const double now = clock_s();
    for (size_t i = 0; i < wanderers.size(); i++) {
        Wanderer &one = wanderers[i];
        const Vector3 at = one.node->get_position(), way = flying ? one.goal - at : posing::on_ground(one.goal - at);
        if (one.wait_s > 0) {
            one.wait_s -= dt;
            if (flying) ease_height(one.node, at.y + 0.24f * dt * wave(double(i) + now / 0.09)); // hovers
        } else if (way.length() < WANDERER_ARRIVED_M) {
            one.goal = _yard_point();
            one.wait_s = WANDERER_RESTS_S.draw();
        } else {
            one.node->set_position(at + way.limit_length(step));
            ease_yaw(one.node, yaw_toward(way), turn);
        }
    }
    if (!flying) _swim(dt);
}

void Producer::_swim(float dt) {
    const double now = clock_s();
    for (size_t i = 0; i < wanderers.size(); i++) {
        const bool rests = wanderers[i].wait_s > 0;
        const float sway = (rests ? 0.08f : 0.22f) * wave(1.7 * double(i) + (rests ? 3 : 7) * now);
        ease_yaw(Object::cast_to<Node3D>(wanderers[i].node->get_child(0)), sway);
    }
    if ((jump_t -= dt) > 0) return;
    jump_t = JUMP_EVERY_S.draw();
    _jump(wanderers[size_t(chance::index(std::ssize(wanderers)))].node);
}

static bool in_open_water(const Vector3 &point) {
    const Vector3 off = point - Models::POND_C();
    return Vector2(off.x / 1.8f, off.z / 1.25f).length_squared() <= 1;
}

// The pause between jumps is longer than a jump, so no fish is picked while it is in the air.
void Producer::_jump(Node3D *fish) {
    const Vector3 from = fish->get_position();
    Vector3 hop = -JUMP_LENGTH * fish->get_basis().get_column(2).normalized();
    if (!in_open_water(from + hop)) hop = -hop;
    splash(from, 0.6f);

    const Callable fly = fn_args(fish, [fish, from, hop](const Variant **arguments, int) {
        const float done = *arguments[0];
        fish->set_position(from + hop * done + Vector3(0, 4 * JUMP_HEIGHT * done * (1 - done), 0));
        ease_pitch(fish, done < 0.5f ? 1.2f * done : 1.8f - 2.4f * done); // nose up, then down
        return Variant();
    });
    const Ref<Tween> tween = fish->create_tween();
    tween->tween_method(fly, 0.0, 1.0, JUMP_S);
    tween->tween_callback(fn(fish, [this, fish] {
        ease_pitch(fish, 0);
        splash(fish->get_position(), 0.8f);
    }));
}
