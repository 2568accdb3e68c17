#include "src/game/farm_data/rows.h"

namespace rows {

// The area to which the following rows belong, and the x of its middle; set by area().
static const char *here = "";
static double middle = 0;

void area(const char *id) {
    here = id;
    middle = FarmData::region(id).get("x", 0);
}

Array names(Names list) {
    Array result;
    for (const char *name : list) result.push_back(name);
    return result;
}

static Array prices(Costs list) {
    Array result;
    for (int cost : list) result.push_back(cost);
    return result;
}

Dictionary counts(Recipe recipe) {
    Dictionary result;
    for (const Count &part : recipe) result[String(part.kind)] = part.n;
    return result;
}

Vector2 at(double x, double z) { return Vector2(float(middle + x), float(z)); }

void one(const char *id, const char *kind, const char *title, double x, double z, Costs costs, Names req,
         const Dictionary &more) {
    FarmData::_n(id, kind, title, here, at(x, z), prices(costs), names(req), more);
}

void producer(const char *id, const char *title, const char *product, double x, Costs costs, Names req) {
    one(id, "producer", title, x, HOUSES, costs, req, D({{"product", product}, {"pad", at(x, FRONT)}}));
}

static void add_stall(const char *id, const char *title, Names products, double x, Dictionary more, const char *color,
                      Costs costs, Names req) {
    more["product"] = *products.begin();
    if (products.size() > 1) more["products"] = names(products);
    more["color"] = Color(color);
    one(id, "stall", title, x, MARKET, costs, req, more);
}

void stall(const char *id, const char *title, Names products, double x, const char *color, Costs costs, Names req) {
    add_stall(id, title, products, x, Dictionary(), color, costs, req);
}

void stall(const char *id, const char *title, Names products, double x, double pad_x, const char *color, Costs costs,
           Names req) {
    add_stall(id, title, products, x, D({{"pad", at(pad_x, ROAD)}}), color, costs, req);
}

void hauler(const char *id, const char *title, Names kinds, const char *to, double x, Costs costs, Names req,
            double z) {
    one(id, "hauler", title, x, z, costs, req, D({{"kinds", names(kinds)}, {"dst", to}}));
}

void land(const char *target, double x, int cost, Names req, double z) {
    String title = FarmData::region(target)["title"];
    FarmData::_n(String("land_") + target, "land", title, here, at(x, z), Array::make(cost), names(req),
                 D({{"target", target}}));
}

void truck(const char *id, double x, int cost, Names req) { one(id, "truck", "MARKET TRUCK", x, MARKET, {cost}, req); }

void loader(const char *truck, double x, Costs costs) {
    FarmData::_n(String(truck) + "_loader", "hauler", "TRUCK LOADER", here, at(x, ROAD), prices(costs),
                 Array::make(truck), D({{"kinds", FarmData::TRADED()}, {"dst", truck}}));
}

void field(const char *id, const char *title, const char *crop, const Rect2 &ground, const Vector2 &pallet, Names req) {
    Vector2 middle_of_it = ground.position + ground.size / 2;
    one(id, "field", title, middle_of_it.x, middle_of_it.y, {0}, req,
        D({{"crop", crop},
           {"rect", Rect2(at(ground.position.x, ground.position.y), ground.size)},
           {"pallet", at(pallet.x, pallet.y)},
           {"bed", FarmData::FIELD_BED()[String(crop)]}}));
}

void workers(const char *id, const char *field, double x, Costs costs, Names req, double z) {
    one(id, "workers", "WORKERS", x, z, costs, req, D({{"field", field}}));
}

void harvester(const char *id, const char *field, double x, const char *color, int cost, Names req, double z) {
    one(id, "harvester", "HARVESTER", x, z, {cost}, req, D({{"field", field}, {"color", Color(color)}}));
}

void machine(const char *id, const char *title, double x, Recipe recipe, const char *product, const char *roof,
             Costs costs, Names req, const Dictionary &more) {
    Dictionary extra =
        D({{"recipe", counts(recipe)}, {"product", product}, {"roof", Color(roof)}, {"pad", at(x, FRONT)}});
    extra.merge(more);
    one(id, "machine", title, x, MACHINES, costs, req, extra);
}

void factory(const char *id, const char *title, double x, Recipe recipe, const char *product, const char *roof,
             Costs costs, Costs crew_costs, Names req, int yield) {
    FarmData::_factory(id, title, here, float(middle + x), counts(recipe), product, Color(roof), prices(costs),
                       prices(crew_costs), names(req), yield);
}

void restaurant(const char *id, const char *title, double x, Recipe recipe, const char *product, const char *roof,
                Costs costs, Costs crew_costs, Names req) {
    FarmData::_restaurant(id, title, here, float(middle + x), counts(recipe), product, Color(roof), prices(costs),
                          prices(crew_costs), names(req));
}

void depot(const char *id, double x, Names kinds, Costs costs, Names req) {
    one(id, "depot", "DEPOT", x, DEPOTS, costs, req, D({{"kinds", names(kinds)}, {"pad", at(x, FRONT)}}));
}

void belt(const char *factory, const char *depot, Costs costs) {
    const Dictionary station = FarmData::node(factory);
    FarmData::_belt(factory, station["title"], here, Vector2(station["pos"]).x, depot, prices(costs));
}

} // namespace rows
