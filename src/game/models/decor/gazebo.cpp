#include "src/game/decor.h"
#include "src/game/models/kit/parts.h"

using namespace parts;

// clang-format off

static constexpr Paint WHITE = "fbfaf6", STONE = "e6e3da", ROOF = "5e917d", FLOOR = "c9a079";
static constexpr int FRONT = 7; // the side with the steps; side k lies between corners k and k + 1

static Vector3 corner(int k, float y) { return Decor::_ov(1.12f, k, y); }

static void add_floor(Node3D *root) {
    Decor::_oct(1.36f, 1.38f, .14f, "a9a39a", Vector3(0, .07, 0), root);
    Decor::_oct(1.28f, 1.28f, .2f, STONE, Vector3(0, .22, 0), root);
    Decor::_oct(1.25f, 1.25f, .02f, FLOOR, Vector3(0, .325, 0), root);
    for (int i = 0; i < 11; i++) { // seams between the boards, each as long as the floor is wide there
        const float z = -1 + .2f * float(i), half = MIN(1.1548494f, 1.6332037f - std::fabs(z));
        add(root, BOX, Vector3(2 * half - .08f, .004, .012), times(FLOOR, .82f), Vector3(0, .337, z));
    }
    ring(8, [&](int, float angle) {
        add(root, BOX, Vector3(.7, .1, .01), times(STONE, .75f), around_front(1.185f, angle, .22f),
            Vector3(0, angle, 0));
    });
    add(root, {
        {BOX, {.66, .21, .18}, STONE, {0, .105, 1.29}},
        {BOX, {.66, .1, .16}, STONE, {0, .05, 1.45}},
        {BOX, {.66, .01, .18}, FLOOR, {0, .215, 1.29}},
    });
}

static void add_rails(Node3D *root, int side) {
    Decor::_bar(root, corner(side, .43f), corner(side + 1, .43f), .05f, .04f, WHITE);
    Decor::_bar(root, corner(side, .9f), corner(side + 1, .9f), .08f, .04f, WHITE);
    for (int i = 1; i <= 5; i++)
        add(root, BOX, Vector3(.025, .45, .025), WHITE,
            corner(side, .665f).lerp(corner(side + 1, .665f), float(i) / 6));
}

static void add_frieze(Node3D *root, int side) {
    Decor::_bar(root, corner(side, 2.04f), corner(side + 1, 2.04f), .03f, .12f, WHITE);
    for (float t : {.25f, .5f, .75f})
        add(root, BALL, .035f, WHITE, corner(side, 1.97f).lerp(corner(side + 1, 1.97f), t), 6, Vector3(1, .8, .5));
    const Vector3 reach = (corner(side + 1, 0) - corner(side, 0)).normalized() * .25f;
    Decor::_bar(root, corner(side, 1.8f), corner(side, 2) + reach, .03f, .03f, WHITE);
    Decor::_bar(root, corner(side + 1, 1.8f), corner(side + 1, 2) - reach, .03f, .03f, WHITE);
}

static void add_roof(Node3D *root) {
    Decor::_oct(1.24f, 1.24f, .12f, WHITE, Vector3(0, 2.18, 0), root);
    Decor::_oct(.48f, 1.5f, .62f, ROOF, Vector3(0, 2.55, 0), root);
    Decor::_oct(1.52f, 1.52f, .04f, times(ROOF, .8f), Vector3(0, 2.25, 0), root);
    const auto radius = [](float y) { return 1.5f - 1.02f * (y - 2.24f) / .62f; };
    for (float y : {2.37f, 2.52f, 2.67f})
        Decor::_oct(radius(y + .03f) + .012f, radius(y - .03f) + .012f, .06f, times(ROOF, .86f), Vector3(0, y, 0),
                    root);
    for (int k = 0; k < 8; k++)
        Decor::_bar(root, Decor::_ov(1.53f, k, 2.27f), Decor::_ov(.5f, k, 2.87f), .06f, .04f, WHITE);
}

static void add_lantern(Node3D *root) {
    Decor::_oct(.36f, .36f, .24f, WHITE, Vector3(0, 2.98, 0), root);
    ring(8, [&](int, float angle) {
        add(root, BOX, Vector3(.13, .12, .02), "40514b", around_front(.335f, angle, 2.98f), Vector3(0, angle, 0));
    });
    Decor::_oct(.44f, .44f, .04f, STONE, Vector3(0, 3.12, 0), root);
    Decor::_oct(0, .52f, .46f, ROOF, Vector3(0, 3.37, 0), root);
    for (int k = 0; k < 8; k++) Decor::_bar(root, Decor::_ov(.53f, k, 3.15f), Vector3(0, 3.6, 0), .04f, .03f, WHITE);
    add(root, {
        {BALL, .07, "d4a72c", {0, 3.64, 0}, 8},
        {CYL, {0, .025, .24}, "d4a72c", {0, 3.8, 0}, 6},
    });
}

static void add_table(Node3D *root) {
    constexpr Paint BLOOMS[] = {"ff5c8a", "ffca28", "ffffff"};
    add(root, {
        {CYL, {.06, .14, .04}, STONE, {0, .36, 0}, 10},
        {CYL, {.035, .035, .66}, WHITE, {0, .7, 0}, 6},
        {CYL, {.3, .3, .04}, WHITE, {0, 1.04, 0}, 12},
        {CYL, {.04, .05, .12}, "4fa3c7", {0, 1.12, 0}, 6},
    });
    ring(3, [&](int i, float angle) { add(root, BALL, .04f, BLOOMS[i], around_front(.04f, angle, 1.22f), 6); });
}

static void add_climber(Node3D *root, int post) {
    for (int i = 0; i < 7; i++) {
        const float angle = 1.9f * float(i) + float(post);
        const Vector3 leaf = corner(post, .45f + .25f * float(i)) + around_front(.06f, angle);
        add(root, {
            {BALL, .075, i % 2 ? "3f8a3a" : "4f9a3c", leaf, 6, {1, .8, 1}},
            {BALL, .032, "e8456b", leaf + around_front(.05f, angle, .03f), 5},
        });
    }
}

Node3D *Decor::_gazebo() {
    Node3D *root = memnew(Node3D);
    add_floor(root);
    for (int k = 0; k < 8; k++)
        add(root, {
            {BOX, {.14, .12, .14}, STONE, corner(k, .39f)},
            {CYL, {.05, .05, 1.72}, WHITE, corner(k, 1.25f), 8},
            {BOX, {.14, .08, .14}, STONE, corner(k, 2.1f)},
        });
    for (int side = 0; side < 8; side++) {
        if (side != FRONT) add_rails(root, side);
        add_frieze(root, side);
    }
    add_roof(root);
    add_lantern(root);
    add_table(root);
    add_climber(root, 0); // the posts beside the steps
    add_climber(root, FRONT);
    for (float s : SIDES)
        add(root, {
            {CYL, {.11, .08, .2}, "c0673e", {s * .52f, .1, 1.38}, 8},
            {CYL, {.12, .12, .03}, "b05a33", {s * .52f, .2, 1.38}, 8},
            {BALL, .14, "3f8a3a", {s * .52f, .33, 1.38}, 8, {1, 1.1, 1}},
            {BALL, .03, "ff80ab", {s * .52f + .06f, .42, 1.46}, 5},
        });
    return root;
}
