#include "src/game/lanes.h"

#include "src/game/farm_measures.h"
#include "src/game/models/kit/parts.h"
#include "src/game/world.h"

using namespace measures;
using namespace parts;

static Node3D *lay(Node3D *farm, const Lane &lane, float west, float east, const Paint &paint, float y) {
    return add_part(farm, {BOX, {east - west, .04f, lane.width}, paint, {(west + east) / 2, y, lane.z}, NO_SHADOW});
}

void lay_paths(Node3D *farm, float west, float east) {
    World::_dirt(lay(farm, MAIN_PATH, west, east, World::_path_color(), .02f));
    World::_dirt(lay(farm, FRONT_PATH, west, east, lighter(World::_path_color(), .05f), .018f));
}

void lay_road(Node3D *farm, float west, float east) { lay(farm, ROAD, west, east, ROAD_PAINT, .02f); }
