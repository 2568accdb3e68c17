#include "src/game/addon_models.h"
#include "src/game/buildings.h"
#include "src/game/models/kit/parts.h"
#include "src/game/models/kit/viewer_table.h"
#include "src/game/service_models.h"

using namespace parts;

// clang-format off

static constexpr Paint DARK = "4e3424", IRON = "37474f", CREAM = "f1e6d0", HAY = "e8c45a";

static void add_stones(Node3D *root, const Paint &stone) {
    Ref<RandomNumberGenerator> rng = mdl::make_rng(21);
    for (int i = 0; i < 26; i++) {
        const float x = rng->randf_range(-1.95, 1.95);
        if (std::fabs(x) < .8f) continue; // leaves room for the door
        const float w = rng->randf_range(.24, .42);
        const float h = rng->randf_range(.14, .22);
        const float shade = rng->randf_range(-.1, .18);
        const float y = rng->randf_range(.12, .7);
        add(root, BOX, Vector3(w, h, .05), darker(stone, shade), Vector3(x, y, -.97));
    }
    for (float s : SIDES)
        for (int i = 0; i < 7; i++) {
            const float h = rng->randf_range(.14, .22);
            const float w = rng->randf_range(.26, .4);
            const float shade = rng->randf_range(-.1, .18);
            const float y = rng->randf_range(.12, .7);
            const float z = rng->randf_range(-3.4, -1.2);
            add(root, BOX, Vector3(.05, h, w), darker(stone, shade), Vector3(2.07f * s, y, z));
        }
}

static void add_shed(Node3D *root) {
    constexpr Paint STONE = "a49e93", WOOD = "8b5e3c";
    add(root, BOX, Vector3(4.1, .8, 2.5), STONE, Vector3(0, .4, -2.3));
    add_stones(root, STONE);
    add(root, {
        {BOX, {4.16, .06, 2.56}, darker(STONE, .25f), {0, .82, -2.3}},
        {BOX, {4, 1, 2.4}, WOOD, {0, 1.32, -2.3}},
    });
    for (int k = 0; k < 19; k++) // battens
        add(root, BOX, Vector3(.025, 1, .03), darker(WOOD, .22f), Vector3(.21f * float(k) - 1.9f, 1.32, -1.09));
    add(root, {
        {BOX, {.16, 1.05, .16}, DARK, {-2, 1.32, -1.1}},
        {BOX, {.16, 1.05, .16}, DARK, {-2, 1.32, -3.5}},
        {BOX, {.16, 1.05, .16}, DARK, {2, 1.32, -1.1}},
        {BOX, {.16, 1.05, .16}, DARK, {2, 1.32, -3.5}},
        {BOX, {4.1, .1, .1}, DARK, {0, 1.84, -1.1}},
    });
    Buildings::gable(root, Vector3(0, 1.86, -2.3), 4, 2.4f, .5f, "5c6670", WOOD, 5, .22f);
}

static void add_sign(Node3D *root) {
    add(root, {
        {BOX, {.06, .06, .4}, DARK, {0, 1.62, -.82}},
        {BOX, {.015, .1, .015}, IRON, {-.25, 1.56, -.7}},
        {BOX, {.015, .1, .015}, IRON, {.25, 1.56, -.7}},
    });
    Node3D *sign = frame(root, Vector3(0, 1.4, -.7), Vector3(-.35, 0, 0));
    add(sign, {
        {BOX, {.7, .3, .05}, CREAM, {0, 0, 0}},
        {BOX, {.62, .22, .05}, "6d8f4e", {0, 0, .015}},
    });
    for (int j = 0; j < 5; j++) { // a sheep: three puffs below, two above
        const int row = j / 3, column = j % 3;
        add(sign, BALL, .055, AddonModels::WOOL(), Vector3(.065f * float(column) - .08f, .05f * float(row) - .02f, .05),
            6, Vector3(1, 1, .5));
    }
    add(sign, BALL, .04, "3b302a", Vector3(.14, .01, .06), 6, Vector3(1.2, 1, .5));
}

static void add_front(Node3D *root) {
    constexpr Paint OPENING = "2b211b", PLANK = "7a5230", STRAW = "f3d27a";
    add(root, {
        {BOX, {1.5, 1.3, .08}, DARK, {0, .72, -1.02}},
        {BOX, {1.32, 1.2, .06}, OPENING, {0, .68, -.99}},
    });
    add_sign(root);
    add(root, BALL, .3, "e2c25e", Vector3(0, .04, -.85), 8, Vector3(1.8, .4, .8)); // straw on the doorstep
    Node3D *door = AddonModels::_node(root, Vector3(.66, 0, -.98), -1.2f); // stands open
    add(door, {
        {BOX, {.66, .8, .05}, "a0703f", {.33, .48, 0}},
        {BOX, {.02, .8, .02}, PLANK, {.11, .48, .03}},
        {BOX, {.02, .8, .02}, PLANK, {.33, .48, .03}},
        {BOX, {.02, .8, .02}, PLANK, {.55, .48, .03}},
        {BOX, {.05, .95, .03}, CREAM, {.33, .48, .04}, {0, 0, .75}},
        {BOX, {.66, .06, .03}, CREAM, {.33, .15, .04}},
        {BOX, {.66, .06, .03}, CREAM, {.33, .82, .04}},
    });
    for (float x : {-1.35f, 1.35f})
        add(root, {
            {BOX, {.56, .46, .06}, CREAM, {x, 1.38, -1.08}},
            {BOX, {.44, .34, .06}, OPENING, {x, 1.38, -1.06}},
            {BOX, {.4, .14, .1}, HAY, {x, 1.27, -1.03}}, // hay hanging out
            {BOX, {.12, .015, .02}, STRAW, {x - .12f, 1.33, -.98}, {0, 0, -.4}},
            {BOX, {.12, .015, .02}, STRAW, {x, 1.33, -.98}},
            {BOX, {.12, .015, .02}, STRAW, {x + .12f, 1.33, -.98}, {0, 0, .4}},
        });
}

static void add_weather_vane(Node3D *root) {
    const float ridge = 1.86f + 1.2f * std::tan(.5f) + .2f;
    constexpr float X = 1.2f, Z = -2.3f;
    add(root, {
        {CYL, {.015, .015, .6}, IRON, {X, ridge + .3f, Z}, 4},
        {BOX, {.4, .02, .02}, IRON, {X, ridge + .45f, Z}},
        {BALL, .1, IRON, {X, ridge + .66f, Z}, 6, {1.5, 1, .3}},
        {BALL, .045, IRON, {1.37, ridge + .7f, Z}, 5, {1.3, 1, .4}},
        {BOX, {.02, .08, .02}, IRON, {1.12, ridge + .56f, Z}},
        {BOX, {.02, .08, .02}, IRON, {1.26, ridge + .56f, Z}},
    });
}

static void add_hay_rack(Node3D *root) {
    constexpr Paint RACK = "8d6e4a", LEG = darker(RACK, .2f), RAIL = darker(RACK, .1f);
    constexpr float X = -1.4f, Z = -.72f;
    add(root, {
        {BOX, {.07, .9, .07}, LEG, {-1.95, .45, -.9}},
        {BOX, {.07, .9, .07}, LEG, {-1.95, .45, -.54}},
        {BOX, {.07, .9, .07}, LEG, {-.85, .45, -.9}},
        {BOX, {.07, .9, .07}, LEG, {-.85, .45, -.54}},
        {BOX, {1.2, .1, .5}, RACK, {X, .28, Z}},
    });
    for (float s : SIDES) {
        for (int k = 0; k < 8; k++)
            add(root, BOX, Vector3(.03, .55, .025), RACK, Vector3(.14f * float(k) - 1.89f, .62, Z + .15f * s),
                Vector3(-.35f * s, 0, 0));
        add(root, BOX, Vector3(1.15, .05, .04), RAIL, Vector3(X, .88, Z + .25f * s));
    }
    add(root, BOX, Vector3(1.05, .34, .3), HAY, Vector3(X, .58, Z));
    for (int j = 0; j < 6; j++)
        add(root, BALL, .11, j % 2 ? "f2c14e" : "e2b54a", Vector3(.17f * float(j) - 1.82f, .8, Z), 6,
            Vector3(1.1, .6, 1.3));
}

static void add_shearing(Node3D *root) {
    add(root, BOX, Vector3(1.1, .14, .9), "a57b4f", Vector3(1.55, .07, .75));
    for (int k = 0; k < 5; k++)
        add(root, BOX, Vector3(.015, .145, .9), "80593a", Vector3(1.11f + .22f * float(k), .072, .75));
    add(root, {
        {BOX, {.1, 1.9, .1}, DARK, {2, .95, .37}},
        {BOX, {.6, .08, .08}, DARK, {1.73, 1.86, .37}},
        {ROD, {1.45, 1.82, .37}, {1.45, 1.15, .45}, .015, IRON, 4}, // cable and motor
        {CYL, {.07, .07, .18}, "e53935", {1.45, 1.1, .45}, 8},
    });
    AddonModels::_fluff(root, Vector3(1.4, .2, .83), Vector3(.32, .06, .24), 12, 3);
    Node3D *basket = AddonModels::_node(root, Vector3(2.3, 0, 1.07), 0);
    add(basket, {
        {CYL, {.2, .15, .3}, "b88a4e", {0, .15, 0}, 10},
        {CYL, {.205, .205, .025}, "9a703c", {0, .06, 0}, 10},
        {CYL, {.205, .205, .025}, "9a703c", {0, .16, 0}, 10},
        {CYL, {.205, .205, .025}, "9a703c", {0, .26, 0}, 10},
    });
    AddonModels::_fluff(basket, Vector3(0, .32, 0), Vector3(.18, .09, .18), 9, 8);
}

Node3D *AddonModels::sheep_shed() {
    constexpr Paint GRASS = "98c25a";
    Node3D *root = model({{BOX, {5.6, .04, 4.8}, GRASS, {0, .02, -.9}}});
    Models::_yard_edge(root, Vector2(5.6, 4.8), Vector3(0, 0, -.9), GRASS);
    for (int k = 0; k < 5; k++)
        add(root, BALL, .4, "dcc488", Vector3(.75f * float(k) - 1.5f, .04, .5f * std::sin(1.9f * float(k)) - .2f), 8,
            Vector3(1.3, .04, 1));
    add_shed(root);
    add_front(root);
    add_weather_vane(root);
    add_hay_rack(root);
    add(root, {
        {BOX, {1, .32, .4}, "8f9ba1", {1.4, .16, -.72}},
        {BOX, {.9, .04, .3}, "4fc3f7", {1.4, .3, -.72}},
    });
    add_shearing(root);
    _wool_bag(root, Vector3(-2.35, 0, .6));
    _wool_bag(root, Vector3(-2.35, 0, 1.2));
    _fence(root, -3.5f, 5.6f, 2.8f);
    return root;
}

void AddonModels::_wool_bag(Node3D *parent, const Vector3 &pos) {
    constexpr Paint SACK = "c8a36a";
    add(parent, {
        {BALL, .24, SACK, pos + Vector3(0, .28, 0), 8, {1, 1.2, .95}},
        {CYL, {.12, .2, .12}, darker(SACK, .1f), pos + Vector3(0, .55, 0), 8},
    });
    _fluff(parent, pos + Vector3(0, .62, 0), Vector3(.16, .08, .16), 7, 2);
    add(parent, BOX, Vector3(.14, .12, .01), lighter(SACK, .15f), pos + Vector3(.05, .3, .23));
}

static const ViewerRow rows[] = {{"sheep_shed", AddonModels::sheep_shed, "house_wool"}};
static ViewerTable viewer(rows);
