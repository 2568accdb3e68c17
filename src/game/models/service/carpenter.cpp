// The carpenter's shop: closed on the left, open under the beam on the right.

#include "src/game/service_models.h"

#include "src/game/buildings.h"
#include "src/game/models/kit/parts.h"

using namespace parts;

// clang-format off

static constexpr Paint PLANK = "c8945a", POST = "5a3a22", BENCH = "b07a45", CUT = "dcb47e";

static void add_workshop(Node3D *root, Node3D *glow) {
    add(root, {
        {BOX, {3.6, .12, 2.85}, "a39a8c", {-.35, .06, -.22}}, // pad
        {BOX, {3.62, .03, .05}, "8c8376", {-.35, .12, 1.2}},
        {BOX, {3.3, 1.7, .12}, PLANK, {-.35, .97, -1.44}}, // walls
        {BOX, {.12, 1.7, 2.3}, PLANK, {-1.94, .97, -.35}},
        {BOX, {.12, 1.7, 2.3}, PLANK, {1.24, .97, -.35}},
        {BOX, {1, 1.7, .12}, PLANK, {-1.5, .97, .74}},
        {BOX, {3.06, 1.7, .02}, times(PLANK, .55), {-.35, .97, -1.37}}, // shaded inner faces of the walls
        {BOX, {.02, 1.7, 2.06}, times(PLANK, .6), {-1.87, .97, -.35}},
        {BOX, {3.06, .01, 2.18}, "8a7f70", {-.35, .125, -.35}}, // floor
        {BOX, {.04, 1.7, .02}, times(PLANK, .72), {-1.85, .97, .805}}, // battens
        {BOX, {.04, 1.7, .02}, times(PLANK, .72), {-1.52, .97, .805}},
        {BOX, {.04, 1.7, .02}, times(PLANK, .72), {-1.19, .97, .805}},
    });
    for (int k = 0; k < 7; k++)
        add(root, BOX, Vector3(.02, 1.7, .045), times(PLANK, .72), Vector3(1.305, .97, -1.33f + .33f * float(k)));
    add(root, {
        {BOX, {.16, 1.7, .16}, POST, {-1.92, .97, .78}},
        {BOX, {.16, 1.7, .16}, POST, {-1, .97, .78}},
        {BOX, {.16, 1.7, .16}, POST, {1.22, .97, .78}},
        {BOX, {3.4, .22, .2}, POST, {-.35, 1.71, .8}}, // header beam
        {BOX, {.08, .5, .08}, POST, {-.82, 1.42, .8}, {0, 0, -.75}}, // knee braces
        {BOX, {.08, .5, .08}, POST, {1.04, 1.42, .8}, {0, 0, .75}},
    });
    ServiceModels::_window(root, glow, "efe2c8", Vector3(-1.46, 1.05, .8), .52f, .5f);
}

static void add_workbench(Node3D *root, Node3D *glow) {
    constexpr Paint STEEL = "b0bec5", GRIP = "8d3b1f";
    add(root, BOX, Vector3(1.8, .08, .55), BENCH, Vector3(.2, .86, .3));
    for (float x : {-.62f, 1.02f})
        for (float z : {.1f, .5f}) add(root, BOX, Vector3(.08, .74, .08), times(BENCH, .7), Vector3(x, .49, z));
    add(root, {
        {BOX, {1.7, .04, .45}, times(BENCH, .85), {.2, .32, .3}}, // shelf
        {CYL, {.08, .08, .16}, "c62828", {-.35, .42, .3}, 10}, // paint
        {CYL, {.07, .07, .14}, "1e88e5", {-.15, .41, .35}, 10},
        {BOX, {.4, .14, .26}, "8d6e63", {.55, .41, .3}},
        {BOX, {.95, .04, .2}, "e2b77e", {-.05, .92, .35}, {0, .08, 0}}, // board that is being planed
        {BOX, {.22, .07, .08}, "8d5a35", {.6, .935, .42}},
        {BALL, .035, "3e2723", {.52, .99, .42}, 6},
        {BOX, {.14, .14, .18}, "5f6a70", {.98, .97, .5}}, // vice
        {ROD, {.98, .95, .6}, {.98, .95, .72}, .012, "90a4ae", 6},
        {BOX, {1.5, .62, .03}, "a8865c", {.2, 1.38, -1.35}}, // tool board
        {BOX, {.36, .13, .02}, STEEL, {-.28, 1.45, -1.32}, {0, 0, .08}}, // saw
        {BOX, {.11, .13, .03}, GRIP, {-.04, 1.47, -1.32}},
        {BOX, {.03, .3, .03}, "a0522d", {.18, 1.33, -1.32}}, // hammer
        {BOX, {.13, .05, .035}, "546e7a", {.18, 1.49, -1.32}},
        {BOX, {.03, .3, .02}, "fbc02d", {.38, 1.38, -1.32}}, // square
        {BOX, {.18, .03, .02}, "fbc02d", {.45, 1.24, -1.32}},
        {BOX, {.03, .26, .02}, STEEL, {.66, 1.38, -1.32}, {0, 0, .2}}, // pliers
        {BOX, {.03, .26, .02}, "e53935", {.78, 1.38, -1.32}, {0, 0, -.2}},
        {BOX, {.015, .3, .015}, "263238", {.2, 1.65, .2}}, // lamp
        {CYL, {.05, .16, .1}, "2e5d3a", {.2, 1.45, .2}, 10},
        {BALL, .045, "fff5d6", {.2, 1.39, .2}, 8},
    });
    ServiceModels::_lit_ball(glow, .06f, Vector3(.2, 1.385, .2));
    for (int i = 0; i < 3; i++) // boards leaning on the left wall
        add(root, BOX, Vector3(.06, 1.25, .16), times("deb27a", 1 - .08f * float(i)),
            Vector3(-.85f + .09f * float(i), .72, -.95f + .05f * float(i)), Vector3(0, 0, .16));
}

// The outline of a saw blade that widens toward the handle, with eight teeth below.
static Array saw_outline() {
    Array outline = Array::make(Vector2(.18, .07), Vector2(-.3, .035));
    for (int k = 0; k <= 8; k++) {
        const float x = -.3f + .06f * float(k), edge = -.035f - .035f * (x + .3f) / .48f;
        outline.push_back(Vector2(x, edge));
        if (k < 8) outline.push_back(Vector2(x + .03f, edge - .03f));
    }
    return outline;
}

static void add_carpenter_signs(Node3D *root) {
    Buildings::gable(root, Vector3(-.35, 1.82, -.35), 3.3f, 2.3f, .52f, "8a4b2f", PLANK, 4, .2f);
    ServiceModels::_roof_board(root, Vector3(-.35, 2.08, .94), 2.3f, "3e2a1a", POST, "CARPENTER", "ffe3a3", .25f);
    add(root, {
        {BOX, {.06, .55, .06}, POST, {.4, 2.58, -.36}},
        {BOX, {.06, .55, .06}, POST, {.8, 2.58, -.36}},
        {DISC, {.42, .05}, POST, {.6, 3, -.32}, 18},
        {DISC, {.37, .06}, "e2b06e", {.6, 3, -.3}, 18},
    });
    Node3D *saw = frame(root, Vector3(.6, 3, -.25), Vector3(0, 0, .75));
    saw->set_scale(Vector3(1.2, 1.2, 1.2));
    ServiceModels::_shape(saw_outline(), .02f, "cfd8dc", Vector3(), saw, 1);
    add(saw, BOX, Vector3(.13, .17, .03), "8d3b1f", Vector3(.24, 0, 0));
    Node3D *hammer = frame(root, Vector3(.6, 3, -.23), Vector3(0, 0, .75)); // across the saw
    hammer->set_scale(Vector3(1.2, 1.2, 1.2));
    add(hammer, {
        {BOX, {.05, .5, .03}, "a0522d", {0, -.04, 0}},
        {BOX, {.24, .08, .04}, "455a64", {.03, .22, 0}},
        {BOX, {.06, .05, .04}, "455a64", {-.12, .2, 0}, {0, 0, .5}},
    });
}

static void add_timber_yard(Node3D *root, Node3D *glow) {
    constexpr struct { float x, y, shade; } LOGS[] = {
        {1.6, .12, .95}, {1.85, .12, 1}, {2.1, .12, 1}, {1.725, .33, .9}, {1.975, .33, .95}, {1.85, .54, 1}};
    for (const auto &log : LOGS)
        add(root, {
            {DISC, {.12, 1}, times("6d4c33", log.shade), {log.x, log.y, -.85}, 8},
            {DISC, {.1, .02}, CUT, {log.x, log.y, -.34}, 8},
        });
    add(root, {
        {BOX, {.06, .55, .06}, POST, {1.43, .27, -.3}}, // stakes
        {BOX, {.06, .55, .06}, POST, {2.27, .27, -.3}},
    });
    for (int i = 0; i < 5; i++)
        add(root, BOX, Vector3(.4, .05, .95), times("e2b77e", i % 2 ? .94f : 1),
            Vector3(i % 2 ? 1.82f : 1.8f, .05f + .065f * float(i) + (i >= 3 ? .03f : 0), .5));
    constexpr Paint LEG = "8d5a35", GRIP = "8d3b1f", DUST = "e3c48e";
    add(root, {
        {BOX, {.44, .03, .05}, POST, {1.8, .21, .15}}, // spacers in the stack
        {BOX, {.44, .03, .05}, POST, {1.8, .21, .85}},
        {BOX, {.9, .09, .1}, BENCH, {.45, .55, 1.45}}, // sawhorse
        {BOX, {.06, .6, .06}, LEG, {.09, .27, 1.37}, {-.25, 0, 0}},
        {BOX, {.06, .6, .06}, LEG, {.09, .27, 1.53}, {.25, 0, 0}},
        {BOX, {.06, .6, .06}, LEG, {.81, .27, 1.37}, {-.25, 0, 0}},
        {BOX, {.06, .6, .06}, LEG, {.81, .27, 1.53}, {.25, 0, 0}},
        {BOX, {1.35, .05, .26}, "e8c38e", {.4, .625, 1.45}, {0, .1, 0}},
        {BOX, {.38, .01, .1}, "cfd8dc", {.65, .655, 1.47}, {0, -.3, 0}}, // hand saw
        {BOX, {.1, .03, .11}, GRIP, {.88, .66, 1.4}, {0, -.3, 0}},
        {BALL, .12, DUST, {.4, 0, 1.45}, 10, {1.4, .1, 1}},
        {BALL, .12, DUST, {.7, 0, 1.58}, 10, {1.4, .1, 1}},
        {BALL, .12, DUST, {.18, 0, 1.32}, 10, {1.4, .1, 1}},
        {BALL, .12, DUST, {0, .12, .05}, 10, {1.4, .1, 1}},
        {BALL, .12, DUST, {.6, .12, -.05}, 10, {1.4, .1, 1}},
        {BOX, {.18, .05, .08}, CUT, {.9, .025, 1.2}, {0, .6, 0}},
        {BOX, {.12, .05, .08}, CUT, {-.05, .025, 1.55}, {0, -.4, 0}},
        {BOX, {.05, .05, .16}, "263238", {-1, 1.5, .92}}, // lamp on the middle post
        {CYL, {.07, .05, .12}, "263238", {-1, 1.42, 1}, 8},
    });
    ServiceModels::_lit_ball(glow, .055f, Vector3(-1, 1.36, 1));
}

Node3D *ServiceModels::_carpenter() {
    Node3D *root = memnew(Node3D);
    Node3D *glow = _glow_root(root);
    add_workshop(root, glow);
    add_workbench(root, glow);
    add_carpenter_signs(root);
    add_timber_yard(root, glow);
    return root;
}
