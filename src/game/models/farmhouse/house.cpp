#include "src/game/farmhouse_model.h"

#include "src/game/buildings.h"
#include "src/game/models/kit/parts.h"

using namespace parts;

const Rect2 &FarmhouseModel::FOOTPRINT() {
    static const Rect2 rect(-2.8, -1.6, 6.05, 3.2);
    return rect;
}
const Vector3 &FarmhouseModel::CHAIR_POS() {
    static const Vector3 place(-1.75, .4, 2.1);
    return place;
}
const Vector3 &FarmhouseModel::PORCH_POS() {
    static const Vector3 place(-1.55, .4, 2.72);
    return place;
}
const Array &FarmhouseModel::PET_SPOTS() { // beside the kennel
    static const Array places =
        Array::make(Vector3(-4.05, 0, .75), Vector3(-3.35, 0, 1.55), Vector3(-4.35, 0, 1.95), Vector3(-3.45, 0, 2.85));
    return places;
}

const Color &FarmhouseModel::SIDING() {
    static const Color color("f4dd9a");
    return color;
}
const Color &FarmhouseModel::TRIM() {
    static const Color color("fbf8ef");
    return color;
}
const Color &FarmhouseModel::ROOF() {
    static const Color color("35626a");
    return color;
}
const Color &FarmhouseModel::SHUTTER() {
    static const Color color("4f8a74");
    return color;
}
const Color &FarmhouseModel::DOOR() {
    static const Color color("b5523b");
    return color;
}
const Color &FarmhouseModel::STONE() {
    static const Color color("a49c90");
    return color;
}
const Color &FarmhouseModel::WOOD() {
    static const Color color("c69c6d");
    return color;
}
const Color &FarmhouseModel::GLASS() {
    static const Color color("9fd0e6");
    return color;
}
const Color &FarmhouseModel::DARK() {
    static const Color color("4e342e");
    return color;
}

Node3D *FarmhouseModel::_pivot(Node3D *parent, const Vector3 &pos, float yaw) {
    return frame(parent, pos, Vector3(0, yaw, 0));
}

// clang-format off

static constexpr float GROUND_FLOOR = .4f, UPPER_FLOOR = 2.2f, EAVES = 4; // heights (y)

void FarmhouseModel::_body(Node3D *root) {
    const Color groove = darker(SIDING(), .16f);
    add(root, {
        {BOX, {5.5, .4, 3.1}, STONE(), {0, .2, 0}},
        {BOX, {5.52, .03, 3.12}, darker(STONE(), .3f), {0, .2, 0}},
    });
    for (float s : SIDES)
        add(root, {
            {BOX, {.03, .14, .34}, lighter(STONE(), -.06f), {s * 2.76f, .28, -.9}},
            {BOX, {.03, .14, .34}, lighter(STONE(), .12f), {s * 2.76f, .11, .4}},
        });
    add(root, BOX, Vector3(5.4, 3.6, 3), SIDING(), Vector3(0, 2.2, 0));
    const auto siding = [&](float from, float to, int boards) {
        Buildings::siding(root, Vector3(0, (from + to) / 2, 1.512), Vector2(5.4, to - from), groove, boards);
    };
    siding(GROUND_FLOOR, UPPER_FLOOR, 8);
    siding(UPPER_FLOOR, EAVES, 7);
    for (float s : SIDES)
        for (int i = 1; i <= 8; i++)
            add(root, BOX, Vector3(.03, .035, 3), groove, Vector3(s * 2.712f, .4f + 3.6f * float(i) / 9, 0));
    add(root, {
        {BOX, {.025, .2, .9}, lighter(SIDING(), .18f), {-2.72, 1.35, -.6}}, // weathered boards
        {BOX, {.025, .2, .6}, darker(SIDING(), .1f), {2.72, 2.95, .7}},
        {BOX, {5.42, .16, 3.02}, mixed(darker(SIDING(), .3f), "7b6a55", .45f), {0, .48, 0}},
        {BOX, {.15, 3.62, .15}, TRIM(), {-2.71, 2.2, 1.51}},
        {BOX, {.15, 3.62, .15}, TRIM(), {2.71, 2.2, 1.51}},
        {BOX, {5.48, .13, 3.08}, TRIM(), {0, 2.2, 0}},
        {BOX, {5.46, .03, 3.06}, darker(SIDING(), .4f), {0, 2.12, 0}},
        {BOX, {5.48, .16, 3.08}, TRIM(), {0, 3.92, 0}},
    });
}

void FarmhouseModel::_roof(Node3D *root) {
    constexpr float PITCH = .72f;
    Buildings::gable(root, Vector3(0, EAVES, 0), 5.4f, 3, PITCH, ROOF(), SIDING(), 5, .17f);
    const float t = float(std::tan(.72)), ridge = EAVES + 1.5f * t + .06f, edge = ridge - 1.67f * t - .05f;
    for (float s : SIDES)
        add(root, CYL, Vector3(.055, .055, 5.74), "aab3b8", Vector3(0, edge - .04f, s * 1.71f), 6,
            Vector3(0, 0, QUARTER));
    for (float s : SIDES)
        add(root, CYL, Vector3(.04, .04, edge - 2.5f), "9aa3a8", Vector3(s * 2.82f, (edge + 2.5f) / 2, 1.62), 6);
    const float sine = std::sin(PITCH), cosine = std::cos(PITCH);
    const auto patch = [&](float x, float down, float turn) {
        add(root, BOX, Vector3(.26, .025, .16), darker(ROOF(), .2f),
            Vector3(x, ridge - down * sine + .13f * cosine, down * cosine + .13f * sine), Vector3(PITCH, 0, turn));
    };
    patch(-2.3f, .55f, .15f);
    patch(.2f, 1.4f, -.15f);
    for (float s : SIDES) { // vents
        add(root, {
            {CYL, {.3, .3, .05}, TRIM(), {s * 2.72f, 4.5, 0}, 10, {0, 0, QUARTER}},
            {CYL, {.23, .23, .06}, "5b4a3d", {s * 2.73f, 4.5, 0}, 10, {0, 0, QUARTER}},
        });
        for (float y : {4.38f, 4.5f, 4.62f})
            add(root, BOX, Vector3(.08, .035, .4), darker(TRIM(), .08f), Vector3(s * 2.74f, y, 0));
    }
    for (float s : SIDES) _dormer(root, s * 1.35f);
}

void FarmhouseModel::_dormer(Node3D *root, float x) {
    constexpr float BOTTOM = 4.12f, TOP = 4.78f;
    add(root, BOX, Vector3(.95, TOP - BOTTOM, .95), SIDING(), Vector3(x, 4.45, .745));
    for (float y : {4.22f, 4.42f, 4.62f})
        add(root, BOX, Vector3(.95, .03, .02), darker(SIDING(), .16f), Vector3(x, y, 1.23));
    add(root, {
        {BOX, {.1, TOP - BOTTOM, .1}, TRIM(), {x - .475f, 4.45, 1.22}},
        {BOX, {.1, TOP - BOTTOM, .1}, TRIM(), {x + .475f, 4.45, 1.22}},
        {BOX, {1.01, .08, .1}, TRIM(), {x, 4.74, 1.22}},
    });
    Buildings::gable(_pivot(root, Vector3(x, TOP, .795), QUARTER), Vector3(), 1.05f, .95f, .75f, ROOF(), SIDING(), 2,
                     .1f);
    _window(_pivot(root, Vector3(x, 4.49, 1.23), 0), .46f, .4f, false, false, 0);
}

void FarmhouseModel::_chimney(Node3D *root) {
    const Color stone = darker(STONE(), .04f);
    constexpr float Z = -.55f;
    add(root, {
        {BOX, {.62, 3.2, .8}, stone, {3, 1.6, Z}},
        {BOX, {.56, .18, .74}, darker(stone, .12f), {2.98, 3.27, Z}},
        {BOX, {.5, .14, .64}, darker(stone, .06f), {2.97, 3.42, Z}},
        {BOX, {.46, 2.8, .56}, stone, {2.96, 4.7, Z}},
        {BOX, {.58, .14, .68}, darker(stone, .3f), {2.96, 6.1, Z}},
        {BOX, {.48, .05, .58}, "3a3a3a", {2.96, 6.18, Z}},
        {CYL, {.08, .1, .24}, "b5653e", {2.96, 6.28, -.67}, 8},
        {CYL, {.08, .1, .24}, "b5653e", {2.96, 6.28, -.43}, 8},
    });
    Ref<RandomNumberGenerator> rng = mdl::make_rng(77);
    for (int i = 0; i < 10; i++) { // mortar lines, most with a protruding stone above them
        const float y = float(.35 + .6 * i);
        const bool stack = i >= 5;
        const float width = stack ? .47f : .63f, x = stack ? 2.96f : 3;
        add(root, BOX, Vector3(width, .035, stack ? .57 : .81), darker(stone, .28f), Vector3(x, y, Z));
        if (i % 3 == 2) continue;
        const float shade = rng->randf_range(-.12, .16);
        add(root, BOX, Vector3(.05, .22, .24), lighter(stone, shade),
            Vector3(x + width / 2, y + .3f, i % 2 ? -.4 : -.7));
    }
}

void FarmhouseModel::_windows(Node3D *root) {
    const struct {
        Vector3 at;
        float yaw, width, height;
        bool dressed;
        int flower;
    } WINDOWS[] = {
        {{-1.6, 1.25, 1.51}, 0, .78f, .86f, true, 0},
        {{1.6, 1.25, 1.51}, 0, .78f, .86f, true, 1},
        {{-1.6, 3.24, 1.51}, 0, .66f, .7f, false, 2},
        {{0, 3.24, 1.51}, 0, .66f, .7f, false, 3},
        {{1.6, 3.24, 1.51}, 0, .66f, .7f, false, 4},
        {{-2.71, 1.25, .35}, -QUARTER, .66f, .8f, false, 0},
        {{-2.71, 3.24, .35}, -QUARTER, .6f, .66f, false, 0},
        {{2.71, 1.25, .35}, QUARTER, .66f, .8f, false, 0},
        {{2.71, 3.24, .35}, QUARTER, .6f, .66f, false, 0},
    };
    for (const auto &[at, yaw, width, height, dressed, flower] : WINDOWS)
        _window(_pivot(root, at, yaw), width, height, true, dressed, flower);
}

static void add_flower_box(Node3D *parent, float w, float h, int flower) {
    constexpr Paint BLOOMS[] = {"e53935", "ffeb3b", "ec407a", "ffffff", "ab47bc"};
    add(parent, {
        {BOX, {w + .14f, .16, .2}, "8d5a35", {0, h * -.5f - .2f, .12}},
        {BOX, {w + .18f, .03, .22}, "6d4228", {0, h * -.5f - .12f, .12}},
    });
    for (int i = 0; i < 4; i++) {
        const float x = w * -.5f + .04f + (float(i) + .5f) * (w - .08f) / 4;
        add(parent, {
            {BALL, .075, i % 2 ? "4caf50" : "388e3c", {x, h * -.5f - .08f, .14}, 6, {1.1, .9, 1}},
            {BALL, .05, BLOOMS[(flower + i) % 5], {x + .02f, h * -.5f - .02f, .18}, 5},
        });
    }
}

void FarmhouseModel::_window(Node3D *parent, float width, float height, bool shutters, bool dressed, int flower) {
    const float w = width, h = height;
    add(parent, {
        {BOX, {w + .14f, h + .14f, .05}, TRIM(), {0, 0, .025}},
        {BOX, {w, h, .04}, GLASS(), {0, 0, .04}},
    });
    if (dressed)
        add(parent, { // curtains and a glint
            {BOX, {w * .18f, h * .9f, .02}, "fff1d6", {w * -.38f, 0, .055}},
            {BOX, {w * .18f, h * .9f, .02}, "fff1d6", {w * .38f, 0, .055}},
            {BOX, {w * .12f, h * .5f, .01}, lighter(GLASS(), .45f), {w * -.1f, h * .15f, .065}, {0, 0, -.5}},
        });
    add(parent, {
        {BOX, {.045, h, .03}, TRIM(), {0, 0, .075}},
        {BOX, {w, .045, .03}, TRIM(), {0, 0, .075}},
        {BOX, {w + .28f, .09, .1}, TRIM(), {0, h * .5f + .1f, .05}},
        {BOX, {w + .26f, .03, .06}, darker(SIDING(), .4f), {0, h * .5f + .04f, .03}},
        {BOX, {w + .22f, .06, .13}, darker(TRIM(), .04f), {0, h * -.5f - .09f, .06}},
    });
    if (shutters)
        for (float s : SIDES) {
            const float x = s * (w / 2 + .09f + w * .18f);
            add(parent, BOX, Vector3(w * .36f, h + .12f, .045), SHUTTER(), Vector3(x, 0, .03));
            if (dressed)
                add(parent, {
                    {BOX, {w * .27f, .03, .05}, darker(SHUTTER(), .22f), {x, h * -.2f, .035}},
                    {BOX, {w * .27f, .03, .05}, darker(SHUTTER(), .22f), {x, h * .2f, .035}},
                });
        }
    if (dressed) add_flower_box(parent, w, h, flower);
}
