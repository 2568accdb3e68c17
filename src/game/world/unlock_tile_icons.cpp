// The small model on a pad that shows what it buys.

#include "src/game/unlock_tile.h"

#include "src/game/addon_models.h"
#include "src/game/canteen_models.h"
#include "src/game/chance.h"
#include "src/game/coffee_models.h"
#include "src/game/home_models.h"
#include "src/game/models/kit/parts.h"
#include "src/game/security.h"
#include "src/game/service_models.h"
#include "src/game/water.h"

using namespace parts;

// clang-format off
namespace {

// An icon that is being built, and the catalogue's record of its node.
struct Icon {
    Node3D *root;
    const Dictionary &node;

    void put(Node3D *piece, float scale, const Vector3 &at = {}, float degrees = 0) const {
        Node3D *holder = frame(root, at, {0, deg(degrees), 0});
        holder->set_scale({scale, scale, scale});
        holder->add_child(piece);
    }
    void good(const String &kind, float scale, const Vector3 &at) const { put(Models::item(kind), scale, at); }
    String product(const char *otherwise) const { return node.get("product", otherwise); }
    Color color(const char *key, const char *otherwise) const { return node.get(key, Color(otherwise)); }
};

void producer(const Icon &icon) {
    const String product = icon.product("");
    if (product == "milk") return icon.put(Models::cow(Color("f7f4ee"), Color("2d2d2d")), .45f, {}, -35);
    if (product == "calf") return icon.put(Models::calf(), .38f, {}, -35);
    if (product == "wool") return icon.put(AddonModels::sheep(false), .5f, {}, -35);
    if (product == "fish") {
        icon.put(Models::fish_animal(Color("ff8a65")), 1, {-.35f, .3f, 0}, 39);
        icon.put(Models::fish_animal(Color("90a4ae")), 1, {.35f, .3f, 0}, 81);
    } else if (product == "honey" || product == "apple" || product == "orange" || product == "bean") {
        for (float s : SIDES) icon.good(product, 1.6f, {s * .3f, .1f, 0});
        if (product == "honey") icon.put(AddonModels::bee(), 1.5f, {0, .75f, .1f});
    } else {
        icon.put(Models::chicken(false), .8f, {-.35f, 0, 0}, -41);
        icon.put(Models::chicken(false), .8f, {.35f, 0, 0}, 1);
    }
}

void stall(const Icon &icon) {
    icon.put(Models::counter(icon.color("color", "d32f2f")), .4f);
    icon.good(icon.product("egg"), 1, {0, .45f, 0});
}

void factory(const Icon &icon) { icon.put(Models::machine(icon.color("roof", "ef6c00"), "", icon.product("")), .32f); }

void restaurant(const Icon &icon) {
    factory(icon);
    icon.good(icon.product("burger"), 1, {.45f, .2f, .45f});
}

void market(const Icon &icon) {
    icon.put(Models::truck(Color("43a047")), .36f, {}, -35);
    icon.good("calf", .7f, {-.5f, 0, .7f});
    icon.good("fish", .7f, {0, 0, .7f});
    icon.good("flour", .7f, {.5f, 0, .7f});
}

void waterman(const Icon &icon) {
    icon.put(Models::person(FarmWater::WORKER_LOOK()), .5f);
    for (float y : {.5f, .8f}) icon.good("water", .7f, {0, y, -.3f});
    icon.put(FarmWater::barrel_model(), .7f, {.55f, 0, .35f});
}

void hauler(const Icon &icon) {
    icon.put(Models::person(person_look({{"shirt", "ff9800"}, {"pants", "455a64"}, {"overalls", "ff6f00"},
                                         {"style", "cap"}, {"cap", "ffd54f"}})), .5f);
    const Array kinds = icon.node.get("kinds", Array());
    const String load = icon.node.get("product", kinds.is_empty() ? Variant("egg") : kinds[0]);
    for (float y : {.5f, .72f, .94f}) icon.good(load, .7f, {0, y, -.3f});
}

void workers(const Icon &icon) {
    const Dictionary look = person_look({{"shirt", "ffffff"}, {"pants", "1976d2"}, {"overalls", "1976d2"},
                                         {"style", "cap"}, {"cap", "ff7043"}});
    for (float x : {-.45f, 0.0f, .45f}) icon.put(Models::person(look), .42f, {x, 0, 0});
}

void stack(const Icon &icon) {
    for (float y : {0.0f, .28f, .56f, .84f}) icon.good("egg", .9f, {0, y, 0});
}

void feed(const Icon &icon) {
    add(icon.root, {
        {CAPSULE, {.32, .9}, "d7ccc8", {0, .4, 0}},      // sack
        {BOX, {.5, .2, .05}, "43a047", {0, .45, -.31}}, // its label
    });
    for (int i = 0; i < 5; i++)
        add(icon.root, {{BALL, .06f, "fbc02d", {chance::within(.5f), .05f, chance::within(.3f)}, 12}});
}

void magnet(const Icon &icon) {
    for (float s : SIDES)
        add(icon.root, {
            {BOX, {.22, .6, .22}, "e53935", {s * .28f, .4f, 0}},
            {BOX, {.22, .16, .22}, "eeeeee", {s * .28f, .05f, 0}},
        });
    add(icon.root, {{BOX, {.78, .22, .22}, "e53935", {0, .78, 0}}});
    icon.put(Models::bill(), 1, {0, 0, -.6f});
}

void belt(const Icon &icon) {
    add(icon.root, {{BOX, {1.4, .08, .4}, "37474f", {0, .1, 0}}});
    for (float s : SIDES) add(icon.root, {{BOX, {1.4, .1, .06}, "fdd835", {0, .14f, s * .22f}}});
    icon.good("egg", 1, {-.45f, .16f, 0});
    icon.good("milk", 1, {0, .16f, 0});
    icon.good("flour", 1, {.45f, .16f, 0});
}

void land(const Icon &icon) {
    icon.put(Models::fence_segment(2, true), 1, {0, 0, .1f});
    icon.put(Models::tree(.45f), 1, {0, 0, -.35f});
}

void shoes(const Icon &icon) {
    for (float s : SIDES)
        add(icon.root, {
            {BOX, {.32, .25, .6}, "ff5252", {s * .22f, .13f, 0}, {0, deg(s * 10), 0}},
            {BOX, {.34, .07, .62}, "ffffff", {s * .22f, .035f, 0}},
        });
}

void homes(const Icon &icon) {
    Node3D *bunk = memnew(Node3D);
    HomeModels::_bunk(bunk, {}, Color("c0392b"));
    frame(bunk, {0, float(HomeModels::BED_Y()[0]) + .12f, 0})->add_child(HomeModels::sleeper());
    icon.put(bunk, .5f, {}, 60);
}

void qahwagi(const Icon &icon) {
    icon.put(Models::person(CoffeeModels::qahwagi_look()), .5f);
    icon.put(CoffeeModels::tray(false), 1.4f, {0, .5f, -.3f});
}

void gear(const Icon &icon) {
    add(icon.root, {{CYL, {.45, .45, .2}, "90a4ae", {0, .3, 0}, 10}});
    ring(6, [&](int, float angle) {
        add(icon.root, {{BOX, {.18, .2, .25}, "90a4ae", around(.5f, angle, .3f), {0, -angle, 0}}});
    });
    add(icon.root, {{CYL, {.15, .15, .22}, "455a64", {0, .31, 0}, 8}}); // hub
}

void gate(const Icon &icon) {
    icon.put(Models::gate_arch(Color("ffb300")), .45f);
    add(icon.root, {{BALL, .18f, "ffd54f", {0, 1.45, 0}, 12}});
}

// A trade is shown by its tradesman, who faces the player like the guard.
void service(const Icon &icon) {
    const String trade = icon.node.get("trade", "");
    if (trade == "pharmacy") return icon.good("medicine", 2, {});
    icon.put(Models::person(ServiceModels::look(trade)), .5f, {}, 180);
}

void guard(const Icon &icon) { icon.put(Models::person(FarmSecurity::LOOK()), .5f, {}, 180); }

void table(const Icon &icon) { icon.put(AddonModels::table_set(), .7f, {}, -20); }

void depot(const Icon &icon) { icon.put(Models::depot(), .4f); }

constexpr struct {
    const char *kind;
    void (*draw)(const Icon &);
} ICONS[] = {
    {"producer", producer}, {"stall", stall}, {"machine", factory}, {"factory", factory}, {"restaurant", restaurant},
    {"market", market}, {"depot", depot}, {"pantry", depot}, {"belt", belt}, {"land", land}, {"final", gate},
    {"waterman", waterman}, {"hauler", hauler}, {"crew", hauler}, {"workers", workers}, {"qahwagi", qahwagi},
    {"stack", stack}, {"feed", feed}, {"magnet", magnet}, {"shoes", shoes}, {"machine_speed", gear}, {"homes", homes},
    {"service", service}, {"security", guard}, {"guards", guard}, {"tables", table},
    {"waiter",    [](const Icon &icon) { icon.good("breakfast", 2, {}); }},
    {"truck",     [](const Icon &icon) { icon.put(Models::truck(Color("1e88e5")), .38f, {}, -35); }},
    {"harvester", [](const Icon &icon) { icon.put(Models::tractor(Color("e53935")), .45f, {}, -30); }},
    {"canteen",   [](const Icon &icon) { icon.put(CanteenModels::icon(), .42f, {}, -20); }},
    {"ahwa",      [](const Icon &icon) { icon.put(CoffeeModels::ahwa_table(true, true), .7f, {}, -20); }},
};

} // namespace
// clang-format on

Node3D *UnlockTile::_make_icon(const String &kind) const {
    Node3D *root = memnew(Node3D);
    for (const auto &icon : ICONS)
        if (kind == icon.kind) icon.draw({root, node});
    return root;
}
