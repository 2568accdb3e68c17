#include "src/game/service_models.h"

#include "src/game/home_models.h"
#include "src/game/models/kit/parts.h"
#include "src/game/models/kit/viewer_table.h"

using namespace parts;

// clang-format off

// A shop stands left of its origin, its yard right of it; the repairman waits in front of the yard.

Node3D *ServiceModels::building(const String &trade) {
    if (trade == "carpenter") return _carpenter();
    if (trade == "electric") return _electric();
    if (trade == "vet") return _vet();
    return HomeModels::building(trade);
}

// The shop as one mesh, except for what is lit at night.
static Node3D *shop_in_game(const char *trade, bool lit) {
    Node3D *shop = ServiceModels::building(trade), *glow = shop->get_node<Node3D>("NightGlow");
    glow->set_visible(lit);
    shop->remove_child(glow);
    Models::flatten(shop, String("service_") + trade, true, true);
    shop->add_child(glow);
    return shop;
}

#define SHOP(trade) \
    {"shop_" trade, [] { return ServiceModels::building(trade); }, nullptr, [] { return shop_in_game(trade, false); }}, \
    {"shop_" trade "_lit", [] { return ServiceModels::building(trade); }, nullptr, \
     [] { return shop_in_game(trade, true); }}
static const ViewerRow rows[] = {SHOP("carpenter"), SHOP("electric"), SHOP("vet"), SHOP("plumber"), SHOP("appliance")};
static ViewerTable viewer(rows);
