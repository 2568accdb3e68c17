#include "src/game/home_models.h"

#include "src/game/coffee_models.h"
#include "src/game/models/kit/parts.h"
#include "src/game/models/kit/viewer_table.h"

using namespace parts;

// clang-format off

// The room is open to the sky, so that the player sees who is at home.

const Array &HomeModels::BUNK_X() {
    static const Array places = Array::make(-3, -2, -1, 0, 1);
    return places;
}

const Array &HomeModels::BED_Y() {
    static const Array heights = Array::make(0.48, 1.3);
    return heights;
}

const Array &HomeModels::BLANKETS() {
    static const Array colors = Array::make("c0392b", "2a8a95", "e0a526", "6a4c93",
                                            "3f8f4f");
    return colors;
}

const Vector3 &HomeModels::TV_AT() {
    static const Vector3 place(3.05, .6, -.2);
    return place;
}

const Variant &HomeModels::TV_YAW() { // toward the table
    static const Variant yaw = 0.5 - Math::PI / 2;
    return yaw;
}

const Vector3 &HomeModels::BULB_AT() { // under the fan
    static const Vector3 place(-1.2, 2.12, .9);
    return place;
}

int HomeModels::bunks_for(int level) { return std::min(int(BUNK_X().size()), level + 1); }

Vector3 HomeModels::bed_pos(int bunk, int tier) {
    return Vector3(float(BUNK_X()[bunk]), float(double(BED_Y()[tier]) + 0.12), -1.45f);
}

// ---- the house

static constexpr Paint WALL = "efe2c9", TILE = "b0664a", FLOOR = "c9b08f", WOOD = "8d6e4a";

static void add_walls(Node3D *root) {
    add(root, {
        {BOX, {7.7, .14, 5.3}, "9e9a92", {0, .07, 0}},
        {BOX, {7.2, .02, 4.8}, FLOOR, {0, .15, 0}},
    });
    for (int i = 0; i < 8; i++)
        add(root, BOX, Vector3(.02, .022, 4.8), times(FLOOR, .88), Vector3(-3.6f + float(i) * 7.2f / 7, .155, 0));
    add(root, BOX, Vector3(7.4, 2.5, .16), WALL, Vector3(0, 1.25, -2.42));
    for (float s : SIDES)
        add(root, {
            {BOX, {.16, 2.5, 5}, WALL, {3.62f * s, 1.25, 0}},
            {BOX, {3, .75, .16}, WALL, {2.2f * s, .375, 2.42}},
            {BOX, {3.04, .06, .24}, TILE, {2.2f * s, .78, 2.42}},
            {BOX, {.22, 2.5, .22}, TILE, {3.6f * s, 1.25, 2.4}},
            {BOX, {.18, 2.5, .18}, TILE, {.62f * s, 1.25, 2.4}}, // door post
        });
    add(root, BOX, Vector3(7.74, .12, 5.34), TILE, Vector3(0, .06, 0));
    for (float x : {-2.5f, -.5f})
        add(root, {
            {BOX, {.7, .5, .06}, "9fd0e6", {x, 2, -2.32}},
            {BOX, {.8, .06, .1}, TILE, {x, 1.72, -2.3}},
            {BOX, {.36, .56, .04}, "2e7d6a", {x - .56f, 2, -2.3}},
            {BOX, {.36, .56, .04}, "2e7d6a", {x + .56f, 2, -2.3}},
        });
}

static void add_beams(Node3D *root) {
    add(root, {
        {BOX, {7.7, .14, .16}, times(TILE, .85), {0, 2.55, 2.4}},
        {BOX, {7.7, .14, .16}, times(TILE, .85), {0, 2.55, -2.42}},
        {BOX, {.08, .1, 5.2}, WOOD, {-3.4, 2.65, 0}},
        {BOX, {.08, .1, 5.2}, WOOD, {-1.1333333, 2.65, 0}},
        {BOX, {.08, .1, 5.2}, WOOD, {1.1333333, 2.65, 0}},
        {BOX, {.08, .1, 5.2}, WOOD, {3.4, 2.65, 0}},
    });
    for (int k = 0; k < 4; k++)
        add(root, BOX, Vector3(7.5, .04, .06), "a1866a", Vector3(0, 2.72, -2 + float(k) * 4.1f / 3));
    for (int i = 0; i < 9; i++) // vine
        add(root, BALL, .2f, i % 2 ? "5aa33e" : "4c8a34", Vector3(-3.3f + .825f * float(i), 2.68, 2.4), 6,
            Vector3(1.4, .45, 1));
    add(root, {
        {BOX, {2.7, .6, .08}, times(TILE, .8), {-.6, 3, -2.42}}, // name board
        {BOX, {2.55, .48, .09}, "fdf6e3", {-.6, 3, -2.41}},
        {BOX, {.9, .1, .9}, "607d8b", {3, 2.8, -1.9}}, // water tank
        {CYL, {.38, .38, .7}, "eceff1", {3, 3.2, -1.9}, 14},
        {CYL, {.4, .4, .05}, "90a4ae", {3, 3.57, -1.9}, 14},
        {ROD, {3.4, 2.9, -1.9}, {3.76, .4, -1.9}, .03, "b0bec5", 6},
    });
}

// ---- furniture

void HomeModels::_bunk(Node3D *parent, const Vector3 &pos, const Paint &blanket) {
    constexpr Paint STEEL = "5f7d8c";
    for (float x : {-.4f, .4f})
        for (float z : {-.93f, .93f}) add(parent, BOX, Vector3(.05, 1.75, .05), STEEL, pos + Vector3(x, .875, z));
    for (int tier = 0; tier < 2; tier++) {
        const Vector3 bed = pos + Vector3(0, float(double(BED_Y()[tier]) - 0.15), 0);
        add(parent, {
            {BOX, {.86, .06, 1.92}, times(STEEL, .9), bed},
            {BOX, {.78, .14, 1.82}, "eeeeee", bed + Vector3(0, .1, 0)},
            {BOX, {.8, .06, 1.2}, lighter(blanket, tier ? .15f : 0), bed + Vector3(0, .2, .3)},
            {BOX, {.6, .1, .3}, "fafafa", bed + Vector3(0, .22, -.72)},
        });
    }
    add(parent, {
        {BOX, {.82, .4, .04}, STEEL, pos + Vector3(0, .55, -.93)},
        {BOX, {.82, .3, .04}, STEEL, pos + Vector3(0, 1.45, -.93)},
        {BOX, {.04, .05, 1.86}, STEEL, pos + Vector3(.4, 1.52, 0)},
    });
    for (int k = 1; k <= 4; k++) // ladder
        add(parent, BOX, Vector3(.3, .03, .03), lighter(STEEL, .2), pos + Vector3(0, .3f * float(k), .96));
}

void HomeModels::fridge(Node3D *parent, const Vector3 &pos) {
    add(parent, {
        {BOX, {.62, 1.55, .6}, "f2f4f5", pos + Vector3(0, .775, 0)},
        {BOX, {.6, .015, .02}, "b0bec5", pos + Vector3(0, 1.08, .305)},
        {BOX, {.03, .22, .04}, "90a4ae", pos + Vector3(.24, .75, .32)},
        {BOX, {.03, .22, .04}, "90a4ae", pos + Vector3(.24, 1.3, .32)},
        {BOX, {.08, .08, .01}, "e53935", pos + Vector3(-.12, 1.3, .31)},
        {BOX, {.1, .12, .01}, "fdd835", pos + Vector3(.02, .8, .31)},
    });
}

MeshInstance3D *HomeModels::tv_body(Node3D *parent) {
    add(parent, {
        {BOX, {.24, .04, .16}, "263238", {0, .02, 0}},
        {BOX, {.05, .1, .05}, "263238", {0, .08, 0}},
        {BOX, {.78, .48, .06}, "212121", {0, .37, 0}},
    });
    MeshInstance3D *screen = add(parent, BOX, Vector3(.7, .4, .01), "263238", Vector3(0, .37, .035), NO_SHADOW);
    screen->set_name("Screen");
    return screen;
}

Node3D *HomeModels::sleeper() {
    constexpr Paint COVER = "8d6e63";
    return model({
        {BOX, {.62, .16, 1.15}, COVER, {0, .06, .2}},
        {BALL, .17, lighter(COVER, .1), {0, .08, -.31}, 8, {1.3, .7, 1.2}},
        {BALL, .12, "d9a074", {0, .1, -.6}, 10, {1, .85, 1}},
        {BALL, .12, "2b1d14", {0, .15, -.63}, 8, {1.05, .6, 1}},
    });
}

static void add_kitchen(Node3D *root) {
    HomeModels::fridge(root, Vector3(2.1, .15, -2.05));
    add(root, {
        {BOX, {.9, .85, .55}, WOOD, {3, .58, -2.05}},
        {BOX, {.94, .05, .6}, "eceff1", {3, 1.02, -2.05}},
        {BOX, {.4, .04, .32}, "90a4ae", {2.95, 1.04, -2.05}},
        {ROD, {2.95, 1.04, -2.27}, {2.95, 1.24, -2.17}, .015, "cfd8dc", 4},
        {CYL, {.06, .07, .12}, "c62828", {3.28, 1.11, -2.05}, 8},
        {BOX, {.5, .45, 1}, "6d4c41", HomeModels::TV_AT() - Vector3(0, .225, 0)},
    });
    HomeModels::tv_body(frame(root, HomeModels::TV_AT(), Vector3(0, float(HomeModels::TV_YAW()), 0)));
}

static void add_tea_table(Node3D *root) {
    const Vector3 table(-1.2, 0, 1.2), fan(-1.2, 2.38, .9);
    add(root, {
        {CYL, {.42, .42, .05}, "fafafa", table + Vector3(0, .83, 0), 14},
        {CYL, {.44, .38, .12}, "e57373", table + Vector3(0, .77, 0), 14},
        {CYL, {.05, .08, .62}, "5d4037", table + Vector3(0, .46, 0), 8},
    });
    ring(4, [&](int i, float a) {
        add(root, CYL, Vector3(.15, .13, .4), i % 2 ? "1e88e5" : "43a047", table + around(.72f, .4f + a, .35f), 10);
    });
    CoffeeModels::tea_glass(root, Vector3(-1.08, .86, 1.15));
    CoffeeModels::tea_glass(root, Vector3(-1.35, .86, 1.28));
    add(root, {
        {CYL, {.07, .09, .14}, "cfd8dc", {-1.2, .93, 1.35}, 10}, // teapot
        {ROD, {-1.2, 2.65, .9}, {-1.2, 2.4, .9}, .02, "37474f", 4}, // fan
        {CYL, {.09, .07, .1}, "eceff1", {-1.2, 2.4, .9}, 10},
    });
    ring(3, [&](int, float a) {
        add(root, BOX, Vector3(.62, .015, .12), WOOD, fan + around(.36f, a), Vector3(0, -a, .05));
    });
}

static void add_extras(Node3D *root, int level) {
    if (level < 5) return;
    add(root, {
        {BOX, {2.2, .012, 1.4}, "8e2b2b", {-1.2, .165, 1.2}}, // rug
        {BOX, {1.9, .014, 1.1}, "d9a441", {-1.2, .17, 1.2}},
        {BOX, {.24, .32, .9}, "f5f5f5", {-3.42, 2.05, -.3}}, // air conditioner
        {BOX, {.02, .06, .8}, "90a4ae", {-3.29, 1.93, -.3}},
    });
    if (level < 6) return;
    constexpr Paint SOFA = "4e6e8e", CUSHION = "ffcc80";
    add(root, {
        {BOX, {.7, .36, 1.5}, SOFA, {1.75, .33, .95}},
        {BOX, {.2, .42, 1.5}, times(SOFA, .85), {1.45, .65, .95}},
        {BOX, {.7, .24, .14}, times(SOFA, .9), {1.75, .6, .23}},
        {BOX, {.3, .26, .42}, CUSHION, {1.67, .65, .6}, {0, 0, -.25}},
        {BOX, {.7, .24, .14}, times(SOFA, .9), {1.75, .6, 1.67}},
        {BOX, {.3, .26, .42}, CUSHION, {1.67, .65, 1.3}, {0, 0, -.25}},
    });
    if (level < 7) return;
    for (float x : {-.95f, .95f})
        add(root, {
            {CYL, {.16, .12, .3}, "c0663b", {x, .3, 2.8}, 10},
            {BALL, .24, "4c8a34", {x, .6, 2.8}, 8, {1, 1.15, 1}},
        });
    add(root, {
        {DISC, {.16, .03}, "fafafa", {1, 2, -2.32}, 14}, // clock
        {BOX, {.015, .11, .01}, "212121", {1, 2.04, -2.3}},
    });
    if (level < 8) return;
    add(root, {
        {BOX, {.05, 1.7, .05}, "5d4037", {-4.15, .85, -1.8}},
        {BOX, {.05, 1.7, .05}, "5d4037", {-4.15, .85, 1.8}},
        {ROD, {-4.15, 1.62, -1.8}, {-4.15, 1.62, 1.8}, .008, "f5f1e8", 3},
        {BOX, {.03, .42, .38}, "1e88e5", {-4.15, 1.38, -1.4}}, // washing
        {BOX, {.03, .54, .38}, "fafafa", {-4.15, 1.32, -.78}},
        {BOX, {.03, .42, .38}, "e53935", {-4.15, 1.38, -.16}},
        {BOX, {.03, .54, .38}, "fdd835", {-4.15, 1.32, .46}},
        {BOX, {.03, .42, .38}, "43a047", {-4.15, 1.38, 1.08}},
    });
}

Node3D *HomeModels::dorm(int level) {
    Node3D *root = memnew(Node3D);
    add_walls(root);
    add_beams(root);
    for (int i = 0; i < bunks_for(level); i++)
        _bunk(root, Vector3(float(BUNK_X()[i]), .15, -1.45), Color(BLANKETS()[i % BLANKETS().size()]));
    add_kitchen(root);
    add_tea_table(root);
    add(root, {
        {BOX, {.12, .06, .26}, "5d4037", {.95, .18, 1.85}}, // shoes
        {BOX, {.12, .06, .26}, "212121", {1.12, .18, 1.85}, {0, .2, 0}},
        {BOX, {.12, .06, .26}, "1565c0", {1.29, .18, 1.85}, {0, .4, 0}},
        {ROD, {-3.4, .15, 2.05}, {-3.3, 1.3, 1.95}, .018, "a0703f", 4}, // broom
        {BOX, {.24, .22, .06}, "e2c27a", {-3.4, .26, 2.05}},
    });
    add_extras(root, level);
    return root;
}

// The bunk as its purchase pad shows it.
static Node3D *occupied_bunk() {
    Node3D *root = memnew(Node3D), *sleeper = HomeModels::sleeper();
    HomeModels::_bunk(root, Vector3(), "c0392b");
    root->add_child(sleeper);
    sleeper->set_position(Vector3(0, float(double(HomeModels::BED_Y()[0]) + 0.12), 0));
    return root;
}

static const ViewerRow rows[] = {
    {"dorm_1", [] { return HomeModels::dorm(1); }, "worker_homes_1"},
    {"dorm_5", [] { return HomeModels::dorm(5); }, "worker_homes_5"},
    {"dorm_8", [] { return HomeModels::dorm(8); }, "worker_homes_8"},
    {"dorm_bunk", occupied_bunk},
    {"dorm_sleeper", HomeModels::sleeper, "home_sleeper"},
};
static ViewerTable viewer(rows);
