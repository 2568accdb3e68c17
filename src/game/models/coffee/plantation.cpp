#include "src/game/coffee_models.h"

#include "src/game/addon_models.h"
#include "src/game/models/kit/parts.h"
#include "src/game/models/kit/viewer_table.h"

using namespace parts;

// clang-format off

const Array &CoffeeModels::SHRUBS() {
    static const Array places = Array::make(Vector3(-1.85, 0, -.45), Vector3(1.85, 0, -.45), Vector3(-1.85, 0, .95),
                                            Vector3(1.85, 0, .95));
    return places;
}

const Array &CoffeeModels::LEAF() {
    static const Array colors = Array::make("2c6a2d", "367a33", "245a26");
    return colors;
}

const Array &CoffeeModels::CHERRY() { // ripe, overripe, nearly ripe, green
    static const Array colors = Array::make("c62828", "a3171b", "d84315", "7cb342");
    return colors;
}

const Color &CoffeeModels::BEAN() {
    static const Color color("4e2c17");
    return color;
}

const Color &CoffeeModels::KRAFT() {
    static const Color color("b48a5a");
    return color;
}

const Color &CoffeeModels::BRASS() {
    static const Color color("d4a640");
    return color;
}

static Color leaf(int i) { return Color(CoffeeModels::LEAF()[i % 3]); }
static Color cherry(int i) { return Color(CoffeeModels::CHERRY()[i]); }

Array CoffeeModels::shrub_spots() {
    Array spots;
    for (int64_t i = 0; i < SHRUBS().size(); i++) spots.push_back(Vector3(SHRUBS()[i]) + Vector3(0, 0, .6));
    return spots;
}

Dictionary CoffeeModels::picker_look() {
    return person_look({
        {"skin", "b67b52"}, {"shirt", "e9dcc0"}, {"pants", "6b5b45"}, {"hair", "2b1d14"}, {"shoes", "5d4037"},
        {"style", "short"}, {"hat", "e8c66e"},
    });
}

void CoffeeModels::_bean(Node3D *parent, const Vector3 &pos, float size, float yaw, const Paint &color) {
    add(frame(parent, pos, Vector3(0, yaw, 0)), {
        {BALL, .03f * size, color, {0, 0, 0}, 6, {1, .55, .72}},
        {BOX, {.05f * size, .006, .006}, darker(color, .45), {0, .016f * size, 0}},
    });
}

void CoffeeModels::_shrub(Node3D *parent, const Vector3 &pos, int seed, float height) {
    const float yaw = float(mdl::make_rng(seed)->randf()) * TAU;
    Node3D *shrub = frame(parent, pos, Vector3(0, yaw, 0));
    add(shrub, BALL, .45f, "6b4f36", Vector3(), 10, Vector3(1, .06, 1));
    ring(3, [&](int, float a) {
        add(shrub, ROD, around(.04f, .3f + a), around(.12f, .3f + a, .75f * height), .025f, "7a5a3c", 5);
    });
    for (int tier = 0; tier < 3; tier++) {
        const float up = .5f * float(tier), radius = .5f - .28f * std::abs(up - .35f);
        ring(tier < 2 ? 6 : 5, [&](int j, float a) {
            const Vector3 clump = around(.7f * radius, up + a, (.35f + .42f * up) * height);
            add(shrub, {
                {BALL, .6f * radius, leaf(tier + j), clump, 7, {1.1, .62, 1}},
                {BALL, .3f * radius, lighter(leaf(1), .2), clump + Vector3(0, .28f * radius, 0), 5, {1.2, .4, 1}},
            });
        });
    }
    for (int k = 0; k < 14; k++) {
        const float level = float(k % 4) / 3;
        const Vector3 cluster = around(.5f * (1 - .25f * std::abs(level - .35f)), GOLDEN * float(k),
                                       (.38f + .4f * level) * height);
        add(shrub, {
            {BALL, .055, cherry(0), cluster + Vector3(-.06, 0, 0), 6},
            {BALL, .055, cherry((k + 1) % 4), cluster + Vector3(0, -.05, .02), 6},
            {BALL, .055, cherry((k + 2) % 4), cluster + Vector3(.06, 0, .04), 6},
        });
    }
    add(shrub, BALL, .26f, leaf(1), Vector3(0, .86f * height, 0), 7, Vector3(1.1, .6, 1));
}

void CoffeeModels::_drying_bed(Node3D *parent, const Vector3 &pos, float width, float depth, bool roasted) {
    constexpr Paint WOOD = "8d6b47";
    const float half_x = width / 2, half_z = depth / 2;
    for (float sx : SIDES)
        for (float sz : SIDES)
            add(parent, BOX, Vector3(.06, .62, .06), darker(WOOD, .15),
                pos + Vector3(sx * (half_x - .05f), .31, sz * (half_z - .05f)));
    add(parent, {
        {BOX, {width, .05, depth}, WOOD, pos + Vector3(0, .63, 0)},
        {BOX, {width - .08f, .02, depth - .08f}, "3e3a35", pos + Vector3(0, .665, 0)},
    });
    const Ref<RandomNumberGenerator> rng = mdl::make_rng(int64_t(10 * pos.x) + (roasted ? 3 : 0));
    for (int i = 0; i < 26; i++) {
        const float x = float(rng->randf_range(.08f - half_x, half_x - .08f));
        const float z = float(rng->randf_range(.08f - half_z, half_z - .08f));
        const Vector3 at = pos + Vector3(x, .69, z);
        if (!roasted) {
            add(parent, BALL, .035f, cherry(i % 3), at, 5, Vector3(1, .8, 1));
            continue;
        }
        const float yaw = float(rng->randf()) * TAU;
        const float shine = float(rng->randf()) * .25f;
        _bean(parent, at, .85f, yaw, lighter(BEAN(), shine));
    }
}

void CoffeeModels::_basket(Node3D *parent, const Vector3 &pos, float top, float bottom, float height) {
    constexpr Paint WICKER = "c79a58";
    const Vector3 foot = pos - Vector3(0, .12, 0);
    add(parent, CYL, Vector3(top, bottom, height), WICKER, foot + Vector3(0, height / 2, 0), 10);
    for (int i = 0; i < 3; i++) { // woven bands
        const float share = (float(i) + .5f) / 3, radius = bottom + (top - bottom) * share + .004f;
        add(parent, CYL, Vector3(radius, radius, .022), i == 1 ? darker(WICKER, .15) : lighter(WICKER, .08),
            foot + Vector3(0, height * share, 0), 10);
    }
    add(parent, {
        {TORUS, {top - .025f, top + .012f}, darker(WICKER, .25), foot + Vector3(0, height, 0), {12, 5}},
        {BALL, .04, cherry(0), foot + Vector3(0, height + .02f, 0), 5},
    });
    for (int i = 1; i <= 10; i++)
        add(parent, BALL, .04f, cherry(i % 3),
            foot + around(.75f * top * std::sqrt(float(i) / 11), GOLDEN * float(i),
                          height + (i % 2 ? .04f : .02f)), 5);
}

Node3D *CoffeeModels::cherry_basket() {
    Node3D *root = memnew(Node3D);
    _basket(root, Vector3(0, 0, .17), .17f, .13f, .3f);
    add(root, {
        {BOX, {.04, .4, .02}, "6d4c2f", {-.1, .05, 0}},
        {BOX, {.04, .4, .02}, "6d4c2f", {.1, .05, 0}},
    });
    return root;
}

static void add_sack(Node3D *root, const Vector3 &at, float yaw) {
    Node3D *sack = frame(root, at, Vector3(0, yaw, 0));
    sack->set_scale(Vector3(.8, .8, .8));
    CoffeeModels::_bean_sack(sack);
}

// A roof over the two drying beds.
static void add_shed(Node3D *root) {
    constexpr Paint POST = "6d4c41", SHEET = "a7b0b5";
    for (float x : {-1.45f, 0.0f, 1.45f})
        add(root, {
            {BOX, {.1, 1.55, .1}, POST, {x, .78, -1.5}},
            {BOX, {.1, 1.25, .1}, POST, {x, .63, -3.2}},
        });
    add(root, BOX, Vector3(3.3, .05, 2.1), SHEET, Vector3(0, 1.45, -2.35), Vector3(-.16, 0, 0))->set_name("Roof");
    for (int i = 0; i < 9; i++)
        add(root, BOX, Vector3(.035, .06, 2.12), darker(SHEET, .18), Vector3(-1.56f + .39f * float(i), 1.47, -2.35),
            Vector3(-.16, 0, 0));
    add(root, BOX, Vector3(3.32, .08, .06), "8d6e4a", Vector3(0, 1.6, -1.32));
    CoffeeModels::_drying_bed(root, Vector3(-.75, 0, -2.25), 1.2f, 1.3f, false);
    CoffeeModels::_drying_bed(root, Vector3(.75, 0, -2.25), 1.2f, 1.3f, true);
    add_sack(root, Vector3(-2.2, 0, -2), 0);
    add_sack(root, Vector3(-2.15, 0, -2.45), .4f);
    add_sack(root, Vector3(-2.2, .27, -2), .8f);
    add(root, {
        {ROD, {1.75, 0, -1.35}, {1.55, 1.3, -1.45}, .02, "a0703f", 5}, // rake
        {BOX, {.36, .04, .06}, "6d7276", {1.75, .04, -1.35}},
    });
    add(frame(root, Vector3(0, 1.75, -1.6)), { // sign: a bean
        {BOX, {.05, .42, .05}, POST, {-.22, 0, -.05}},
        {BOX, {.05, .42, .05}, POST, {.22, 0, -.05}},
        {BALL, .3, lighter(CoffeeModels::BEAN(), .12), {0, .42, 0}, 14, {.78, 1, .32}, {0, 0, .35}},
        {BOX, {.04, .5, .04}, darker(CoffeeModels::BEAN(), .35), {0, .42, .1}, {0, 0, .6}},
    });
}

Node3D *CoffeeModels::coffee_farm() {
    constexpr Paint EARTH = "a07a52";
    Node3D *root = model({{BOX, {5.4, .04, 4.8}, EARTH, {0, .02, -.9}}});
    Models::_yard_edge(root, Vector2(5.4, 4.8), Vector3(0, 0, -.9), "9fbf5a");
    add(root, {
        {BOX, {.9, .03, 2.6}, darker(EARTH, .12), {-1.85, .035, .25}},
        {BOX, {.9, .03, 2.6}, darker(EARTH, .12), {1.85, .035, .25}},
    });
    add_shed(root);
    for (int i = 0; i < 4; i++) _shrub(root, Vector3(SHRUBS()[i]), 23 + 37 * i, i % 2 ? 1.6f : 1.45f);
    _shrub(root, Vector3(-2.15, 0, -1.55), 5, 1.05f);
    _shrub(root, Vector3(2.2, 0, -2.6), 9, 1.1f);
    _basket(frame(root, Vector3(-.5, 0, .65), Vector3(0, .4, 0)), Vector3(0, .12, 0), .16f, .12f, .2f);
    AddonModels::_fence(root, -3.3f, 5.4f, 2.7f);
    return root;
}

static Node3D *narrow_farm() { // as the game shows it, squeezed between its neighbours
    Node3D *root = memnew(Node3D), *farm = CoffeeModels::coffee_farm();
    farm->set_scale(Vector3(.75, 1, 1));
    root->add_child(farm);
    return root;
}

static const ViewerRow rows[] = {
    {"coffee_farm", CoffeeModels::coffee_farm, nullptr,
     [] { return (Node3D *)Models::baked("house_bean", Models::fn_node(narrow_farm)); }},
    {"coffee_basket", CoffeeModels::cherry_basket, "hand_bean"},
    {"coffee_picker", [] { return Models::person(CoffeeModels::picker_look()); }},
};
static ViewerTable viewer(rows);
