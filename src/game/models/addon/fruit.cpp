#include "src/game/addon_models.h"

#include "src/game/models/kit/parts.h"
#include "src/game/models/kit/viewer_table.h"

using namespace parts;

// clang-format off

const Array &AddonModels::APPLE_REDS() {
    static const Array colors = Array::make("c8261e", "d63a24", "b71c1c");
    return colors;
}

const Array &AddonModels::ORANGES() {
    static const Array colors = Array::make("f5870f", "f99a1c", "ee7d0a");
    return colors;
}

const Color &AddonModels::WOOL() {
    static const Color color("f6f1e6");
    return color;
}

const Color &AddonModels::WOOL2() {
    static const Color color("ebe3d2");
    return color;
}

const Color &AddonModels::WOOL3() {
    static const Color color("fbf8f1");
    return color;
}

void AddonModels::_fruit(const String &kind, Node3D *parent, const Vector3 &at, float radius, int seed, bool leaf,
                         int segments) {
    const bool orange = kind == "orange";
    const Color color = (orange ? ORANGES() : APPLE_REDS())[seed % 3];
    if (_lite) {
        add_sized(parent, at, radius, {
            {BALL, 1, color, {0, 0, 0}, 6, {1, .92, 1}},
            {BOX, {.18, .4, .18}, orange ? "5f8f2a" : "5d4027", {0, .95, 0}},
        });
        return;
    }
    if (orange) _orange(parent, at, radius, color, leaf, segments);
    else _apple(parent, at, radius, color, leaf, segments);
}

void AddonModels::_apple(Node3D *parent, const Vector3 &at, float radius, const Paint &color, bool leaf, int segments) {
    add_sized(parent, at, radius, {
        {BALL, 1, color, {0, 0, 0}, segments, {1, .9, 1}},
        {BALL, .55, mixed(color, "f2b33d", .45f), {.45, -.2, .35}, 6, {1, 1, .8}}, // blush
        {BALL, .3, darker(color, .35f), {0, .78, 0}, 5, {1, .25, 1}},              // dimple
        {CYL, {.08, .11, .5}, "5d4027", {0, 1, 0}, 4, {0, 0, .3}},                 // stem
        {BALL, .26, lighter(color, .5f), {-.4, .5, .35}, 4, {1, .5, .8}},
    });
    if (leaf) add_sized(parent, at, radius, {{LEAF, {0, 1.1, 0}, .8, -.35, 1.1, .5, "4c9135"}});
}

void AddonModels::_orange(Node3D *parent, const Vector3 &at, float radius, const Paint &color, bool leaf,
                          int segments) {
    add_sized(parent, at, radius, {
        {BALL, 1, color, {0, 0, 0}, segments, {1, .96, 1}},
        {BALL, .22, darker(color, .2f), {0, .93, 0}, 5, {1, .3, 1}}, // navel
        {BALL, .14, "5f8f2a", {0, .97, 0}, 4, {1, .5, 1}},
        {BALL, .3, lighter(color, .45f), {-.42, .5, .35}, 4, {1, .5, .8}},
    });
    if (leaf) add_sized(parent, at, radius, {{LEAF, {0, 1, 0}, 2.2, -.3, 1.2, .5, "2f6b2a"}});
}

// A fleece: a core, and puffs all over its upper part.
void AddonModels::_fluff(Node3D *parent, const Vector3 &at, const Vector3 &half, int puffs, int seed) {
    const Color wool[] = {WOOL(), WOOL2(), WOOL3()};
    const float thin = MIN(half.x, MIN(half.y, half.z));
    Ref<RandomNumberGenerator> rng = mdl::make_rng(seed);
    add(parent, BALL, 1, WOOL2(), at, 8, half * .92f);
    for (int i = 0; i < puffs; i++) {
        const float size = rng->randf_range(.42, .58);
        add(parent, BALL, size * thin, wool[i % 3], at + on_ball(i, puffs, 1.4f) * half * .8f, 7);
    }
}

void AddonModels::_cob(Node3D *parent, const Vector3 &pos, const Vector3 &rotation, float scale) {
    Node3D *cob = frame(parent, pos, rotation);
    cob->set_scale(Vector3(scale, scale, scale));
    add(cob, {
        {CYL, {.035, .045, .2}, "f2b21c", {0, .1, 0}, 8},
        {BALL, .035, "f2b21c", {0, .2, 0}, 8, {1, .8, 1}},
    });
    ring(4, [&](int, float angle) { // kernels
        const float a = .4f + angle;
        add(cob, BOX, Vector3(.008, .19, .012), "f7cf55", around(.042f, a, .1f), Vector3(0, -a, 0));
    });
    ring(3, [&](int i, float a) { // husk
        add(cob, BALL, .05, i == 1 ? "9cc45a" : "b3d36e", around(.035f, a, .02f), 6, Vector3(.45, 1.6, .25),
            Vector3(.5f * std::sin(a), -a, -.5f * std::cos(a)));
    });
    add(cob, BALL, .02, "a0673a", Vector3(0, .235, 0), 5, Vector3(.8, 1.3, .8)); // silk
}

static Node3D *fruit(const char *kind) {
    Node3D *root = memnew(Node3D);
    AddonModels::_fruit(kind, root, Vector3(0, .2, 0), .2f, 0, true, 12);
    return root;
}

static const ViewerRow rows[] = {
    {"part_apple", [] { return fruit("apple"); }},
    {"part_orange", [] { return fruit("orange"); }},
    {"part_corn_cob", [] {
         Node3D *root = memnew(Node3D);
         AddonModels::_cob(root, Vector3(), Vector3(), 1);
         return root;
     }},
};
static ViewerTable viewer(rows);
