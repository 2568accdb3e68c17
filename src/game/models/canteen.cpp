#include "src/game/canteen_models.h"

#include "src/game/models/kit/parts.h"
#include "src/game/models/kit/viewer_table.h"

using namespace parts;

// The street and the door are at +z. Workers sit, eat and cook at the places listed here.

static constexpr float BENCH_Z = .48f; // from the middle of a table to its benches

// clang-format off

const Array &CanteenModels::TABLES() {
    static const Array tables =
        Array::make(Vector2(-1.75, -.1), Vector2(1.75, -.1), Vector2(-1.75, 1.55), Vector2(1.75, 1.55));
    return tables;
}

const Array &CanteenModels::SEAT_X() {
    static const Array seats = Array::make(-.85, 0., .85);
    return seats;
}

const Vector3 &CanteenModels::COOK_AT() {
    static const Vector3 place(-1.5, 0, -1.95);
    return place;
}

const Array &CanteenModels::POTS() {
    static const Array pots =
        Array::make(Vector3(-2.55, .98, -1.4), Vector3(-1.5, .98, -1.4), Vector3(-.45, .98, -1.4));
    return pots;
}

const Color &CanteenModels::WOOD() {
    static const Color color("9c6b3c");
    return color;
}

const Color &CanteenModels::STEEL() {
    static const Color color("b0bec5");
    return color;
}

int CanteenModels::tables_for(int level) { return MIN(int(TABLES().size()), level + 1); }

Vector3 CanteenModels::seat_pos(int table, int seat) {
    const Vector2 centre = TABLES()[table];
    return Vector3(float(double(centre.x) + double(SEAT_X()[seat % 3])), 0, centre.y + (seat < 3 ? -BENCH_Z : BENCH_Z));
}

Dictionary CanteenModels::cook_look() {
    return person_look({{"skin", "c68642"}, {"shirt", "fafafa"}, {"pants", "37474f"}, {"shoes", "212121"},
                        {"hair", "1b1b1b"}, {"style", "short"}, {"acc", "chef"}, {"apron", "eef3f5"}, {"beard", true}});
}

// ---- Tables and food

static constexpr Paint TEAL = "2f7d8c", CREAM = "f3ede1", CHINA = "fafafa", BREAD = "d9a35b", SOUP = "e5733a";
static constexpr Paint ORANGE = "ff8a65", PLANK = "8d6e4a", BLACK = "212121";

void CanteenModels::_table(Node3D *parent, const Vector2 &at) {
    const Color leg = darker(STEEL(), .25f);
    const Vector3 place(at.x, 0, at.y);
    add(parent, {
        {BOX, {2.6, .04, .72}, "e8e4da", place + Vector3(0, .7, 0)},
        {BOX, {2.55, .03, .74}, TEAL, place + Vector3(0, .67, 0)},
        {BOX, {.06, .66, .5}, leg, place + Vector3(-1.1, .33, 0)},
        {BOX, {.06, .66, .5}, leg, place + Vector3(1.1, .33, 0)},
        {CYL, {.06, .07, .2}, "b3e5fc", place + Vector3(0, .82, 0), 10},    // water
        {CYL, {.02, .02, .06}, CHINA, place + Vector3(.45, .75, 0), 6},     // salt
        {CYL, {.02, .02, .06}, "424242", place + Vector3(-.45, .75, 0), 6}, // pepper
    });
    for (float s : SIDES) {
        const Vector3 bench = place + Vector3(0, 0, s * BENCH_Z);
        add(parent, {
            {BOX, {2.5, .05, .3}, WOOD(), bench + Vector3(0, .43, 0)},
            {BOX, {.05, .41, .24}, darker(WOOD(), .2f), bench + Vector3(-1.05, .205, 0)},
            {BOX, {.05, .41, .24}, darker(WOOD(), .2f), bench + Vector3(1.05, .205, 0)},
        });
    }
}

Node3D *CanteenModels::meal() {
    return model({
        {BOX, {.42, .015, .3}, ORANGE, {0, .008, 0}},
        {CYL, {.11, .09, .02}, CHINA, {-.05, .025, 0}, 12},
        {BALL, .07, "f5e6c8", {-.08, .035, .01}, 8, {1, .35, 1}},
        {BALL, .05, SOUP, {0, .035, -.02}, 8, {1, .3, 1}},
        {CYL, {.07, .07, .012}, BREAD, {.12, .022, .06}, 10},
        {CYL, {.025, .02, .08}, "dff3f8", {.14, .055, -.08}, 8}, // cup
    });
}

Node3D *CanteenModels::icon() {
    Node3D *root = memnew(Node3D), *lunch = meal();
    _table(root, Vector2());
    lunch->set_position(Vector3(-.85, .72, -.18));
    root->add_child(lunch);
    add(root, {
        {CYL, {.3, .27, .32}, lighter(STEEL(), .1f), {.7, .88, 0}, 12},
        {CYL, {.28, .28, .02}, SOUP, {.7, 1.03, 0}, 12},
    });
    return root;
}

// ---- Kitchen

static void add_pots(Node3D *parent) {
    const Color steel = CanteenModels::STEEL(), handle = darker(steel, .2f);
    constexpr Paint FOOD[] = {"f5e6c8", "8d5a35", SOUP};
    for (int i = 0; i < 3; i++) {
        const Vector3 pot = CanteenModels::POTS()[i];
        add(parent, {
            {CYL, {.3, .27, .32}, lighter(steel, .1f), pot + Vector3(0, .12, 0), 14},
            {CYL, {.28, .28, .02}, FOOD[i], pot + Vector3(0, .27, 0), 14},
            {BOX, {.08, .03, .04}, handle, pot + Vector3(-.32, .22, 0)},
            {BOX, {.08, .03, .04}, handle, pot + Vector3(.32, .22, 0)},
        });
    }
    const Vector3 last = CanteenModels::POTS()[2];
    add(parent, {{ROD, last + Vector3(.1, .25, 0), last + Vector3(.3, .6, -.1), .012, darker(steel, .3f), 4}}); // ladle
}

static void add_bread_shelf(Node3D *parent) {
    constexpr Paint POST = "6d4c41";
    for (float y : {.4f, .8f, 1.2f})
        add(parent, {
            {BOX, {.7, .03, .4}, PLANK, {-.9, y, -2.37}},
            {CYL, {.1, .1, .02}, BREAD, {-1.12, y + .03f, -2.37}, 10},
            {CYL, {.1, .1, .02}, BREAD, {-.9, y + .03f, -2.37}, 10},
            {CYL, {.1, .1, .02}, BREAD, {-.68, y + .03f, -2.37}, 10},
        });
    add(parent, {
        {BOX, {.03, 1.3, .03}, POST, {-1.23, .65, -2.19}},
        {BOX, {.03, 1.3, .03}, POST, {-1.23, .65, -2.55}},
        {BOX, {.03, 1.3, .03}, POST, {-.57, .65, -2.19}},
        {BOX, {.03, 1.3, .03}, POST, {-.57, .65, -2.55}},
    });
}

void CanteenModels::_kitchen(Node3D *parent, int level) {
    constexpr Paint PAN = "c87533";
    add(parent, {
        {BOX, {3.6, .9, .5}, darker(STEEL(), .15f), {-1.5, .45, -1.4}}, // serving counter
        {BOX, {3.7, .05, .6}, lighter(STEEL(), .2f), {-1.5, .92, -1.4}},
        {BOX, {3.6, .12, .02}, TEAL, {-1.5, .75, -1.14}},
        {BOX, {3.4, .02, .3}, "e1f5fe", {-1.5, 1.42, -1.28}}, // glass over the food
        {BOX, {.03, .5, .03}, STEEL(), {-3.1, 1.17, -1.2}},
        {BOX, {.03, .5, .03}, STEEL(), {.1, 1.17, -1.2}},
    });
    add_pots(parent);
    for (int k = 0; k < 5; k++) add(parent, {{CYL, {.14, .12, .02}, CHINA, {.05, .96f + .022f * float(k), -1.35}, 12}});
    add(parent, {
        {CYL, {.2, .15, .12}, "c49a3e", {-3.05, 1, -1.45}, 10}, // bread basket
        {BALL, .07, BREAD, {-3.1, 1.08, -1.48}, 6, {1.2, .5, 1}},
        {BALL, .07, BREAD, {-3, 1.08, -1.42}, 6, {1.2, .5, 1}},
        {BALL, .07, BREAD, {-3.1, 1.11, -1.48}, 6, {1.2, .5, 1}},
        {BALL, .07, BREAD, {-3, 1.11, -1.42}, 6, {1.2, .5, 1}},
        {BOX, {1.6, .85, .5}, "455a64", {-2.4, .43, -2.37}}, // stove
        {BOX, {1.62, .04, .52}, "263238", {-2.4, .87, -2.37}},
        {CYL, {.14, .14, .02}, BLACK, {-2.9, .9, -2.37}, 10},
        {CYL, {.14, .14, .02}, BLACK, {-1.9, .9, -2.37}, 10},
        {CYL, {.24, .24, .4}, darker(STEEL(), .1f), {-2.9, 1.11, -2.37}, 12},
        {CYL, {.12, .15, .2}, PAN, {-1.9, 1.01, -2.37}, 10},
        {ROD, {-1.78, 1.05, -2.37}, {-1.65, 1.12, -2.37}, .015, PAN, 4},
    });
    if (level >= 3) add_bread_shelf(parent);
}

// ---- Hall

static void add_shell(Node3D *root) {
    constexpr Paint FLOOR = "d8d2c4", PANE = "9fd0e6", PURLIN = "a1866a";
    add(root, {
        {BOX, {7.3, .05, 5.7}, "9e9a92", {0, .025, 0}},
        {BOX, {6.8, .012, 5.2}, FLOOR, {0, .056, 0}},
    });
    for (int i = 0; i < 9; i++)
        for (int j = i % 2; j < 7; j += 2)
            add(root, BOX, Vector3(.7, .006, .7), darker(FLOOR, .1f),
                Vector3(float(-3.05 + .76 * i), .064f, float(-2.25 + .76 * j)));
    add(root, {
        {BOX, {7, 2.5, .16}, CREAM, {0, 1.25, -2.62}},
        {BOX, {.16, 2.5, 5.4}, CREAM, {-3.42, 1.25, 0}},
        {BOX, {.22, 2.5, .22}, TEAL, {-3.4, 1.25, 2.6}},
        {BOX, {.16, 2.5, 5.4}, CREAM, {3.42, 1.25, 0}},
        {BOX, {.22, 2.5, .22}, TEAL, {3.4, 1.25, 2.6}},
        {BOX, {.5, .75, .16}, CREAM, {-3.25, .375, 2.62}}, // low front wall, open above
        {BOX, {5.5, .75, .16}, CREAM, {.75, .375, 2.62}},
        {BOX, {5.54, .06, .24}, TEAL, {.75, .78, 2.62}},
        {BOX, {.18, 2.5, .18}, TEAL, {-3, 1.25, 2.6}}, // door
        {BOX, {.18, 2.5, .18}, TEAL, {-2, 1.25, 2.6}},
        {BOX, {6.7, .22, .02}, TEAL, {0, .95, -2.53}},
        {BOX, {.02, .22, 5.1}, TEAL, {-3.33, .95, 0}},
        {BOX, {.02, .22, 5.1}, TEAL, {3.33, .95, 0}},
        {BOX, {.9, .5, .06}, PANE, {.9, 1.95, -2.52}},
        {BOX, {1, .06, .1}, TEAL, {.9, 1.67, -2.5}},
        {BOX, {.9, .5, .06}, PANE, {2.4, 1.95, -2.52}},
        {BOX, {1, .06, .1}, TEAL, {2.4, 1.67, -2.5}},
        {BOX, {7.3, .14, .16}, darker(TEAL, .2f), {0, 2.55, 2.6}}, // beams; the hall is open to the sky between them
        {BOX, {7.3, .14, .16}, darker(TEAL, .2f), {0, 2.55, -2.62}},
    });
    for (int i = 0; i < 4; i++) add(root, {{BOX, {.08, .1, 5.6}, PLANK, {-3.2f + 6.4f / 3 * float(i), 2.65, 0}}});
    add(root, {
        {BOX, {7.1, .04, .06}, PURLIN, {0, 2.72, -2.1}},
        {BOX, {7.1, .04, .06}, PURLIN, {0, 2.72, 0}},
        {BOX, {7.1, .04, .06}, PURLIN, {0, 2.72, 2.1}},
        {BOX, {2.9, .6, .08}, darker(TEAL, .25f), {-1.2, 3, -2.62}}, // sign
        {BOX, {2.75, .48, .09}, "fdf6e3", {-1.2, 3, -2.61}},
        {BOX, {.5, .9, .5}, "90a4ae", {-2.6, 2.95, -2.3}}, // flue
        {BOX, {.6, .08, .6}, "78909c", {-2.6, 3.44, -2.3}},
    });
}

static void add_fixtures(Node3D *root) {
    const Color steel = CanteenModels::STEEL(), post = darker(steel, .2f);
    add(root, {
        {BOX, {.42, .95, .42}, "eceff1", {3.05, .5, -2.25}}, // water cooler
        {CYL, {.17, .17, .5}, "81d4fa", {3.05, 1.23, -2.25}, 12},
        {BALL, .17, "81d4fa", {3.05, 1.48, -2.25}, 10, {1, .4, 1}},
        {BOX, {.05, .05, .06}, "1e88e5", {2.97, .75, -2.02}},
        {BOX, {.05, .05, .06}, "e53935", {3.13, .75, -2.02}},
        {BOX, {.36, .02, .2}, "90a4ae", {3.05, .55, -2}},
    });
    for (float y : {.35f, .75f, 1.15f}) // clean trays
        add(root, {
            {BOX, {.9, .03, .4}, steel, {2.2, y, -2.38}},
            {BOX, {.36, .015, .28}, ORANGE, {1.98, y + .03f, -2.38}},
            {BOX, {.36, .015, .28}, "4db6ac", {2.42, y + .03f, -2.38}},
            {BOX, {.36, .015, .28}, "fff176", {1.98, y + .047f, -2.38}},
            {BOX, {.36, .015, .28}, ORANGE, {2.42, y + .047f, -2.38}},
        });
    for (float x : {2.2f - .42f, 2.2f + .42f})
        add(root, {
            {BOX, {.03, 1.3, .03}, post, {x, .65, -2.2}},
            {BOX, {.03, 1.3, .03}, post, {x, .65, -2.56}},
        });
}

static void add_menu_and_fans(Node3D *root) {
    add(root, {
        {BOX, {.05, .7, 1.1}, "263238", {-3.3, 1.75, .3}},
        {BOX, {.055, .05, .6}, CHINA, {-3.3, 1.95, .3}}, // chalk
        {BOX, {.055, .05, .5}, CHINA, {-3.3, 1.81, .3}},
        {BOX, {.055, .05, .6}, CHINA, {-3.3, 1.67, .3}},
        {BOX, {.055, .05, .5}, CHINA, {-3.3, 1.53, .3}},
    });
    for (float x : {-1.75f, 1.75f}) {
        add(root, {
            {ROD, {x, 2.65, .75}, {x, 2.4, .75}, .02, "37474f", 4},
            {CYL, {.09, .07, .1}, "eceff1", {x, 2.4, .75}, 10},
        });
        ring(3, [&](int, float third) {
            const float angle = x + third; // each fan is turned differently
            add(root, BOX, Vector3(.62, .015, .12), PLANK, Vector3(x, 0, .75f) + around(.36f, angle, 2.38f),
                Vector3(0, -angle, .05f));
        });
    }
}

static void add_plants_and_drinks(Node3D *root) {
    for (float x : {-3.25f, -1.75f}) // potted plants beside the door
        add(root, {
            {CYL, {.16, .12, .3}, "c0663b", {x, .21, 3.02}, 10},
            {BALL, .24, "4c8a34", {x, .51, 3.02}, 8, {1, 1.15, 1}},
        });
    add(root, {
        {BOX, {.5, 1.6, .6}, "c62828", {3.15, .86, .6}},
        {BOX, {.02, 1.3, .48}, "b3e5fc", {2.89, .91, .6}},
    });
    constexpr struct {
        float z;
        Paint color;
    } CANS[] = {{.42f, "fdd835"}, {.54f, "43a047"}, {.66f, "ff7043"}, {.78f, "fdd835"}};
    for (float y : {.5f, .85f, 1.2f})
        for (const auto &can : CANS) add(root, {{CYL, {.03, .03, .14}, can.color, {2.88, y + .06f, can.z}, 6}});
}

static void add_clock_and_picture(Node3D *root) {
    add(root, {
        {DISC, {.16, .03}, CHINA, {-.2, 2, -2.52}, 14},
        {BOX, {.015, .11, .01}, BLACK, {-.2, 2.04, -2.5}},
        {BOX, {.05, .5, .7}, "6d4c41", {3.3, 1.8, -.6}},
        {BOX, {.055, .4, .6}, "80cbc4", {3.3, 1.8, -.6}},
    });
}

Node3D *CanteenModels::hall(int level) {
    Node3D *root = memnew(Node3D);
    add_shell(root);
    _kitchen(root, level);
    for (int i = 0; i < tables_for(level); i++) _table(root, TABLES()[i]);
    add_fixtures(root);
    if (level >= 4) add_menu_and_fans(root);
    if (level >= 5) add_plants_and_drinks(root);
    if (level >= 6) add_clock_and_picture(root);
    return root;
}

static const ViewerRow rows[] = {
    {"canteen_1", [] { return CanteenModels::hall(1); }},
    {"canteen_3", [] { return CanteenModels::hall(3); }},
    {"canteen_6", [] { return CanteenModels::hall(6); }},
    {"canteen_meal", CanteenModels::meal},
    {"canteen_table", CanteenModels::icon},
    {"canteen_cook", [] { return Models::person(CanteenModels::cook_look()); }, nullptr,
     [] { return Models::person_rigged(CanteenModels::cook_look()); }},
};
static ViewerTable viewer(rows);
