#include "src/game/raids.h"

#include "src/game/attended.h"
#include "src/game/item.h"
#include "src/game/models.h"
#include "src/game/places.h"
#include "src/game/posing.h"
#include "src/game/producer.h"
#include "src/game/world.h"

#include <godot_cpp/classes/label3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/scene_tree_timer.hpp>

static constexpr float CAUGHT_WITHIN_M = 1.7f;
static constexpr float SNATCH_S = .25f, GIVE_BACK_S = .4f;
static constexpr float TURN_RATE = 10; // easing rate per second, for ease_share()

bool raids::caught(const Node3D *raider, const Node3D *player) {
    return ground_distance(raider->get_position(), player->get_position()) < CAUGHT_WITHIN_M;
}

bool raids::comes(float &in_s, float dt) { return is_attended() && (in_s -= dt) <= 0; }

bool raids::may_rob(const Producer *yard) { return !yard->world->_region_frozen_at(yard->get_position().x); }

Label3D *raids::make_warning(Node3D *farm) {
    Label3D *warning = Models::label("!", 110, Color("ff5252"), Vector3(), farm, true, 20);
    warning->hide(); // until hover() has placed it
    return warning;
}

void raids::hover(Label3D *warning, const Node3D *raider, float height, bool shown) {
    const float bob = .1f * float(std::sin(8 * posing::clock_s()));
    warning->set_position(raider->get_position() + Vector3(0, height + bob, 0));
    warning->set_visible(shown);
}

void raids::run(Node3D *beast, const Vector3 &way, float speed, float dt, float hop) {
    const float length = way.length();
    const bool moves = length > .01f;
    posing::ease_height(Object::cast_to<Node3D>(beast->get_child(0)), moves ? hop : 0);
    if (!moves) return;
    beast->set_position(beast->get_position() + way * std::min(1.0f, speed * dt / length));
    posing::ease_yaw(beast, posing::yaw_toward(way), posing::ease_share(TURN_RATE, dt));
}

bool raids::snatch(Producer *yard, const Vector3 &to) {
    ItemCore *good = may_rob(yard) ? yard->tray->take() : nullptr;
    if (!good) return false;
    good->fly_to(to, SNATCH_S);
    yard->get_tree()->create_timer(SNATCH_S)->connect("timeout", Callable(good, "queue_free"));
    return true;
}

void raids::give_back(Producer *yard, int count, const Vector3 &from) {
    for (; count > 0; count--) yard->tray->add(Item::spawn(yard->kind, from), GIVE_BACK_S);
}
