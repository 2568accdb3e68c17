#include "src/game/grill_food.h"
#include "src/game/models/kit/parts.h"
#include "src/game/models/kit/viewer_table.h"

using namespace parts;

// clang-format off

// All food lies on the plane y = 0.

static constexpr Paint HERBS = "7cb342", BONE = "f7efe2", CHEESE = "ffc928";

void GrillFood::_fish(Node3D *parent, const Paint &color, bool grilled) {
    constexpr Paint CHAR = "4a2a12";
    Node3D *on_its_side = frame(parent, Vector3(0, .06, 0), Vector3(QUARTER, 0, 0));
    Models::_fish_shape(on_its_side, Vector3(), color, 1.5f);
    if (!grilled) return;
    add(parent, {
                    {BOX, {.022, .01, .13}, CHAR, {-.15, .14, 0}, {0, .5, 0}},
                    {BOX, {.022, .01, .13}, CHAR, {-.05, .15, 0}, {0, .5, 0}},
                    {BOX, {.022, .01, .13}, CHAR, {.05, .15, 0}, {0, .5, 0}},
                    {BOX, {.022, .01, .13}, CHAR, {.15, .14, 0}, {0, .5, 0}},
                    {BALL, .03, HERBS, {-.02, .155, 0}, 5, {1.6, .4, .6}},
                });
}

void GrillFood::_drumstick(Node3D *parent, const Vector3 &at, const Paint &color, bool grilled, bool mirrored) {
    constexpr Paint CHAR = "3e1f0b";
    const float s = mirrored ? -1 : 1;
    add_sized(parent, at, 1,
              {
                  {BALL, .075, color, {-.05f * s, .055, 0}, 10, {1.6, .75, 1}},
                  {CYL, {.018, .018, .14}, BONE, {.1f * s, .05, 0}, 6, {0, 0, QUARTER}},
                  {BALL, .026, BONE, {.17f * s, .05, 0}, 6},
              });
    if (!grilled) return;
    for (float x : {-.1f, -.05f, 0.f})
        add(parent, BOX, Vector3(.016, .008, .1), CHAR, at + Vector3(x * s, .098, 0), Vector3(0, .5, 0));
}

void GrillFood::_steak(Node3D *parent, const Paint &meat, const Paint &fat, bool grilled) {
    constexpr Paint CHAR = "2a1308";
    add(parent, {
                    {BALL, .2, fat, {.01, .03, 0}, 14, {1.2, .17, .85}},
                    {BALL, .19, meat, {0, .038, 0}, 14, {1.15, .17, .8}},
                });
    if (!grilled) {
        add(parent, {
                        {BALL, .03, fat, {-.08, .068, -.03}, 5, {1.6, .15, .6}},
                        {BALL, .03, fat, {0, .068, .03}, 5, {1.6, .15, .6}},
                        {BALL, .03, fat, {.08, .068, -.03}, 5, {1.6, .15, .6}},
                    });
        return;
    }
    add(parent, {
                    {BOX, {.025, .006, .2}, CHAR, {-.127, .068, .037}, {0, .55, 0}},
                    {BOX, {.025, .006, .3}, CHAR, {-.05, .072, 0}, {0, .55, 0}},
                    {BOX, {.025, .006, .3}, CHAR, {.05, .072, 0}, {0, .55, 0}},
                    {BOX, {.025, .006, .2}, CHAR, {.127, .068, -.037}, {0, .55, 0}},
                    {BALL, .035, HERBS, {.08, .08, .05}, 5, {1.5, .3, .6}},
                    {BALL, .025, "fff3c4", {-.07, .08, -.06}, 5, {1.2, .4, 1}}, // butter
                });
}

void GrillFood::_patty(Node3D *parent, const Paint &color, bool grilled) {
    add(parent, CYL, Vector3(.13, .135, .06), color, Vector3(0, .03, 0), 14);
    const Color fleck = grilled ? times(color, .75f) : lighter(color, .12f);
    ring(6, [&](int, float angle) {
        add(parent, BALL, .02f, fleck, around(.08f, .3f + angle, .062f), 4, Vector3(1.2, .4, 1));
    });
    if (grilled) add(parent, CYL, Vector3(.136, .136, .012), times(color, .6f), Vector3(0, .004, 0), 14);
}

static void add_melted_cheese(Node3D *parent) {
    add(parent, BOX, Vector3(.24, .012, .24), CHEESE, Vector3(0, .075, 0), Vector3(0, .5, 0));
    ring(4, [&](int, float angle) {
        add(parent, BALL, .03f, CHEESE, around(.15f, .5f + angle, .06f), 5, Vector3(1, .6, 1));
    });
}

static Node3D *piece(const String &dish, bool grilled) {
    Node3D *root = memnew(Node3D);
    if (dish == "grilled_fish") {
        GrillFood::_fish(root, Color(grilled ? "c9853d" : "7fa7c2"), grilled);
    } else if (dish == "grilled_chicken") {
        const Color meat(grilled ? "c06a28" : "f0b9a0");
        GrillFood::_drumstick(root, Vector3(0, 0, -.07), meat, grilled, false);
        GrillFood::_drumstick(root, Vector3(0, 0, .07), meat, grilled, true);
    } else if (dish == "steak") {
        GrillFood::_steak(root, Color(grilled ? "6b3518" : "b3262a"), Color(grilled ? "d9a066" : "f3e1d0"), grilled);
    } else if (dish == "burger") {
        GrillFood::_patty(root, Color(grilled ? "5d3418" : "b8483f"), grilled);
        if (grilled) add_melted_cheese(root);
    }
    return root;
}

Node3D *GrillFood::raw_piece(const String &dish) { return piece(dish, false); }
Node3D *GrillFood::done_piece(const String &dish) { return piece(dish, true); }

static Node3D *whole_burger() {
    Node3D *root = model({
        {CYL, {.12, .13, .05}, "d99a55", {0, .025, 0}, 14},
        {CYL, {.14, .14, .018}, "7cb342", {0, .058, 0}, 10},
        {CYL, {.125, .125, .045}, "5d3418", {0, .09, 0}, 14},
        {BOX, {.21, .012, .21}, CHEESE, {0, .118, 0}, {0, .5, 0}},
        {CYL, {.11, .11, .016}, "e53935", {0, .132, 0}, 12},
        {BALL, .13, "e0a35a", {0, .15, 0}, 14, {1, .6, 1}},
    });
    ring(6, [&](int, float angle) {
        add(root, BALL, .012f, "fff8e1", around(.07f, angle, .225f), 4, Vector3(1.3, .6, .8));
    });
    Models::_fries(root, Vector3(.17, 0, .05), .6f);
    return root;
}

Node3D *GrillFood::plated(const String &dish) {
    if (dish == "burger") return whole_burger();
    Node3D *root = memnew(Node3D), *piece = done_piece(dish);
    piece->set_scale(Vector3(.7, .7, .7));
    root->add_child(piece);
    if (dish == "steak") {
        piece->set_position(Vector3(-.04, 0, 0));
        Models::_fries(root, Vector3(.12, 0, .04), .6f);
    }
    return root;
}

void GrillFood::_bind_methods() {
    ClassDB::bind_static_method("GrillFood", D_METHOD("raw_piece", "d"), &GrillFood::raw_piece);
    ClassDB::bind_static_method("GrillFood", D_METHOD("done_piece", "d"), &GrillFood::done_piece);
    ClassDB::bind_static_method("GrillFood", D_METHOD("plated", "d"), &GrillFood::plated);
}

#define DISH(dish)                                                                                                     \
    {"grill_" dish "_raw", [] { return GrillFood::raw_piece(dish); }},                                                 \
        {"grill_" dish "_done", [] { return GrillFood::done_piece(dish); }}, {                                         \
        "grill_" dish "_plated", [] { return GrillFood::plated(dish); }                                                \
    }

static const ViewerRow rows[] = {DISH("grilled_fish"), DISH("grilled_chicken"), DISH("steak"), DISH("burger")};
static ViewerTable viewer(rows);
