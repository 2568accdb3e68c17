// The electrician's depot.

#include "src/game/service_models.h"

#include "src/game/buildings.h"
#include "src/game/models/kit/parts.h"

using namespace parts;

// clang-format off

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
        {BOX, {.7, .4, .5}, "d5d9db", {-1.3, 2.39, -.85}}, // air conditioner with its fan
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
    add(root, BOX, Vector3(1.15, .5, .02), "2b2b2b", Vector3(.25, .25, .69)); // dark opening under the raised door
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
    ServiceModels::_sign("ELECTRICIAN", .2f, HAZARD, Vector3(-.45, 1.78, .715), root); // in front of the fascia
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
    for (int i = 0; i < 3; i++) { // wires to the house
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

void ServiceModels::_drum(Node3D *parent, const Vector3 &pos, float radius, const Paint &color) {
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
        {ROD, {-1.55, .2, 1.4}, {-1.3, .03, 1.55}, .025, "d84315", 6}, // the cable's loose end
        {ROD, {-1.3, .03, 1.55}, {-.95, .03, 1.62}, .025, "d84315", 6},
        {ROD, {-.95, .03, 1.62}, {-.7, .03, 1.5}, .025, "d84315", 6},
    });
    return root;
}
