#pragma once

#include "src/game/farm_data.h"
#include "src/game/farm_measures.h"

// clang-format off
// The notation of the nodes: one line each, grouped by area.
//
//   area("dairy");
//   producer("barn_a", "BARN", "milk", -7, {450, 300, 550, 950, 1600}, {"land_dairy"});
//   stall("stall_milk", "MILK STALL", {"milk"}, -1, "1e88e5", {300, 350, 800, 1700}, {"barn_a"});
//
// x is measured from the middle of the area, which reaches 12 m to either side. z follows from the kind of node; a line
// names another z only where the usual row is full. Then come the prices of the levels, and what has to be owned before
// the node is offered ("barn_a@2": at level 2).
//
//   z -8      yards, machines and, in front of them at -2.2, the pads that sell their further levels
//   z -2.2    land plots
//   z 1.2     the road: helpers are hired and stalls are improved here
//   z 4.6     stalls and trucks; a stall takes 1.6 m to its left and, with its cash, 3.6 m to its right
//
// A pad that sells a first level is 3.32 m wide, a land plot and all further levels 2.6 m. tools/pace draws a map of
// the pads, and a test checks that they don't overlap.
// clang-format on
namespace rows {

using Costs = std::initializer_list<int>;
using Names = std::initializer_list<const char *>;

struct Count {
    const char *kind;
    int n;
};
using Recipe = std::initializer_list<Count>;

inline constexpr double HOUSES = -8, MACHINES = -8.5, DEPOTS = -4.4, FRONT = -2.2, ROAD = measures::MAIN_PATH.z,
                        MARKET = measures::FRONT_PATH.z;
inline constexpr double FEED = -14.9; // z of the helpers' pads in front of the two feed fields

void area(const char *id); // sets the area for all lines that follow

void producer(const char *id, const char *title, const char *product, double x, Costs costs, Names req);
void stall(const char *id, const char *title, Names products, double x, const char *color, Costs costs, Names req);
void stall(const char *id, const char *title, Names products, double x, double pad_x, const char *color, Costs costs,
           Names req);
void hauler(const char *id, const char *title, Names kinds, const char *to, double x, Costs costs, Names req,
            double z = ROAD);
void land(const char *target, double x, int cost, Names req, double z = FRONT);
void truck(const char *id, double x, int cost, Names req);
void loader(const char *truck, double x, Costs costs); // on offer once the truck is bought

void field(const char *id, const char *title, const char *crop, const Rect2 &ground, const Vector2 &pallet, Names req);
void workers(const char *id, const char *field, double x, Costs costs, Names req, double z = ROAD);
void harvester(const char *id, const char *field, double x, const char *color, int cost, Names req, double z = ROAD);

void machine(const char *id, const char *title, double x, Recipe recipe, const char *product, const char *roof,
             Costs costs, Names req, const Dictionary &more = Dictionary());
void factory(const char *id, const char *title, double x, Recipe recipe, const char *product, const char *roof,
             Costs costs, Costs crew_costs, Names req, int yield = 1);
void restaurant(const char *id, const char *title, double x, Recipe recipe, const char *product, const char *roof,
                Costs costs, Costs crew_costs, Names req);
void depot(const char *id, double x, Names kinds, Costs costs, Names req);
void belt(const char *factory, const char *depot, Costs costs); // its place and title follow from the factory

// For anything that the farm has only one of.
void one(const char *id, const char *kind, const char *title, double x, double z, Costs costs, Names req,
         const Dictionary &more = Dictionary());

Array names(Names list);
Dictionary counts(Recipe recipe);
Vector2 at(double x, double z); // x is relative to the middle of the current area

} // namespace rows
