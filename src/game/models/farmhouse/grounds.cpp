// Yard, kennel and vegetable bed around the house.

#include "src/game/buildings.h"
#include "src/game/farmhouse_model.h"
#include "src/game/models/kit/parts.h"

using namespace parts;

// clang-format off

static void add_flower_bed(Node3D *root, float x, const Paint &edging, int first_bloom) {
    constexpr Paint BLOOMS[] = {"e53935", "ffeb3b", "ec407a", "ffffff", "ab47bc", "ff9800"};
    add(root, {
        {BOX, {2.1, .08, .5}, "6b4226", {x, .04, 3.4}},
        {BOX, {2.16, .1, .06}, edging, {x, .05, 3.67}},
    });
    for (int i = 0; i < 4; i++) {
        const float bush = x - .78f + .52f * float(i);
        const bool small = i % 2;
        add(root, {
            {BALL, small ? .15f : .2f, small ? "66bb6a" : "43a047", {bush, .15, 3.36}, 7, {1.1, .85, 1}},
            {BALL, .06, BLOOMS[(first_bloom + i) % 6], {bush + .06f, small ? .25f : .3f, 3.46}, 5},
        });
    }
}

void FarmhouseModel::_yard(Node3D *root) {
    constexpr Paint MAILBOX = "3f6e9a", FLAG = "e53935";
    add(root, { // path
        {CYL, {.2, .22, .05}, STONE(), {-.18, .025, 3.76}, 7, {}, {1.25, 1, .85}},
        {CYL, {.15, .17, .05}, lighter(STONE(), .08f), {.24, .025, 3.8}, 7, {0, .9, 0}, {1.25, 1, .85}},
    });
    add_flower_bed(root, -1.8f, STONE(), 0);
    add_flower_bed(root, 1.8f, STONE(), 3);
    add(root, {
        {BOX, {.09, .95, .09}, "8d6e63", {3.45, .47, 3.55}},
        {BOX, {.12, .05, .4}, "6d4c41", {3.45, .95, 3.55}},
        {BOX, {.24, .16, .44}, MAILBOX, {3.45, 1.05, 3.55}},
        {CYL, {.12, .12, .44}, MAILBOX, {3.45, 1.13, 3.55}, 10, {QUARTER, 0, 0}},
        {BOX, {.22, .24, .02}, "2e5276", {3.45, 1.08, 3.775}},
        {BOX, {.025, .24, .04}, FLAG, {3.59, 1.2, 3.47}},
        {BOX, {.025, .08, .12}, FLAG, {3.59, 1.28, 3.53}},
        {BOX, {.01, .06, .2}, TRIM(), {3.325, 1.06, 3.55}},
    });
}

void FarmhouseModel::_kennel(Node3D *root) {
    constexpr Paint WOOD = "b07a48", DOORWAY = "2b1d16";
    add(root, {
        {CYL, {.85, .9, .02}, "c2a676", {-3.9, .01, 1.1}, 10, {}, {1, 1, 1.45}}, // bare ground
        {BOX, {1.08, .1, .98}, darker(WOOD, .3f), {-4.05, .05, -.35}},
        {BOX, {1, .7, .9}, WOOD, {-4.05, .45, -.35}},
    });
    for (int i = 0; i < 4; i++)
        add(root, BOX, Vector3(.025, .7, .02), darker(WOOD, .25f), Vector3(-4.44f + .26f * float(i), .45, .105));
    for (float x : {-4.55f, -3.55f}) add(root, BOX, Vector3(.08, .72, .08), darker(WOOD, .15f), Vector3(x, .45, .1));
    Buildings::gable(_pivot(root, Vector3(-4.05, .8, -.35), QUARTER), Vector3(), .9f, 1, .7f, "a33b2b", WOOD, 2,
                     .1f);
    add(root, {
        {BOX, {.44, .42, .03}, DOORWAY, {-4.05, .31, .11}},
        {CYL, {.22, .22, .03}, DOORWAY, {-4.05, .52, .11}, 10, {QUARTER, 0, 0}},
        {CYL, {.27, .27, .02}, lighter(WOOD, .2f), {-4.05, .52, .102}, 10, {QUARTER, 0, 0}},
        {BOX, {.2, .05, .03}, TRIM(), {-4.05, .95, .15}}, // a bone as a sign
        {BALL, .032, TRIM(), {-4.15, .925, .15}, 5},
        {BALL, .032, TRIM(), {-4.15, .975, .15}, 5},
        {BALL, .032, TRIM(), {-3.95, .925, .15}, 5},
        {BALL, .032, TRIM(), {-3.95, .975, .15}, 5},
        {CYL, {.14, .11, .08}, "e53935", {-3.43, .04, .35}, 10}, // food and water
        {CYL, {.11, .11, .02}, "8d5a35", {-3.43, .08, .35}, 10},
        {CYL, {.14, .11, .08}, "1e88e5", {-3.43, .04, .67}, 10},
        {CYL, {.11, .11, .02}, "4fc3f7", {-3.43, .08, .67}, 10},
        {BOX, {.22, .04, .05}, TRIM(), {-4.4, .03, .8}, {0, .6, 0}}, // a bone to chew
    });
    for (float s : SIDES)
        add(root, BALL, .035f, TRIM(), Vector3(-4.4, .03, .8) + Vector3(std::cos(.6f), 0, -std::sin(.6f)) * (s * .11f),
            5);
    add(root, {
        {BALL, .45, "4c8f3f", {-4.42, .35, -1.3}, 8, {1.1, .85, 1}},
        {BALL, .32, "5aa34a", {-3.95, .28, -1.45}, 8, {1.1, .85, 1}},
    });
}

static void add_sunflower(Node3D *root, float x, float z, float height) {
    add(root, {
        {CYL, {.025, .03, height}, "558b2f", {x, height / 2, z}, 5},
        {CYL, {.17, .17, .04}, "fdd835", {x, height, z + .03f}, 10, {1, 0, 0}},
        {CYL, {.08, .08, .05}, "5d4037", {x, height + .01f, z + .045f}, 8, {1, 0, 0}},
    });
}

void FarmhouseModel::_garden(Node3D *root) {
    add(root, {
        {BOX, {1.4, .2, 1.5}, "8d6e63", {4.05, .1, .95}},
        {BOX, {1.26, .06, 1.36}, "5d3a22", {4.05, .19, .95}},
    });
    for (int i = 0; i < 3; i++) { // cabbages and carrots
        const float x = 3.65f + .4f * float(i);
        add(root, {
            {BALL, .15, i == 1 ? "7cb342" : "9ccc65", {x, .27, .6}, 7, {1, .75, 1}},
            {CYL, {0, .04, .22}, "66bb6a", {x - .06f, .33, 1.3}, 5},
            {CYL, {0, .04, .22}, "66bb6a", {x + .06f, .33, 1.3}, 5},
            {BALL, .04, "ff8f00", {x, .23, 1.36}, 5},
        });
    }
    add_sunflower(root, 3.6f, -.6f, 1.1f);
    add_sunflower(root, 4.05f, -.8f, 1.35f);
    add_sunflower(root, 4.5f, -.6f, 1.1f);
    add(root, { // watering can
        {CYL, {.11, .12, .22}, "4db6ac", {3.1, .11, 2}, 8},
        {CYL, {.02, .03, .26}, "4db6ac", {3.25, .17, 2}, 6, {0, 0, -.9}},
        {BOX, {.03, .12, .03}, "26a69a", {3.05, .27, 2}},
    });
    for (int i = 0; i < 7; i++) { // fence
        const float x = 3.3f + .25f * float(i);
        add(root, {
            {BOX, {.07, .42, .04}, TRIM(), {x, .21, 1.95}},
            {BOX, {.05, .05, .045}, TRIM(), {x, .42, 1.95}, {0, 0, PI / 4}},
        });
    }
    add(root, BOX, Vector3(1.55, .05, .03), darker(TRIM(), .06f), Vector3(4.05, .3, 1.93));
}
