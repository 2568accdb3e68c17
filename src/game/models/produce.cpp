#include "src/game/models/kit/parts.h"

using namespace parts;

// clang-format off

// Produce that grows on plants, lies in crates and stands on plates, in any size.

void Models::_tomato(Node3D *parent, const Vector3 &at, float radius, const Paint &color, bool detail, int segments) {
    add_sized(parent, at, radius, {{BALL, 1, color, {0, 0, 0}, segments, {1, .86, 1}}});
    const int leaves = detail ? 3 : 2; // they cross, so the star has twice as many points
    for (int i = 0; i < leaves; i++)
        add(parent, BOX, Vector3(1.3, .1, .24) * radius, "2e7d32", at + Vector3(0, .84, 0) * radius,
            Vector3(0, .4f + float(i) * PI / float(leaves), 0), NO_SHADOW);
    add_sized(parent, at, radius, {{CYL, {.1, .14, .4}, "33691e", {0, 1.02, 0}, 4}});
    if (detail) add_sized(parent, at, radius, {{BALL, .28, lighter(color, .55f), {-.4, .52, .32}, 4, {1, .45, .8}}});
}

void Models::_potato(Node3D *parent, const Vector3 &at, float radius, const Paint &color, float turn, int segments) {
    const Paint eye = times(color, .65f);
    add_sized(frame(parent, at, Vector3(0, turn, 0)), Vector3(), radius, {
        {BALL, 1, color, {0, 0, 0}, segments, {1.35, .82, 1}},
        {BALL, .62, times(color, .96f), {.75, .12, .25}, segments - 2, {1, .85, 1}},
        {BALL, .5, lighter(color, .04f), {-.8, -.05, -.2}, segments - 2, {1, .8, 1}},
        {BALL, .12, eye, {.9f * std::cos(.6f), .55, .6f * std::sin(.6f)}, 4, {1, .4, 1}},
        {BALL, .12, eye, {.9f * std::cos(2.7f), .55, .6f * std::sin(2.7f)}, 4, {1, .4, 1}},
        {BALL, .12, eye, {.9f * std::cos(4.8f), .55, .6f * std::sin(4.8f)}, 4, {1, .4, 1}},
    });
}

void Models::_lettuce_head(Node3D *parent, float size, int detail) {
    const auto leaf = [&](float angle, std::initializer_list<Part> rows) {
        add_sized(frame(parent, Vector3(), Vector3(0, angle, 0)), Vector3(), size, rows);
    };
    ring(detail > 0 ? 7 : 5, [&](int i, float angle) {
        const bool even = i % 2 == 0;
        const Part outer{BALL, .1, even ? "3f7c22" : "4c8e2a", {0, .045, .115}, 6, {1, .2, 1.15}, {-.25, 0, 0}};
        const Part curl{BALL, .06, "5f9e2e", {0, .07, .165}, 5, {1.55, .3, .95}, {-.4, 0, even ? -.22f : .22f}};
        if (detail > 0) leaf(angle, {outer, curl});
        else leaf(angle, {outer});
    });
    ring(detail > 0 ? 6 : 5, [&](int i, float angle) {
        const bool even = i % 2 == 0;
        leaf(angle + .5f, {{BALL, .08, even ? "74b636" : "68aa30", {0, .1, .07}, 5, {1.05, .24, 1},
                            {-.75, 0, even ? -.25f : .25f}}});
    });
    ring(4, [&](int, float angle) {
        leaf(angle + .2f, {{BALL, .06, "9fd04e", {0, .15, .035}, 5, {1, .24, .9}, {-1.2, 0, .2}}});
    });
    add_sized(parent, Vector3(), size, {{BALL, .04, "c8e47c", {0, .15, 0}, 6, {1, .9, 1}}});
}

void Models::_fries(Node3D *parent, const Vector3 &base, float size) {
    static constexpr Paint SHADES[] = {"f2c14e", "e8b13c", "f6d36b"};
    for (int i = 0; i < 13; i++) { // four to a layer, leaning out of a loose bundle
        const float a = 2.39f * float(i);
        const Vector3 turn(.25f * std::sin(1.7f * a), a, .3f * std::cos(a));
        add(parent, BOX, Vector3(.03, .03, .17) * size, SHADES[i % 3],
            base + around(.045f, a, .015f + .025f * float(i / 4)) * size, turn, NO_SHADOW);
    }
}
