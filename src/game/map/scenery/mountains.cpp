#include "src/game/map_scenery.h"

#include "src/game/models/kit/parts.h"
#include "src/game/models/kit/viewer_table.h"
#include "src/game/puffs.h"
#include "src/game/shared_map.h"

#include <godot_cpp/classes/quad_mesh.hpp>
#include <godot_cpp/classes/resource_loader.hpp>

using namespace parts;

static constexpr Paint GRANITE = "8d9093", TURF = "6f9a4c", WATER = "4fa6d8";
static constexpr Vector3 FALL_AT(-120, 0, -34); // from the middle of the map's back edge

// clang-format off
static Node3D *cliff() {
    Node3D *crag = model({{BOX, {3, .5, 2.6}, TURF, {2.4, 11.75, 0}, {0, 1.4, 0}}}); // on the highest tier
    for (int i = 0; i < 5; i++) {
        const float tier = float(i), height = 4 + 1.9f * tier;
        add(crag, {{BOX, {4.5f - .5f * tier, height, 3.6f - .3f * tier}, mixed("7d7570", "948b80", .18f * tier),
                    {1.1f * tier - 2, height / 2, i % 2 ? .8f : 0}, {0, .35f * tier, 0}}});
    }
    return crag;
}

static Node3D *peak() {
    return model({
        {CYL, {0, 22, 30},  "6e6a68", {0, 15, 0},   7},
        {CYL, {0, 8.6, 11}, "f4f6f8", {0, 24.6, 0}, 7}, // snow
        {CYL, {0, 14, 18},  "7f7a74", {9, 9, 4},    6}, // side summit
    });
}

static Node3D *fall_wall() {
    constexpr Paint ROCK = "736b66";
    Node3D *wall = model({
        {BOX, {34, 17, 6},    ROCK,               {0, 8.5, 0}},
        {BOX, {12, 21, 7},    lighter(ROCK, .06), {-15, 10.5, -.5}},  // buttresses
        {BOX, {14, 19, 6.5},  times(ROCK, .95),   {14, 9.5, .2}},
        {BOX, {34, .8, 6.4},  TURF,               {0, 17.3, 0}},
        {CYL, {6, 6.4, .3},   WATER,              {0, .12, 6.4}, 18}, // pool
        {BOX, {3.2, .12, 20}, WATER,              {1.5, .06, 16}},    // stream
    });
    for (int i = 0; i < 6; i++)
        add(wall, {{BALL, .9, "9a948f", {2.4f * float(i) - 6, .3f, i % 2 ? 12.5f : 11}, 6, {1, .6, 1}}});
    return wall;
}
// clang-format on

static const ViewerRow rows[] = {{"map_cliff", cliff}, {"map_peak", peak}, {"map_fall_wall", fall_wall}};
static ViewerTable viewer(rows);

static void add_falling_water(Node3D *land, const Vector3 &wall) {
    Ref<QuadMesh> quad;
    quad.instantiate();
    quad->set_size(Vector2(7, 17));
    Ref<ShaderMaterial> bands;
    bands.instantiate();
    bands->set_shader(ResourceLoader::get_singleton()->load("res://shaders/waterfall.gdshader"));
    MeshInstance3D *sheet = Models::mi(quad, WATER, wall + Vector3(0, 8.6f, 3.05f), land, false);
    sheet->set_material_override(bands);
    sheet->set_visibility_range_end(MapScenery::FAR_M * SharedMap::far_mult());
}

static void add_spray(Node3D *land, const Vector3 &wall) {
    static constexpr Puffs SPRAY{.amount = 14,
                                 .lifetime_s = 2.2f,
                                 .spread_deg = 30,
                                 .speed = {.6, 1.4},
                                 .gravity = {},
                                 .scale = {1.2, 2.4},
                                 .radius = .5f,
                                 .color = {1, 1, 1, .35}};
    CPUParticles3D *spray = SPRAY.add_to(land, wall + Vector3(0, .6f, 5));
    spray->set_emission_shape(CPUParticles3D::EMISSION_SHAPE_BOX);
    spray->set_emission_box_extents(Vector3(3.5f, .3f, 1));
    spray->set_direction(Vector3(0, 1, .4f));
    spray->set_visibility_range_end(MapScenery::FAR_M * SharedMap::far_mult());
    spray->set_emitting(true);
}

void MapScenery::_mountains() {
    // clang-format off
    _scatter({
        {"map_rock0", [] { return _rock(0, GRANITE); }, 130, {3, 70},   {1, 3.2}, FACETED},
        {"map_rock1", [] { return _rock(1, GRANITE); }, 130, {3, 70},   {1, 3.2}, FACETED},
        {"map_rock2", [] { return _rock(2, GRANITE); }, 130, {3, 70},   {1, 3.2}, FACETED},
        {"tree_pine", Models::pine_tree,                650, {4, 75},   {1, 2}},
        {"tree_pine", Models::pine_tree,                150, {75, 120}, {1.4, 2.2}},
        {"map_cliff", cliff,                            90,  {10, 120}, {.9, 2}},
        {"map_peak",  peak,                             34,  {45, 140}, {.9, 1.5}, FACETED},
    });
    // clang-format on
    const Vector3 fall = Vector3(INSIDE().get_center().x, 0, INSIDE().position.y) + FALL_AT;
    const MapPart wall{mesh("map_fall_wall", fall_wall), map_place(fall)};
    props = parts_outside(props, wall.footprint()); // no pine in the stream, no cliff before the fall
    props.push_back(wall);
    add_falling_water(this, fall);
    add_spray(this, fall);
}
