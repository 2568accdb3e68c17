#include "src/game/prizes.h"

#include "src/game/models.h"
#include "src/game/places.h"

#include <godot_cpp/classes/label3d.hpp>

static constexpr float REACH_M = 1.3f;

Node3D *prizes::lay(Node3D *farm, const Vector3 &at, Node3D *model, const String &sign, float sign_y) {
    Node3D *prize = memnew(Node3D);
    Models::_pivot("Spinner", Vector3(), prize)->add_child(model);
    Models::label(sign, 64, Color("ffd54f"), Vector3(0, sign_y, 0), prize, true, 14)
        ->set_outline_modulate(Color("e65100"));
    prize->set_position(at);
    farm->add_child(prize);
    return prize;
}

void prizes::dance(Node3D *prize, float turn, float height, float clock_s) {
    Node3D *spinner = Object::cast_to<Node3D>(prize->get_child(0));
    mu::rot_y(spinner, spinner->get_rotation().y + turn);
    spinner->set_position(Vector3(0, height + .12f * std::sin(5 * clock_s), 0));
}

bool prizes::reached(const Node3D *prize, const Node3D *player) {
    return ground_distance(prize->get_position(), player->get_position()) < REACH_M;
}
