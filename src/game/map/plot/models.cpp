#include "src/game/map/plot/models.h"

#include "src/game/addon_models.h"
#include "src/game/buildings.h"
#include "src/game/farm_measures.h"
#include "src/game/farmhouse_model.h"
#include "src/game/models/kit/parts.h"
#include "src/game/producer.h"
#include "src/game/service_models.h"
#include "src/game/services.h"
#include "src/game/wardrobe.h"

using namespace parts;

static constexpr double CROP_ROW_M = 1.1;
static constexpr Paint RAIL = "9c7a55";

void PlotModel::bake() const {
    if (Models::store->baked.has(key)) return;
    memdelete(detail == WHOLE ? Models::flatten(build(), key) : Models::baked(key, Models::builder(build)));
}

// Baking ignores the root's own rotation and scale, so the model is put under a new root.
static Node3D *posed(Node3D *thing, float yaw, float size) {
    Node3D *root = memnew(Node3D);
    mu::rot_y(thing, yaw);
    thing->set_scale(Vector3(size, size, size));
    root->add_child(thing);
    return root;
}

// clang-format off
static Node3D *sign_board() {
    return model({
        {BOX, {.3, 3.4, .3},   "6d4c41", {-2.2, 1.7, -.2}},
        {BOX, {.3, 3.4, .3},   "6d4c41", {2.2, 1.7, -.2}},
        {BOX, {5.4, 1.4, .25}, "a1673a", {0, 2.8, 0}},
        {BOX, {5, 1, .27},     "ffe0a3", {0, 2.8, 0}},
    });
}

static Paint crop_paint(const String &crop) {
    static constexpr std::pair<const char *, Paint> CROPS[] = {
        {"wheat", "e0c050"},  {"sunflower", "f6c90e"}, {"tomato", "d84a3a"}, {"lettuce", "8bc34a"},
        {"potato", "7e9b48"}, {"corn", "d8c14a"},      {"hay", "c8b560"},
    };
    for (const auto &[name, paint] : CROPS)
        if (crop == name) return paint;
    return "7cb342";
}

// The fence is open at the front.
static Node3D *field_in_rows(const String &crop, const Color &bed, float width, float depth) {
    Node3D *field = model({
        {BOX, {width + .6f, .05f, depth + .6f}, bed,  {0, .025, 0}},
        {BOX, {width + 1.2f, .5f, .1f},         RAIL, {0, .4f, -.6f - depth / 2}},
    });
    for (const float s : SIDES) add(field, {{BOX, {.1f, .5f, depth + 1}, RAIL, {s * (width / 2 + .6f), .4f, 0}}});
    const int rows = std::max(2, int(width / CROP_ROW_M));
    for (int row = 0; row < rows; row++) {
        const float x = (float(row) + .5f) * width / float(rows) - width / 2;
        add(field, {
            {BOX, {.55f, .45f, depth - .6f}, "5d8f3a",         {x, .25f, 0}},
            {BOX, {.45f, .18f, depth - .8f}, crop_paint(crop), {x, .52f, 0}},
        });
    }
    return field;
}
// clang-format on

static Node3D *unlit_shop(const String &trade) {
    Node3D *shop = ServiceModels::building(trade);
    if (Node *glow = shop->get_node_or_null("NightGlow")) memdelete(glow);
    return shop;
}

namespace plot_models {

PlotModel tree() {
    return {"tree", [] { return Models::tree(1); }};
}
PlotModel pine() { return {"tree_pine", Models::pine_tree}; }
PlotModel birch() { return {"tree_birch", Models::birch_tree}; }
PlotModel farmhouse() { return {"house_farmer_map", FarmhouseModel::build}; }
PlotModel signpost() { return {"map_signpost", sign_board}; }
PlotModel depot() { return {"depot", Models::depot}; }
PlotModel wall_lamp() { return {"wall_lamp", FarmServices::_wall_lamp}; }
PlotModel road_post() { return {"road_post", FarmServices::_road_post}; }

PlotModel fence() {
    return {"map_farm_fence",
            [] { return Models::fence_segment(measures::FENCE_FRONT_Z - measures::FENCE_BACK_Z, false); }};
}

PlotModel yard(const String &product) {
    return {"house_" + product, [product] { return Models::build(Producer::house_builder(product)); }};
}

PlotModel animal(const String &product) {
    return {"animal_" + product, [product] { return Models::build(Producer::animal_builder(product)); }};
}

PlotModel hand() {
    return {"map_hand", [] { return Models::person(Wardrobe::look("farmer")); }};
}

PlotModel machine(const Dictionary &node) {
    const String title = node["title"], product = node["product"];
    const Color roof = node.get("roof", Color("ef6c00"));
    return {"machine_" + product, [=] { return Models::machine(roof, title, product); }, PlotModel::WHOLE};
}

PlotModel counter(const Color &color) {
    return {"counter_" + color.to_html(), [color] { return Models::counter(color); }, PlotModel::WHOLE};
}

PlotModel dock() {
    return {"map_dock", [] { return posed(Models::truck(Color("ef6c00")), QUARTER, 1); }};
}

PlotModel service(const String &trade) {
    if (trade == "pharmacy") return {"pharmacy", AddonModels::pharmacy_unlit, PlotModel::WHOLE};
    return {"map_service_" + trade, [trade] { return unlit_shop(trade); }};
}

PlotModel field(const String &crop, const Color &bed, const Vector2 &size) {
    return {vformat("map_field_%s_%dx%d", crop, int(std::lround(size.x * 10)), int(std::lround(size.y * 10))),
            [=] { return field_in_rows(crop, bed, size.x, size.y); }};
}

PlotModel star(bool of_top_level) {
    const Color color(of_top_level ? "ff7043" : "ffd54f");
    return {of_top_level ? "map_star_max" : "map_star", [color] { return posed(Models::star(color), 0, 1.25f); }};
}

} // namespace plot_models
