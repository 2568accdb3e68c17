#include "src/game/addon_models.h"
#include "src/game/farm_data.h"
#include "src/game/models/kit/parts.h"
#include "src/game/scatter.h"
#include "src/game/water.h"
#include "src/game/world.h"

#include <godot_cpp/classes/plane_mesh.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/shader.hpp>

#include <algorithm>

using namespace parts;

// From the farm towards the back: where the water carriers wait, where the jetties begin, where the cans are filled,
// and the middle of the lake.
constexpr float WAITING_Z = -32.2f, JETTY_Z = -37.8f, FILLING_Z = -38, LAKE_Z = -43.2f;
constexpr float LAKE_WIDTH_M = 10;
constexpr float BEYOND_AREAS_M = 12; // how far the lake extends beyond the middle of the outermost open area
constexpr int WAITING_IN_A_ROW = 4;
constexpr int64_t SHORE_SEED = 7;

// Bakes the model once and draws all copies in one call. Frees the model.
static MultiMeshInstance3D *add_copies(Node *parent, Node3D *original, const std::vector<Vector3> &places) {
    std::vector<Transform3D> stands;
    for (const Vector3 &place : places) stands.emplace_back(Basis(), place);
    MultiMeshInstance3D *view = scatter(parent, Models::bake_mesh(original), Models::vc_mat(false), stands);
    view->set_cast_shadows_setting(GeometryInstance3D::SHADOW_CASTING_SETTING_ON);
    memdelete(original);
    return view;
}

// ---- barrels

Node3D *FarmWater::barrel_model() {
    constexpr Paint BLUE = "1e88e5";
    return model({
        {CYL, {.3, .3, .8}, BLUE, {0, .4, 0}, 12},
        {CYL, {.315, .315, .05}, times(BLUE, .7), {0, .15, 0}, 12}, // hoops
        {CYL, {.315, .315, .05}, times(BLUE, .7), {0, .65, 0}, 12},
        {CYL, {.08, .08, .06}, "eceff1", {.1, .82, .05}, 8}, // bung
        {BOX, {.06, .06, .14}, "b0bec5", {0, .18, .33}},     // tap
    });
}

Vector3 FarmWater::barrel_at(const Dictionary &tank) { return Vector3(tank["at"]) + Vector3(0.75f, 0, -0.35f); }

void FarmWater::_make_barrels() {
    MultiMeshInstance3D *view = add_copies(this, barrel_model(), {});
    view->set_custom_aabb(ANYWHERE); // never culled, because barrels are added as the farm grows
    barrels = view->get_multimesh();
}

void FarmWater::_place_barrels() {
    if (barrels->get_instance_count() != tanks.size()) barrels->set_instance_count(int(tanks.size()));
    for (int i = 0; i < tanks.size(); i++)
        barrels->set_instance_transform(i, Transform3D(Basis(), barrel_at(tanks[i])));
}

// ---- the lake

Node3D *FarmWater::jetty_model() {
    constexpr Paint WOOD = "8d6e4a", IRON = "37474f";
    Node3D *jetty = model({{BOX, {1.6, .1, 2.4}, WOOD, {0, .22, -1.1}}}); // deck
    for (int i = 0; i < 6; i++)
        add(jetty, {{BOX, {1.6, .02, .05}, times(WOOD, .75), {0, .28f, -.05f - .4f * float(i)}}});
    for (float s : SIDES)
        for (float z : {0.0f, -1.1f, -2.2f})
            add(jetty, {{CYL, {.06, .06, .6}, times(WOOD, .7), {s * .72f, .1f, z}, 6}});
    add(jetty, {
                   {CYL, {.08, .08, .7}, "455a64", {.5, .6, 0}, 8}, // pump
                   {BOX, {.4, .05, .06}, IRON, {.62, .95, 0}},      // handle
                   {BOX, {.18, .05, .05}, IRON, {.5, .82, .12}},    // spout
               });
    for (float x : {-.45f, -.13f}) {
        Node3D *can = frame(jetty, {x, .27f, .05f});
        can->set_scale({.8, .8, .8});
        AddonModels::item("water", can);
    }
    return jetty;
}

// Returns the place for the cattail.
static Vector3 add_reeds(Node3D *shore, float x, RandomNumberGenerator &rng) {
    const float z = -38.15f + rng.randf_range(-.2, .15);
    for (float i : {0, 1, 2}) {
        const float height = rng.randf_range(.55, .9);
        const float tilt = rng.randf_range(-.2, .2);
        add(shore, {{CYL, {.025f, .03f, height}, "6b8e3a", {x + .12f * i, .3f, z + .05f * i}, 4, {0, 0, tilt}}});
    }
    return Vector3(x + .12f, .85f, z + .05f);
}

static void add_shore_life(Node3D *lake, float from_x, float to_x, const std::vector<float> &jetties) {
    Node3D *shore = memnew(Node3D);
    std::vector<Vector3> cattails;
    const Ref<RandomNumberGenerator> rng = mdl::make_rng(SHORE_SEED);
    for (float x = from_x + .8f; x < to_x - .8f; x += rng->randf_range(1.6, 3.2)) {
        if (rng->randf() < .55f) {
            Node3D *reeds = frame(shore, {});
            const Vector3 cattail = add_reeds(reeds, x, *rng.ptr());
            if (std::ranges::any_of(jetties, [x](float jetty) { return std::abs(jetty - x) < 1.1f; }))
                memdelete(reeds); // they would grow through the jetty's deck
            else
                cattails.push_back(cattail);
        } else if (rng->randf() < .3f) {
            const float radius = rng->randf_range(.15, .3);
            add(shore, {{BALL, radius, "9e9e9e", {x, .05f, -37.95f}, 12, {1.3, .6, 1}}}); // rock
        }
        if (rng->randf() < .35f) {
            const float z = LAKE_Z + rng->randf_range(-3.5, 3.5);
            add(shore, {{CYL, {.22, .22, .02}, "4caf50", {x + .6f, .08f, z}, 8, {}, {1, 1, .8}}}); // lily pad
        }
    }
    lake->add_child(Models::bake_node(shore));
    add_copies(lake, model({{CAPSULE, {.04, .18}, "7b4a26", {0, 0, 0}}}), cattails);
}

static MeshInstance3D *water_plane(const Vector2 &size, const Vector3 &centre) {
    Ref<PlaneMesh> plane = memnew(PlaneMesh);
    plane->set_size(size);
    Ref<ShaderMaterial> ripples = memnew(ShaderMaterial);
    ripples->set_shader(ResourceLoader::get_singleton()->load("res://shaders/lake.gdshader"));
    ripples->set_shader_parameter("half_size", size / 2);
    MeshInstance3D *water = memnew(MeshInstance3D);
    water->set_mesh(plane);
    water->set_material_override(ripples);
    water->set_cast_shadows_setting(GeometryInstance3D::SHADOW_CASTING_SETTING_OFF);
    water->set_position(centre);
    return water;
}

// Builds a new lake only when the open land has grown or shrunk at one of its ends.
void FarmWater::build_lake() {
    float west = INFINITY, east = -INFINITY;
    for (const Dictionary area : FarmData::REGIONS()) {
        if (!world->open_regions.has(area["id"])) continue;
        west = std::min(west, float(area["x"]) - BEYOND_AREAS_M);
        east = std::max(east, float(area["x"]) + BEYOND_AREAS_M);
    }
    if (west > east || (west == x_lo && east == x_hi)) return;
    x_lo = west;
    x_hi = east;
    jetties.clear();
    for (const Dictionary area : FarmData::REGIONS())
        if (const float x = area["x"]; x_lo <= x && x <= x_hi) jetties.push_back(x);

    if (lake) lake->queue_free();
    const float length = x_hi - x_lo, middle = (x_lo + x_hi) / 2;
    lake = model({{BOX, {length + 3, .04f, 12.6f}, "d8c79a", {middle, .02f, LAKE_Z}, NO_SHADOW}}); // sand
    lake->add_child(water_plane(Vector2(length, LAKE_WIDTH_M), Vector3(middle, 0.06f, LAKE_Z)));
    std::vector<Vector3> jetty_places;
    for (float x : jetties) jetty_places.emplace_back(x, 0, JETTY_Z);
    add_copies(lake, jetty_model(), jetty_places);
    add_shore_life(lake, x_lo, x_hi, jetties);
    world->add_child(lake);
}

Vector3 FarmWater::shore(float x) const {
    const auto nearest = std::ranges::min_element(jetties, {}, [x](float jetty) { return std::abs(jetty - x); });
    return Vector3((nearest == jetties.end() ? 0 : *nearest) + 0.3f, 0, FILLING_Z);
}

// Waiting carriers spread over the jetties first; at each jetty they stand in rows.
Vector3 FarmWater::idle_spot(int i) const {
    if (jetties.empty()) return Vector3(0, 0, -32);
    const auto [place, jetty] = std::div(std::max(i, 0), int(jetties.size()));
    const auto [row, column] = std::div(place, WAITING_IN_A_ROW);
    return Vector3(jetties[jetty] - 1.6f + 1.1f * float(column), 0, WAITING_Z - 0.9f * float(row));
}
