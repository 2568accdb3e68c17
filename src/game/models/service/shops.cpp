#include "src/game/service_models.h"

#include "src/game/buildings.h"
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

// ---- carpenter: closed on the left, open under the beam on the right

static constexpr Paint PLANK = "c8945a", POST = "5a3a22", BENCH = "b07a45", CUT = "dcb47e";

static void add_workshop(Node3D *root, Node3D *glow) {
    add(root, {
        {BOX, {3.6, .12, 2.85}, "a39a8c", {-.35, .06, -.22}}, // pad
        {BOX, {3.62, .03, .05}, "8c8376", {-.35, .12, 1.2}},
        {BOX, {3.3, 1.7, .12}, PLANK, {-.35, .97, -1.44}}, // walls
        {BOX, {.12, 1.7, 2.3}, PLANK, {-1.94, .97, -.35}},
        {BOX, {.12, 1.7, 2.3}, PLANK, {1.24, .97, -.35}},
        {BOX, {1, 1.7, .12}, PLANK, {-1.5, .97, .74}},
        {BOX, {3.06, 1.7, .02}, times(PLANK, .55), {-.35, .97, -1.37}}, // their shaded inner faces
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
        {BOX, {.95, .04, .2}, "e2b77e", {-.05, .92, .35}, {0, .08, 0}}, // being planed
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

// A blade that widens to its heel, nine teeth below.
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

// ---- electrician

static constexpr Paint BRICK = "a9573f", CONCRETE = "b9bcbe", HAZARD = "f9c80e", BLACK = "222222", PORCELAIN = "7fbf9a";

static void add_depot(Node3D *root) {
    add(root, {
        {BOX, {3.02, .3, 2.32}, times(CONCRETE, .82), {-.55, .15, -.45}},
        {BOX, {2.9, 1.75, 2.2}, BRICK, {-.55, 1.175, -.45}},
    });
    for (int k = 0; k < 8; k++) { // mortar
        const float y = .45f + .2f * float(k);
        add(root, {
            {BOX, {2.91, .022, .02}, lighter(BRICK, .3), {-.55, y, .655}},
            {BOX, {.02, .022, 2.21}, lighter(BRICK, .3), {.905, y, -.45}},
        });
    }
    for (int i = 0; i < 10; i++)
        add(root, BOX, Vector3(.22, .13, .025), times(BRICK, i % 2 ? .8f : .85f),
            Vector3(-1.85f + std::fmod(.77f * float(i), 2.6f), .55f + .2f * float(i % 7), .656));
    add(root, {
        {BOX, {.18, 2.05, .18}, CONCRETE, {-2, 1.025, .65}},
        {BOX, {.18, 2.05, .18}, CONCRETE, {.9, 1.025, .65}},
        {BOX, {3.1, .14, 2.4}, "8e9396", {-.55, 2.12, -.45}}, // roof
        {BOX, {3.1, .1, .08}, CONCRETE, {-.55, 2.24, -1.61}},
        {BOX, {.08, .1, 2.4}, CONCRETE, {-2.06, 2.24, -.45}},
        {BOX, {3.14, .2, .04}, HAZARD, {-.55, 2.11, .77}},
    });
    for (int i = 0; i < 13; i++)
        add(root, BOX, Vector3(.07, .19, .045), BLACK, Vector3(-1.95f + .233f * float(i), 2.11, .774),
            Vector3(0, 0, .6));
    add(root, BOX, Vector3(.04, .2, 2.44), HAZARD, Vector3(1.02, 2.11, -.45));
    for (int i = 0; i < 9; i++)
        add(root, BOX, Vector3(.045, .19, .07), BLACK, Vector3(1.024, 2.11, -1.5f + .26f * float(i)),
            Vector3(.6, 0, 0));
    add(root, {
        {BOX, {.7, .4, .5}, "d5d9db", {-1.3, 2.39, -.85}}, // cooling, with its fan
        {CYL, {.17, .17, .02}, "37474f", {-1.3, 2.6, -.85}, 12},
        {CYL, {.06, .06, .45}, "90a4ae", {.35, 2.35, -1.05}, 8}, // vent
        {CYL, {.09, .09, .05}, "78909c", {.35, 2.59, -1.05}, 8},
        {BOX, {.06, .5, .06}, "37474f", {-.65, 2.35, .29}}, // emblem
        {BOX, {.06, .5, .06}, "37474f", {-.15, 2.35, .29}},
        {DISC, {.46, .05}, HAZARD, {-.4, 2.77, .32}, 18},
        {DISC, {.4, .06}, BLACK, {-.4, 2.77, .35}, 18},
    });
    ServiceModels::_shape(ServiceModels::BOLT(), .06f, HAZARD, Vector3(-.4, 2.77, .39), root, .72f);
}

// A yellow triangle with a bolt, its point up.
static void add_warning(Node3D *root, const Vector3 &at, float size, float bolt) {
    const float foot = .04f - size;
    const Array triangle = Array::make(Vector2(0, size), Vector2(-size, foot), Vector2(size, foot));
    ServiceModels::_shape(triangle, .02f, HAZARD, at, root, 1);
    ServiceModels::_shape(ServiceModels::BOLT(), .02f, BLACK, at + Vector3(0, -.02, .01), root, bolt);
}

static void add_depot_front(Node3D *root, Node3D *glow) {
    add(root, BOX, Vector3(1.15, .5, .02), "2b2b2b", Vector3(.25, .25, .69)); // under the raised door
    ServiceModels::_lit(glow, Vector3(1.11, .46, .004), Vector3(.25, .25, .703));
    add(root, {
        {DISC, {.14, .1}, "e64a19", {0, .14, .6}, 10}, // cable
        {BOX, {1.15, .95, .04}, "8f979c", {.25, .975, .71}},
    });
    for (int k = 0; k < 7; k++) // slats
        add(root, BOX, Vector3(1.15, .025, .02), "6f777c", Vector3(.25, .55f + .13f * float(k), .735));
    add(root, BOX, Vector3(1.45, .2, .18), "5f6a70", Vector3(.25, 1.55, .74));
    for (float s : SIDES) { // guides
        const float x = .25f + .645f * s;
        add(root, BOX, Vector3(.12, 1.45, .1), HAZARD, Vector3(x, .725, .7));
        for (int k = 0; k < 4; k++)
            add(root, BOX, Vector3(.125, .05, .105), BLACK, Vector3(x, .2f + .34f * float(k), .7),
                Vector3(0, 0, .5f * s));
    }
    add(root, {
        {BOX, {1.5, .04, .5}, CONCRETE, {.25, .02, .95}},
        {BOX, {.66, 1.15, .05}, "37474f", {-.8, .875, .675}}, // side door
        {BOX, {.56, 1.06, .05}, "5c6b73", {-.8, .83, .7}},
        {BALL, .035, "cfd8dc", {-.6, .85, .74}, 6},
    });
    add_warning(root, Vector3(-.8, 1.1, .73), .13f, .16f);
    add(root, {
        {BOX, {.7, .3, .32}, times(CONCRETE, .92), {-.8, .15, .85}}, // step
        {BOX, {.05, .05, .16}, BLACK, {-.8, 1.55, .75}}, // lamp
        {CYL, {.08, .06, .1}, "37474f", {-.8, 1.5, .83}, 8},
    });
    ServiceModels::_lit_ball(glow, .055f, Vector3(-.8, 1.44, .83));
    ServiceModels::_window(root, glow, "cfd3d6", Vector3(-1.62, 1.12, .65), .48f, .48f);
    for (float x : {-1.74f, -1.62f, -1.5f}) add(root, BOX, Vector3(.02, .5, .02), "37474f", Vector3(x, 1.12, .75));
    add(root, BOX, Vector3(2.7, .3, .04), BLACK, Vector3(-.45, 1.82, .69));
    ServiceModels::_sign("ELECTRICIAN", .2f, HAZARD, Vector3(-.45, 1.78, .715), root); // clear of the fascia
}

static void add_mains(Node3D *root) {
    constexpr Paint POLE = "6d5844";
    add(root, {
        {CYL, {.06, .085, 3.3}, POLE, {1.8, 1.65, -1.25}, 8},
        {BOX, {.1, .09, .95}, times(POLE, .85), {1.8, 3, -1.25}},
    });
    const Vector3 INSULATORS[] = {{1.8, 3.06, -1.63}, {1.8, 3.32, -1.25}, {1.8, 3.06, -.87}};
    for (const Vector3 &at : INSULATORS)
        add(root, {
            {CYL, {.035, .05, .08}, PORCELAIN, at, 8},
            {CYL, {.045, .045, .03}, lighter(PORCELAIN, .2), at + Vector3(0, .05, 0), 8},
        });
    add(root, {
        {CYL, {.15, .15, .42}, "90a4ae", {2.04, 2.45, -1.25}, 10}, // transformer
        {CYL, {.16, .16, .04}, "78909c", {2.04, 2.68, -1.25}, 10},
        {BOX, {.2, .06, .06}, "546e7a", {1.9, 2.45, -1.25}},
        {CYL, {.02, .03, .1}, PORCELAIN, {1.98, 2.75, -1.25}, 6},
        {CYL, {.02, .03, .1}, PORCELAIN, {2.1, 2.75, -1.25}, 6},
    });
    for (int i = 0; i < 3; i++) { // to the house
        const float z = -1.05f + .3f * float(i);
        add(root, {
            {BOX, {.24, .04, .04}, "546e7a", {.96, 1.7, z}},
            {CYL, {.03, .04, .07}, PORCELAIN, {1.02, 1.75, z}, 6},
        });
        ServiceModels::_wire(root, INSULATORS[i] + Vector3(0, .07, 0), Vector3(1.02, 1.79, z), .22f, "1c1c1c", .012f);
    }
    constexpr Paint CABINET = "5f7d6e";
    add(root, {
        {ROD, {.96, 1.65, -.75}, {.96, 1.15, -.75}, .025, "78909c", 6}, // meter
        {BOX, {.08, .42, .32}, "cfd8dc", {.95, .95, -.75}},
        {CYL, {.07, .07, .02}, "fafafa", {1, 1, -.75}, 10, {0, 0, QUARTER}},
        {BOX, {.85, .08, .75}, CONCRETE, {1.75, .04, -.1}}, // switch cabinet
        {BOX, {.62, .72, .52}, CABINET, {1.75, .44, -.1}},
        {BOX, {.68, .05, .58}, times(CABINET, .8), {1.75, .82, -.1}},
    });
    for (int k = 0; k < 5; k++)
        add(root, BOX, Vector3(.06, .52, .03), times(CABINET, .88), Vector3(2.08, .44, -.3f + .1f * float(k)));
    add_warning(root, Vector3(1.75, .5, .17), .12f, .14f);
    add(root, {
        {ROD, {1.75, .84, -.25}, {1.89, .84, -1.2}, .03, "37474f", 6},
        {ROD, {1.89, .82, -1.2}, {1.89, 2.25, -1.2}, .03, "37474f", 6},
    });
}

void ServiceModels::_drum(Node3D *parent, const Vector3 &pos, float radius, const Color &color) {
    constexpr Paint WOOD = "b5874f";
    const Vector3 lying(0, 0, QUARTER), centre = pos + Vector3(0, radius, 0);
    const Vector3 flange(.6f * radius, 0, 0), hub(.6f * radius + .03f, 0, 0);
    add(parent, {
        {CYL, {radius, radius, .05}, WOOD, centre - flange, 14, lying},
        {CYL, {radius, radius, .05}, WOOD, centre + flange, 14, lying},
        {CYL, {.72f * radius, .72f * radius, 1.15f * radius}, color, centre, 14, lying},
        {CYL, {.18f * radius, .18f * radius, .02}, times(WOOD, .6), centre - hub, 8, lying},
        {CYL, {.18f * radius, .18f * radius, .02}, times(WOOD, .6), centre + hub, 8, lying},
    });
}

Node3D *ServiceModels::_electric() {
    Node3D *root = memnew(Node3D);
    Node3D *glow = _glow_root(root);
    add_depot(root);
    add_depot_front(root, glow);
    add_mains(root);
    for (float x : {1.45f, 2.05f})
        add(root, {
            {CYL, {.07, .07, .55}, HAZARD, {x, .275, .62}, 10}, // bollard
            {CYL, {.072, .072, .07}, BLACK, {x, .2, .62}, 10},
            {CYL, {.072, .072, .07}, BLACK, {x, .4, .62}, 10},
            {BALL, .07, HAZARD, {x, .55, .62}, 8, {1, .5, 1}},
        });
    _drum(root, Vector3(-1.55, 0, 1.15), .34f, "d84315");
    _drum(root, Vector3(-.92, 0, 1.35), .24f, "1565c0");
    add(root, {
        {ROD, {-1.55, .2, 1.4}, {-1.3, .03, 1.55}, .025, "d84315", 6}, // loose end
        {ROD, {-1.3, .03, 1.55}, {-.95, .03, 1.62}, .025, "d84315", 6},
        {ROD, {-.95, .03, 1.62}, {-.7, .03, 1.5}, .025, "d84315", 6},
    });
    return root;
}

// ---- vet

static constexpr Paint TEAL = "2a9d8f", WHITE = "f3f5f4", ROOF = "2f7f86", GREEN = "2fbf5b";
static constexpr Paint STRAW[] = {"e9c86a", "d9b450", "f0d27c"};

static void add_clinic(Node3D *root, Node3D *glow) {
    add(root, {
        {BOX, {2.9, 1.78, 2.2}, WHITE, {-.55, .89, -.45}},
        {BOX, {2.94, .28, 2.24}, times(TEAL, .8), {-.55, .14, -.45}},
        {BOX, {2.95, .08, 2.25}, TEAL, {-.55, 1.72, -.45}},
        {BOX, {.14, 1.78, .14}, "e3e8e7", {-2, .89, .65}},
        {BOX, {.14, 1.78, .14}, "e3e8e7", {.9, .89, .65}},
        {BOX, {.02, .02, 2.2}, "dfe5e4", {.905, .6, -.45}}, // grooves
        {BOX, {.02, .02, 2.2}, "dfe5e4", {.905, .95, -.45}},
        {BOX, {.02, .02, 2.2}, "dfe5e4", {.905, 1.3, -.45}},
    });
    Buildings::gable(root, Vector3(-.55, 1.78, -.45), 2.9f, 2.2f, .5f, ROOF, WHITE, 4, .2f);
    add(root, BOX, Vector3(.9, 1.24, .05), TEAL, Vector3(-.4, .62, .675));
    for (float s : SIDES) { // door leaves
        const float x = -.4f + .2f * s;
        add(root, BOX, Vector3(.37, 1.1, .04), ServiceModels::GLASS(), Vector3(x, .6, .695));
        ServiceModels::_lit(glow, Vector3(.35, 1.08, .004), Vector3(x, .6, .717));
        add(root, BOX, Vector3(.24, .03, .03), "cfd8dc", Vector3(x - .02f * s, .62, .74));
    }
    add(root, BOX, Vector3(.04, 1.1, .05), TEAL, Vector3(-.4, .6, .71));
    ServiceModels::_paw(root, Vector3(-.2, .92, .725), .045f, "ffffff", .01f);
    add(root, {
        {BOX, {1.2, .06, .42}, "cfd8dc", {-.4, .03, .85}},
        {BOX, {.8, .015, .3}, times(TEAL, .7), {-.4, .065, .89}},
    });
    for (int i = 0; i < 6; i++) { // awning
        const float x = -.925f + .21f * float(i);
        const Paint stripe = i % 2 ? "fafafa" : TEAL;
        add(root, {
            {BOX, {.215, .05, .5}, stripe, {x, 1.4, .89}, {.42, 0, 0}},
            {BOX, {.215, .12, .03}, stripe, {x, 1.25, 1.12}},
        });
    }
    for (float x : {-1.58f, .62f}) {
        ServiceModels::_window(root, glow, TEAL, Vector3(x, .98, .65), .6f, .52f);
        add(root, BOX, Vector3(.66, .12, .14), times(TEAL, .85), Vector3(x, .58, .74));
        for (int j = 0; j < 4; j++) {
            const float bush = x - .22f + .145f * float(j);
            add(root, {
                {BALL, .065, j % 2 ? "4caf50" : "388e3c", {bush, .67, .75}, 6, {1.1, .9, 1}},
                {BALL, .035, j % 2 ? "ffffff" : "f8bbd0", {bush + .02f, .71, .8}, 5},
            });
        }
    }
    for (float x : {-1.0f, .2f}) {
        add(root, {
            {BOX, {.08, .14, .04}, times(TEAL, .7), {x, 1.18, .71}}, // lamp
            {BALL, .055, "fff8e1", {x, 1.18, .77}, 8, {1, 1.2, 1}},
        });
        ServiceModels::_lit_ball(glow, .065f, Vector3(x, 1.18, .775));
    }
}

static void add_clinic_signs(Node3D *root) {
    Node3D *board = ServiceModels::_roof_board(root, Vector3(-.85, 2.04, .79), 2.15f, "ffffff", TEAL, "VET CLINIC",
                                               times(TEAL, .9), .24f);
    for (float s : SIDES) ServiceModels::_paw(board, Vector3(.9f * s, 0, 0), .05f, TEAL, .02f);
    add(root, {
        {BOX, {.06, .52, .06}, "90a4ae", {.25, 2.56, -.46}},
        {BOX, {.06, .52, .06}, "90a4ae", {.61, 2.56, -.46}},
        {DISC, {.4, .05}, times(GREEN, .75), {.43, 2.98, -.43}, 18},
        {DISC, {.35, .06}, "ffffff", {.43, 2.98, -.4}, 18},
    });
    ServiceModels::_cross(root, Vector3(.43, 2.98, -.36), .5f, GREEN, .05f);
}

static void add_dog_run(Node3D *root) {
    constexpr Paint FENCE = "fafafa";
    add(root, {
        {BOX, {1.07, .02, 1.9}, "cdb98a", {1.585, .01, -.4}},
        {BOX, {.07, .58, .07}, FENCE, {1.05, .29, .55}},
        {BOX, {.07, .58, .07}, FENCE, {1.585, .29, .55}},
        {BOX, {.07, .58, .07}, FENCE, {2.12, .29, .55}},
        {BOX, {.07, .92, .07}, FENCE, {2.12, .46, -.4}}, // two carry the shelter
        {BOX, {.07, .92, .07}, FENCE, {2.12, .46, -1.35}},
        {BOX, {.07, .58, .07}, FENCE, {1.585, .29, -1.35}},
    });
    for (float y : {.22f, .46f})
        add(root, {
            {BOX, {1.07, .05, .04}, FENCE, {1.585, y, .55}},
            {BOX, {.04, .05, 1.9}, FENCE, {2.12, y, -.4}},
            {BOX, {1.07, .05, .04}, FENCE, {1.585, y, -1.35}},
        });
    add(root, {
        {BOX, {1.37, .05, 1.15}, ROOF, {1.56, 1.05, -.88}, {0, 0, -.22}},
        {BOX, {.06, .06, 1.1}, times(ROOF, .7), {2.15, .88, -.88}},
    });
    for (float z : {-1.0f, -.7f})
        for (int i = 0; i < 3; i++)
            add(root, BALL, .18f, STRAW[i], Vector3(1.5f + .2f * float(i), .06, z), 8, Vector3(1.2, .35, 1));
    for (int i = 0; i < 4; i++)
        add(root, BOX, Vector3(.22, .015, .015), times(STRAW[i % 3], .9),
            Vector3(1.4f + .15f * float(i), .12, i % 2 ? -.63f : -.55f), Vector3(0, .6f * float(i), 0));
    add(root, {
        {CYL, {.12, .09, .07}, TEAL, {1.55, .035, .15}, 12}, // water bowl
        {CYL, {.1, .1, .01}, "81d4fa", {1.55, .07, .15}, 12},
    });
    constexpr Paint BONE = "fffde7";
    add(frame(root, Vector3(1.85, .04, -.15), Vector3(0, .5, 0)), {
        {CAPSULE, {.025, .22}, BONE, {0, 0, 0}, {0, 0, QUARTER}},
        {BALL, .035, BONE, {-.1, 0, -.025}, 6},
        {BALL, .035, BONE, {-.1, 0, .025}, 6},
        {BALL, .035, BONE, {.1, 0, -.025}, 6},
        {BALL, .035, BONE, {.1, 0, .025}, 6},
    });
}

static void add_pet_carrier(Node3D *root) {
    Node3D *carrier = frame(root, Vector3(-1.55, 0, 1.2), Vector3(0, .35, 0));
    add(carrier, {
        {BOX, {.52, .2, .38}, "dfe3e6", {0, .1, 0}},
        {BOX, {.52, .14, .38}, TEAL, {0, .27, 0}},
        {BALL, .19, TEAL, {0, .33, 0}, 10, {1.3, .35, .95}},
        {BOX, {.24, .05, .05}, "37474f", {0, .42, 0}}, // handle
        {BOX, {.03, .06, .04}, "37474f", {-.1, .39, 0}},
        {BOX, {.03, .06, .04}, "37474f", {.1, .39, 0}},
        {BOX, {.3, .24, .02}, "455a64", {0, .2, .195}}, // door
        {BOX, {.018, .2, .02}, "b0bec5", {-.09, .2, .21}},
        {BOX, {.018, .2, .02}, "b0bec5", {-.03, .2, .21}},
        {BOX, {.018, .2, .02}, "b0bec5", {.03, .2, .21}},
        {BOX, {.018, .2, .02}, "b0bec5", {.09, .2, .21}},
    });
}

Node3D *ServiceModels::_vet() {
    Node3D *root = memnew(Node3D);
    add_clinic(root, _glow_root(root));
    add_clinic_signs(root);
    add_dog_run(root);
    add_pet_carrier(root);
    for (float x : {-1.15f, .35f})
        add(root, {
            {CYL, {.12, .1, .2}, times(TEAL, .75), {x, .1, 1.03}, 10},
            {BALL, .17, "43a047", {x, .32, 1.03}, 10, {1, 1.05, 1}},
        });
    return root;
}

// One mesh, but for what is lit at night.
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
