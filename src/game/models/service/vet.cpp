// The vet's clinic and its dog run.

#include "src/game/service_models.h"

#include "src/game/buildings.h"
#include "src/game/models/kit/parts.h"

using namespace parts;

// clang-format off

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
        {BOX, {.07, .92, .07}, FENCE, {2.12, .46, -.4}}, // two taller posts that carry the shelter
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
