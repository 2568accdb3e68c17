#include "src/game/addon_models.h"
#include "src/game/models/kit/parts.h"
#include "src/game/models/kit/viewer_table.h"

using namespace parts;

// clang-format off

static void add_parasol(Node3D *root) {
    add(root, CYL, Vector3(.018, .018, 1.4), "eeeeee", Vector3(0, 1.4, 0), 6);
    const auto rim = [](int k) { return around(.62f, float(k) * TAU / 8, 1.86f); };
    for (int k = 0; k < 8; k++) {
        const Paint color = k % 2 ? "fafafa" : "e53935";
        const Vector3 a = rim(k), b = rim(k + 1);
        AddonModels::_tri(Vector3(0, 2.12, 0), a, b, color, root);
        add(root, {
            {BOX, {.4712, .07, .01}, darker(color, .08f), {(a.x + b.x) / 2, 1.825, (a.z + b.z) / 2},
             {0, QUARTER - (float(k) + .5f) * TAU / 8, 0}},
            {ROD, {0, 2.1, 0}, {a.x, 1.85, a.z}, .006, "bdbdbd", 3},
        });
    }
    add(root, BALL, .03, "fafafa", Vector3(0, 2.14, 0), 6);
}

Node3D *AddonModels::table_set() {
    constexpr Paint IRON = "37474f", RED = "e53935", STEEL = "cfd8dc";
    Node3D *root = model({
        {CYL, {.22, .25, .04}, IRON, {0, .02, 0}, 12},
        {CYL, {.035, .04, .68}, IRON, {0, .36, 0}, 8},
        {CYL, {.4, .4, .04}, "c8955f", {0, .72, 0}, 18},
        {CYL, {.41, .41, .025}, "9a6a3e", {0, .695, 0}, 18},
    });
    for (float s : SIDES) { // a chair
        const float x = .62f * s;
        const Vector3 leaning(0, 0, -.12f * s); // outward
        add(root, {
            {BOX, {.03, .45, .03}, IRON, {x - .15f, .225, -.15}},
            {BOX, {.03, .45, .03}, IRON, {x - .15f, .225, .15}},
            {BOX, {.03, .45, .03}, IRON, {x + .15f, .225, -.15}},
            {BOX, {.03, .45, .03}, IRON, {x + .15f, .225, .15}},
            {BOX, {.38, .05, .38}, RED, {x, .45, 0}},
            {BOX, {.39, .02, .39}, darker(RED, .25f), {x, .425, 0}},
            {BOX, {.03, .46, .03}, IRON, {x + .17f * s, .68, -.15}, leaning},
            {BOX, {.03, .46, .03}, IRON, {x + .17f * s, .68, .15}, leaning},
            {BOX, {.04, .2, .36}, RED, {x + .2f * s, .82, 0}, leaning},
            {BOX, {.03, .05, .36}, darker(RED, .2f), {x + .21f * s, .93, 0}, leaning},
        });
    }
    add(root, {
        {BOX, {.1, .012, .06}, "b0bec5", {0, .746, -.24}}, // napkins
        {BOX, {.1, .08, .008}, STEEL, {0, .785, -.266}},
        {BOX, {.1, .08, .008}, STEEL, {0, .785, -.214}},
        {BOX, {.09, .09, .04}, "ffffff", {0, .79, -.24}},
        {CYL, {.016, .018, .06}, "fafafa", {-.1, .77, -.22}, 6}, // salt and pepper
        {BALL, .016, "b0bec5", {-.1, .805, -.22}, 5, {1, .6, 1}},
        {CYL, {.016, .018, .06}, "6d6d6d", {.1, .77, -.22}, 6},
        {BALL, .016, "b0bec5", {.1, .805, -.22}, 5, {1, .6, 1}},
    });
    add_parasol(root);
    return root;
}

Node3D *AddonModels::tip_bills() {
    constexpr Paint BILL = "5fa860", GOLD = "f2c14e";
    Node3D *root = memnew(Node3D);
    for (int i = 0; i < 2; i++) { // folded in the middle
        const float t = float(i), y = .008f + .006f * t;
        const Color color = lighter(BILL, .08f * t);
        add(_node(root, Vector3(.03f * t - .025f, 0, .025f * t - .01f), .3f - .5f * t), {
            {BOX, {.12, .004, .03}, color, {0, y, -.014}, {-.35, 0, 0}},
            {BOX, {.12, .004, .03}, color, {0, y, .014}, {.35, 0, 0}},
            {BOX, {.03, .003, .02}, "c8e6c9", {0, .017f + .006f * t, .014}, {.35, 0, 0}},
        });
    }
    add(root, {
        {CYL, {.017, .017, .006}, GOLD, {.06, .003, .03}, 10},
        {CYL, {.017, .017, .006}, GOLD, {.06, .009, .03}, 10},
        {CYL, {.017, .017, .006}, GOLD, {.06, .015, .03}, 10},
        {CYL, {.014, .014, .006}, "cfd8dc", {.035, .003, .055}, 10},
    });
    return root;
}

static const ViewerRow rows[] = {
    {"diner_table", AddonModels::table_set, "diner_table"},
    {"diner_tip", AddonModels::tip_bills, "diner_tip"},
};
static ViewerTable viewer(rows);
