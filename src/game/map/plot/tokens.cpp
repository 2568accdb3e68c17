#include "src/game/map_plot.h"

#include "src/game/map/plot/layout.h"
#include "src/game/models/kit/parts.h"
#include "src/game/shared_map.h"

#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/viewport.hpp>

static constexpr int HANDS = 3;
static constexpr float DRAWN_WITHIN_M = 48, HANDS_MOVE_WITHIN_M = 88, ANIMALS_MOVE_WITHIN_M = 68; // from the camera
static constexpr float SLOWEST_HAND = 1.4f, NEXT_HAND_FASTER = .25f;                              // m/s
static constexpr float HANDS_APART_M = 37;    // distance between farm hands on their path at the start
static constexpr float ANIMALS_CIRCLE = .35f; // radians a second

static Node3D *add_token(Node3D *parent, const Ref<Mesh> &mesh, const Vector3 &at) {
    MeshInstance3D *token = memnew(MeshInstance3D);
    token->set_mesh(mesh);
    token->set_material_override(Models::vc_mat(false));
    token->set_cast_shadows_setting(GeometryInstance3D::SHADOW_CASTING_SETTING_OFF);
    token->set_visibility_range_end(DRAWN_WITHIN_M * SharedMap::far_mult());
    token->set_position(at);
    parent->add_child(token);
    return token;
}

void MapPlot::_build_tokens(const PlotLayout &layout) {
    animals.clear();
    hands.clear();
    float herd_phase = 0;
    for (const PlotLayout::Herd &herd : layout.herds) {
        for (int i = 0; i < herd.count; i++) {
            const Vector3 home = herd.yard + Vector3(1.6f * float(i - 1), 0, i % 2 ? 4.1f : 3.6f);
            animals.push_back({add_token(extras, herd.animal, home), home, herd_phase + 2.9f * float(i)});
        }
        herd_phase += 1.7f;
    }
    hands_walk = layout.hands_walk;
    if (layout.hand.is_valid())
        for (int i = 0; i < HANDS; i++)
            hands.push_back(add_token(extras, layout.hand, Vector3(hands_walk.x, 0, 1.6f - .5f * float(i))));
    _move_tokens(); // puts the new tokens where those of the last layout were
}

// For farm hands, what counts is the distance to their path, not to where they are now: they stop while out of sight,
// so a hand who stopped far away would never come near again.
bool MapPlot::_tokens_in_sight() const {
    const Camera3D *camera = get_viewport()->get_camera_3d();
    if (!camera) return false;
    const Vector3 eye = to_local(camera->get_global_position());
    const auto within = [&](const Vector3 &at, float metres) { return at.distance_to(eye) < metres; };
    if (!hands.empty() && within({std::clamp(eye.x, hands_walk.x, hands_walk.y), 0, 0}, HANDS_MOVE_WITHIN_M))
        return true;
    return std::ranges::any_of(animals, [&](const Animal &one) { return within(one.home, ANIMALS_MOVE_WITHIN_M); });
}

void MapPlot::_move_tokens() {
    for (const Animal &animal : animals) {
        const float angle = ANIMALS_CIRCLE * clock_s + animal.phase;
        const float hop = .05f * std::abs(std::sin(5 * clock_s + animal.phase));
        const Vector3 roaming(.9f * std::cos(angle), hop, .6f * std::sin(1.3f * angle));
        animal.node->set_transform(map_place(animal.home + roaming, parts::PI - angle));
    }
    const float span = hands_walk.y - hands_walk.x;
    for (size_t i = 0; i < hands.size(); i++) {
        const float lead = HANDS_APART_M * float(i), speed = SLOWEST_HAND + NEXT_HAND_FASTER * float(i);
        const float walked = std::fmod(lead + speed * clock_s, 2 * span);
        const Vector3 at(hands_walk.y - std::abs(span - walked), .06f * std::abs(std::sin(9 * clock_s + lead)),
                         hands[i]->get_position().z);
        hands[i]->set_transform(map_place(at, walked <= span ? -parts::QUARTER : parts::QUARTER)); // the model faces -z
    }
}
