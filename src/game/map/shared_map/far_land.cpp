// A farm with all its land is longer than its plot on the shared map, so the land beyond the plot and the map share the
// same space. On the player's own screen, unlocked land hides the map there; where the land is still locked, the map is
// shown. Other players see only the plot; for them, a player who is beyond the plot seems to stand at its edge.

#include "src/game/shared_map.h"

#include "src/game/farm_data.h"
#include "src/game/farm_measures.h"
#include "src/game/lanes.h"
#include "src/game/map_plot.h"
#include "src/game/map_scenery.h"
#include "src/game/models/kit/parts.h"
#include "src/game/net.h"
#include "src/game/player.h"
#include "src/game/record.h"
#include "src/game/world.h"

#include <godot_cpp/classes/plane_mesh.hpp>

using namespace measures;

static constexpr float WALK_BEYOND_M = 13; // how far players may leave the map: to the ring road's outer kerb
static constexpr float HEDGE_M = 6;        // width of the hedge with its strip of grass
static constexpr float INSIDE_EDGE_M = 2;  // players beyond their plot are shown this far inside it
static constexpr float HEDGE_FROM_Z = -34, TREES_APART_M = 2.7f, GAP_FOR_ROAD_M = 3.5f;
static constexpr int64_t HEDGE_SEED = 5;

float SharedMap::_east_edge(const Array &open_areas) {
    float east = PLOT().get_end().x;
    for (const String id : open_areas) east = std::max(east, float(FarmData::region(id).get("x", 0)) + HALF_AREA_M);
    return east;
}

// A farm's land from the east edge of its plot to `east`, relative to the farm's origin. It has no width if the open
// land ends with the plot.
static Rect2 far_land(float east) {
    const Rect2 &plot = SharedMap::PLOT();
    return Rect2(plot.get_end().x, plot.position.y, east - plot.get_end().x, plot.size.y);
}

static bool holds(const Rect2 &land, const Vector3 &at) { return land.has_point(Vector2(at.x, at.z)); }

static Vector3 kept_on_plot(const Vector3 &at, const Rect2 &beyond) {
    return holds(beyond, at) ? Vector3(beyond.position.x - INSIDE_EDGE_M, at.y, at.z) : at;
}

Vector3 SharedMap::seen_from(int slot, int farm, const Vector3 &at) {
    const int his = slot_of(farm);
    if (slot < 0 || his < 0 || his == slot) return at;
    const Vector3 way = offset(his) - offset(slot);
    if (at.x < PLOT().get_end().x) return at + way; // in most frames this saves reading the farm's list of areas
    const String areas = record::text(record::dictionary(Net::inst->plots, farm), "r");
    return kept_on_plot(at, far_land(_east_edge(Variant(areas.split(","))))) + way;
}

Vector3 SharedMap::seen_at(int farm, const Vector3 &at) const {
    const Vector3 seen = seen_from(my_slot(), farm, at);
    // If the two positions are equal, the other player is on this player's farm.
    if (seen == at || !holds(own_far_land, seen)) return seen;
    return Vector3(own_far_land.get_end().x + INSIDE_EDGE_M, seen.y, seen.z);
}

Vector3 SharedMap::from_above(const Vector3 &at) const { return kept_on_plot(at, own_far_land); }

// A row of trees on a strip of grass, through which the farm's road runs on.
static Node3D *plant_hedge(Node3D *parent, const Vector3 &west_side) {
    const Rect2 &plot = SharedMap::PLOT();
    const Color grass(GRASS_PAINT);
    Node3D *hedge = parts::frame(parent, west_side);
    Ref<PlaneMesh> strip(memnew(PlaneMesh));
    strip->set_size(Vector2(HEDGE_M, plot.size.y));
    MeshInstance3D *ground = Models::mi(strip, grass, Vector3(HEDGE_M / 2, 0, plot.get_center().y), hedge, false);
    ground->set_material_override(World::ground_mat(grass, false));
    ground->set_layer_mask(World::GROUND_LAYER);
    lay_road(hedge, 0, HEDGE_M);

    const Ref<RandomNumberGenerator> rng = mdl::make_rng(HEDGE_SEED);
    for (float z = HEDGE_FROM_Z; z < plot.get_end().y - 1; z += TREES_APART_M) {
        if (std::abs(z - ROAD.z) < GAP_FOR_ROAD_M) continue;
        MeshInstance3D *tree = Models::any_tree(rng->randf());
        const float x = HEDGE_M / 2 + rng->randf_range(-.7f, .7f);
        const float yaw = rng->randf() * parts::TAU;
        tree->set_transform(map_place(Vector3(x, 0, z), yaw, Vector3(1, 1, 1) * rng->randf_range(1, 1.3f)));
        hedge->add_child(tree);
    }
    return hedge;
}

void SharedMap::_fit_own_land() {
    areas_open = world->open_regions.size();
    const int mine = my_slot();
    const Vector2 origin(offset(mine).x, offset(mine).z);
    const float east = _east_edge(world->open_regions.keys()), beyond_m = east - MID().x;
    world->end_scenery_at(east);

    // Until the open land crosses the road, the road is its border and no hedge is needed.
    if (hedge) hedge->queue_free();
    hedge = beyond_m > ROAD_M ? plant_hedge(root, offset(mine) + Vector3(east, 0, 0)) : nullptr;
    own_far_land = far_land(east + (hedge ? HEDGE_M : 0));
    const Rect2 clearing(origin + own_far_land.position, own_far_land.size);
    roads->show_parts(parts_outside(MapScenery::roads(), clearing));
    scenery->keep_clear(clearing);
    for (int slot = 0; slot < SLOTS; slot++) {
        const bool next_east = mine % 2 == 0 && slot == mine + 1;
        if (MapPlot *plot = plot_in(slot))
            plot->begin_at(next_east ? clearing.get_end().x - offset(slot).x : -INFINITY);
    }
    world->player->map_rect = Rect2(MAP().position - origin, MAP().size).grow(WALK_BEYOND_M);
    world->player->plot_rect = PLOT().grow_individual(0, 0, beyond_m, 0);
    _collect_solids();
}
