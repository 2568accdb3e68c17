// Shows from afar what a factory makes: goods and small machines at the work spots, a big model on the roof.

#include "src/game/addon_models.h"
#include "src/game/buildings.h"
#include "src/game/models/kit/parts.h"

using namespace parts;

// clang-format off

static const Vector3 &LEFT = Buildings::LEFT(), &RIGHT = Buildings::RIGHT();

static constexpr float WALL_Z = 1.2f; // z of the wall from which awnings hang
static constexpr Paint TABLE = "a1662f", BONE = "fff8e1";

static void dress_bread(Node3D *node, const Paint &) {
    constexpr Paint CLAY = "b5653e", COURSE = lighter(CLAY, .25f);
    add_sized(node, LEFT, 1,
              {
                  {BOX, {.62, .32, .5}, "8f8a82", {0, .16, 0}}, // oven
                  {BALL, .3, CLAY, {0, .32, 0}, 12, {1, .9, .85}},
                  {BOX, {.5, .025, .03}, COURSE, {0, .4, .24}},
                  {BOX, {.4, .025, .03}, COURSE, {0, .48, .2}},
                  {BOX, {.3, .025, .03}, COURSE, {0, .56, .16}},
                  {BOX, {.24, .2, .08}, "3e2723", {0, .44, .24}},
                  {BOX, {.18, .08, .08}, "ff8f00", {0, .39, .27}},
                  {CYL, {.05, .05, .36}, "5d5d5d", {.12, .72, -.08}, 8},
              });
    Buildings::_table(node, RIGHT, TABLE);
    for (float x : {-.18f, 0.f, .18f})
        add_sized(node, RIGHT, 1,
                  {
                      {CAPSULE, {.07, .28}, "c47a3a", {x, .58, -.06}, {QUARTER, 0, 0}},
                      {BOX, {.02, .02, .16}, "f2d1a0", {x, .65, -.06}},
                  });
    add_sized(node, RIGHT, 1, {{CAPSULE, {.04, .5}, "d9a066", {0, .56, .13}, {0, 0, QUARTER}}}); // rolling pin
    add(node, TORUS, Vector2(.1, .2), "b86b2e", Vector3(0, 1.33, 1.5), Vector2i(10, 6), Vector3(QUARTER, 0, 0));
}

// The mill's sails come from anim(), because they turn.
static void dress_flour(Node3D *node, const Paint &) {
    constexpr Paint RING = "b9b2a6", FRAME = "4e342e", SILL = "8d6e63";
    const Vector3 tower(-.6, 0, -.55);
    add_sized(node, tower, 1,
              {
                  {CYL, {.62, .95, 4.4}, "f3ede1", {0, 2.2, 0}, 12},
                  {CYL, {.92, .93, .08}, RING, {0, .4, 0}, 12},
                  {CYL, {.81, .82, .08}, RING, {0, 1.55, 0}, 12},
                  {CYL, {.7, .71, .08}, RING, {0, 2.7, 0}, 12},
                  {BOX, {.22, .32, .05}, FRAME, {0, 2.6, .752}},
                  {BOX, {.28, .05, .08}, SILL, {0, 2.42, .772}},
                  {BOX, {.22, .32, .05}, FRAME, {0, 3.7, .664}},
                  {BOX, {.28, .05, .08}, SILL, {0, 3.52, .684}},
                  {CYL, {1, 1, .08}, "8d6e63", {0, 3.3, 0}, 14}, // gallery
              });
    ring(10, [&](int, float angle) {
        add(node, BOX, Vector3(.04, .3, .04), "6d4c41", tower + around(.95f, angle, 3.48f));
    });
    add_sized(node, tower, 1,
              {
                  {CYL, {.66, .66, .12}, "5d4037", {0, 4.45, 0}, 12},
                  {CYL, {0, .72, .75}, "6d4c41", {0, 4.88, 0}, 12},
                  {BALL, .07, "ffd54f", {0, 5.3, 0}, 6},
                  {CYL, {.08, .08, .5}, "4e342e", {0, 4.5, .8}, 6, {QUARTER, 0, 0}},
              });
    for (int i = 0; i < 3; i++) { // sacks
        const float x = i % 2 ? .15f : -.15f, y = .24f * float(i / 2);
        add_sized(node, RIGHT, 1,
                  {
                      {CAPSULE, {.14, .42}, "f5f0e6", {x, .14f + y, 0}, {QUARTER, 0, 0}, {1, 1, .8}},
                      {BOX, {.16, .05, .1}, "8d6e63", {x, .26f + y, -.1}},
                  });
    }
}

static void dress_oil(Node3D *node, const Paint &) {
    constexpr Paint HOOP = "5d5d5d", LEG = "5d5d5d", TANK = "fbc02d", BAND = times(TANK, .7f), PIPE = "8d8d8d";
    for (float x : {-.14f, .14f})
        add_sized(node, LEFT, 1,
                  {
                      {CYL, {.14, .14, .46}, "8d5a35", {x, .23, 0}, 10},
                      {CYL, {.15, .15, .03}, HOOP, {x, .09, 0}, 10},
                      {CYL, {.15, .15, .03}, HOOP, {x, .37, 0}, 10},
                  });
    add(node, {
                  {CYL, {.04, .05, .32}, LEG, {-2.43, .16, -1.73}, 6},
                  {CYL, {.04, .05, .32}, LEG, {-2.43, .16, -1.17}, 6},
                  {CYL, {.04, .05, .32}, LEG, {-1.87, .16, -1.73}, 6},
                  {CYL, {.04, .05, .32}, LEG, {-1.87, .16, -1.17}, 6},
                  {CYL, {.46, .46, .08}, "6d6d6d", {-2.15, .34, -1.45}, 12},
                  {CYL, {.42, .42, 2}, TANK, {-2.15, 1.38, -1.45}, 14},
                  {CYL, {0, .44, .32}, times(TANK, .88f), {-2.15, 2.54, -1.45}, 14},
                  {CYL, {.43, .43, .06}, BAND, {-2.15, .75, -1.45}, 14},
                  {CYL, {.43, .43, .06}, BAND, {-2.15, 1.4, -1.45}, 14},
                  {CYL, {.43, .43, .06}, BAND, {-2.15, 2.05, -1.45}, 14},
                  {BOX, {.025, 2.1, .025}, "78909c", {-2.24, 1.4, -1}}, // ladder
                  {BOX, {.025, 2.1, .025}, "78909c", {-2.06, 1.4, -1}},
              });
    for (int k = 0; k < 9; k++)
        add(node, BOX, Vector3(.18, .02, .02), "90a4ae", Vector3(-2.15, .5f + .22f * float(k), -1));
    add(node, {
                  {CYL, {.05, .05, .6}, PIPE, {-1.53, .55, -1.25}, 8, {0, 0, QUARTER}},
                  {CYL, {.05, .05, .5}, PIPE, {-1.25, .78, -1.25}, 8},
                  {BALL, .07, times(PIPE, .8f), {-1.25, .55, -1.25}, 6},
              });
    Buildings::_bottle_prop(Buildings::_roof_prop(node), "f9a825");
}

static void dress_mayo(Node3D *node, const Paint &) {
    Buildings::_table(node, RIGHT, TABLE);
    for (float x : {-.18f, 0.f, .18f})
        add_sized(node, RIGHT, 1,
                  {
                      {CYL, {.07, .07, .18}, "fff9c4", {x, .6, 0}, 8},
                      {CYL, {.07, .07, .04}, "1e88e5", {x, .71, 0}, 8},
                  });
    add(Buildings::_roof_prop(node), {
                                         {CYL, {.32, .32, .6}, "fff59d", {0, .3, 0}, 12},
                                         {CYL, {.33, .33, .14}, "1e88e5", {0, .66, 0}, 12},
                                         {CYL, {.33, .33, .22}, "ffffff", {0, .3, .02}, 12},
                                     });
}

static void dress_cookies(Node3D *node, const Paint &) {
    constexpr Paint COOKIE = "c58b52";
    Node3D *roof = Buildings::_roof_prop(node);
    add(roof, CYL, Vector3(.46, .46, .14), COOKIE, Vector3(0, .46, 0), 16, Vector3(QUARTER, 0, 0));
    for (int k = 0; k < 6; k++) {
        const float angle = 1.1f * float(k);
        add(roof, BALL, .06f, "4e342e", Vector3(.27f * std::cos(angle), .46f + .27f * std::sin(angle), .07), 6,
            Vector3(1, 1, .6));
    }
    Buildings::_table(node, RIGHT, TABLE);
    for (float x : {-.18f, 0.f, .18f}) add(node, CYL, Vector3(.08, .08, .04), COOKIE, RIGHT + Vector3(x, .55, 0), 10);
}

static void dress_donut(Node3D *node, const Paint &trim) {
    static constexpr Paint SPRINKLES[] = {"fff176", "4fc3f7", "ffffff"};
    Node3D *roof = Buildings::_roof_prop(node);
    add(roof, {
                  {TORUS, {.17, .48}, "e0a35a", {0, .5, 0}, {16, 8}, {QUARTER, 0, 0}},
                  {TORUS, {.17, .48}, "f06292", {0, .5, .06}, {16, 8}, {QUARTER, 0, 0}, {.98, .7, .98}},
              });
    ring(8, [&](int k, float step) {
        const float angle = .3f + step;
        add(roof, BOX, Vector3(.09, .03, .03), SPRINKLES[k % 3],
            Vector3(.33f * std::cos(angle), .5f + .33f * std::sin(angle), .22), Vector3(0, 0, 2 * angle));
    });
    Buildings::_awning(node, trim, WALL_Z);
}

static void dress_cake(Node3D *node, const Paint &trim) {
    constexpr Paint SPONGE = "fff3e0", ICING = "f48fb1";
    Node3D *roof = Buildings::_roof_prop(node);
    add(roof, {
                  {CYL, {.42, .42, .26}, SPONGE, {0, .13, 0}, 16},
                  {CYL, {.43, .43, .06}, ICING, {0, .27, 0}, 16},
                  {CYL, {.3, .3, .22}, SPONGE, {0, .41, 0}, 14},
                  {CYL, {.31, .31, .05}, ICING, {0, .53, 0}, 14},
                  {CYL, {.03, .03, .2}, "4fc3f7", {0, .65, 0}, 6},
                  {BALL, .04, "ffb300", {0, .78, 0}, 6, {1, 1.6, 1}},
              });
    ring(6, [&](int, float angle) { add(roof, BALL, .05f, "e53950", around(.36f, angle, .32f), 6); });
    Buildings::_awning(node, trim, WALL_Z);
}

static void dress_icecream(Node3D *node, const Paint &trim) {
    add(Buildings::_roof_prop(node), {
                                         {CYL, {.26, 0, .7}, "e0a96d", {0, .35, 0}, 10},
                                         {BALL, .26, "f8bbd0", {0, .78, 0}, 12},
                                         {BALL, .22, "81d4fa", {0, 1.08, 0}, 12},
                                         {BALL, .06, "e53935", {0, 1.32, 0}, 6},
                                     });
    Buildings::_awning(node, trim, WALL_Z);
}

// A factory with a butcher or a cook has no awning, because the awning would hang at their heads' height.
static void dress_meat(Node3D *node, const Paint &trim) {
    Buildings::_slaughter_yard(node);
    for (float x : {-.42f, -.14f, .14f, .42f}) add(node, CAPSULE, Vector2(.05, .3), "a1452f", Vector3(x, 1.38, 1.33));
}

static void dress_drumstick(Node3D *node, const Paint &trim) {
    add(Buildings::_roof_prop(node), {
                                         {BALL, .3, "d4883a", {-.12, .33, 0}, 12, {1.5, 1, 1}, {0, 0, .5}},
                                         {CYL, {.07, .07, .4}, BONE, {.3, .63, 0}, 8, {0, 0, -1}},
                                         {BALL, .09, BONE, {.45, .73, 0}, 8},
                                     });
    Buildings::_poultry_table(node);
}

static void dress_cheese(Node3D *node, const Paint &) {
    Node3D *roof = Buildings::_roof_prop(node);
    mu::rot_y(Buildings::prism(.4f, .95f, .5f, "ffca28", Vector3(), roof), QUARTER);
    add(roof, {
                  {BALL, .06, "f9a825", {-.2, .12, .2}, 6, {1, 1, .3}},
                  {BALL, .06, "f9a825", {0, .24, .2}, 6, {1, 1, .3}},
                  {BALL, .06, "f9a825", {.2, .12, .2}, 6, {1, 1, .3}},
              });
    for (float x : {-.15f, .15f}) // milk cans
        add_sized(node, RIGHT, 1,
                  {
                      {CYL, {.12, .14, .42}, "cfd8dc", {x, .21, 0}, 10},
                      {CYL, {.07, .09, .1}, "b0bec5", {x, .47, 0}, 10},
                  });
}

static void dress_grilled_fish(Node3D *node, const Paint &trim) {
    Buildings::_bbq(node, "grilled_fish");
    Node3D *fish = frame(Buildings::_roof_prop(node), Vector3(0, .27, 0));
    fish->set_scale(Vector3(2.6, 2.6, 2.6));
    Models::_fish_shape(fish, Vector3(), "4fc3f7", 1);
}

static void dress_grilled_chicken(Node3D *node, const Paint &trim) {
    Buildings::_bbq(node, "grilled_chicken");
    add(Buildings::_roof_prop(node), {
                                         {BALL, .27, "bf6a2a", {-.1, .3, 0}, 12, {1.5, 1, 1}, {0, 0, .5}},
                                         {CYL, {.06, .06, .36}, BONE, {.27, .58, 0}, 8, {0, 0, -1}},
                                         {BALL, .08, BONE, {.41, .67, 0}, 8},
                                     });
}

static void dress_steak(Node3D *node, const Paint &trim) {
    Buildings::_bbq(node, "steak");
    add(Buildings::_roof_prop(node), {
                                         {BALL, .36, "8d3b1f", {0, .42, 0}, 12, {1.3, 1, .35}, {0, 0, .3}},
                                         {BALL, .12, BONE, {.18, .5, .11}, 8, {1, 1, .3}},
                                     });
}

static void dress_burger(Node3D *node, const Paint &trim) {
    Buildings::_bbq(node, "burger");
    Node3D *roof = Buildings::_roof_prop(node);
    add(roof, {
                  {CYL, {.45, .42, .14}, "e0a35a", {0, .07, 0}, 16},
                  {CYL, {.5, .5, .05}, "7cb342", {0, .17, 0}, 12},
                  {CYL, {.46, .46, .14}, "5d3a1a", {0, .26, 0}, 16},
                  {BOX, {.75, .04, .75}, "ffca28", {0, .35, 0}, {0, .4, 0}},
                  {BALL, .46, "e0a35a", {0, .38, 0}, 14, {1, .55, 1}},
              });
    ring(5, [&](int, float angle) {
        add(roof, BALL, .03f, "fff8e1", around(.2f, angle, .6f) + Vector3(0, 0, .05), 4, Vector3(1, .5, 1.5));
    });
}

void Buildings::_extras(Node3D *node, const String &product, const Paint &trim) {
    struct Dressing {
        const char *product;
        void (*add)(Node3D *, const Paint &trim);
    };
    static constexpr Dressing DRESSINGS[] = {
        {"bread", dress_bread},
        {"flour", dress_flour},
        {"oil", dress_oil},
        {"mayo", dress_mayo},
        {"cookies", dress_cookies},
        {"donut", dress_donut},
        {"cake", dress_cake},
        {"icecream", dress_icecream},
        {"meat", dress_meat},
        {"drumstick", dress_drumstick},
        {"cheese", dress_cheese},
        {"grilled_fish", dress_grilled_fish},
        {"grilled_chicken", dress_grilled_chicken},
        {"steak", dress_steak},
        {"burger", dress_burger},
    };
    if (AddonModels::extras(node, product)) return;
    for (const Dressing &dressing : DRESSINGS)
        if (product == dressing.product) return dressing.add(node, trim);
}
