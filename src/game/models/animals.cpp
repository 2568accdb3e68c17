#include "src/game/models/kit/parts.h"
#include "src/game/models/kit/viewer_table.h"

using namespace parts;

// clang-format off

// Animals face -z, their left is -x. Limbs hang from joints that the rigs and the yards know by name: "Leg0" to "Leg3"
// (front left, front right, back left, back right), "Tail", "Head". All other children of the root must be meshes,
// because a rig takes any other node there for a joint.

struct LegJoint {
    const char *name;
    float side; // -1: left
    float z;
};

Node3D *Models::chicken(bool brown) {
    const Paint body = brown ? "b5652b" : "fbf7ee", neck = brown ? "d9913f" : "fbf7ee";
    const Paint tail = brown ? "4a2511" : "ece4d2", wing = times(body, .88f);
    constexpr Paint RED = "e53935", YELLOW = "f5a623", EYE = "1b1b1b";

    Node3D *hen = model({
        {BALL, .28, body, {0, .4, .02}, 12, {.88, .82, 1.12}},
        {BALL, .19, neck, {0, .47, -.2}, 10, {.9, 1.05, .9}},
        {BALL, .2, wing, {-.21, .42, .05}, 10, {.32, .62, 1}, {-.25, 0, 0}},
        {BALL, .2, wing, {.21, .42, .05}, 10, {.32, .62, 1}, {-.25, 0, 0}},
        {BALL, .14, tail, {-.06, .62, .3}, 8, {.3, 1, .55}, {-.55, 0, -.4}},
        {BALL, .14, tail, {0, .62, .3}, 8, {.3, 1, .55}, {-.55, 0, 0}},
        {BALL, .14, tail, {.06, .62, .3}, 8, {.3, 1, .55}, {-.55, 0, .4}},
    });
    add(_pivot("Head", Vector3(0, .52, -.22), hen), {
        {BALL, .1, neck, {0, .06, -.02}, 8, {.9, 1.2, .9}},
        {BALL, .14, neck, {0, .17, -.04}, 10},
        {BALL, .045, RED, {0, .31, -.11}, 6, {.6, 1, 1}}, // comb
        {BALL, .057, RED, {0, .33, -.04}, 6, {.6, 1, 1}},
        {BALL, .045, RED, {0, .31, .03}, 6, {.6, 1, 1}},
        {CYL, {0, .045, .11}, YELLOW, {0, .15, -.2}, 6, {-QUARTER, 0, 0}}, // beak
        {BALL, .035, RED, {0, .08, -.15}, 6, {.7, 1.3, .7}},
        {BALL, .024, EYE, {-.085, .2, -.13}, 6},
        {BALL, .024, EYE, {.085, .2, -.13}, 6},
    });
    for (const LegJoint &leg : {LegJoint{"Leg0", -1, .02f}, LegJoint{"Leg1", 1, .02f}})
        add(_pivot(leg.name, Vector3(leg.side * .09f, .24, leg.z), hen), {
            {CYL, {.022, .022, .22}, YELLOW, {0, -.11, 0}, 5},
            {BOX, {.025, .02, .11}, YELLOW, {-.035, -.225, -.05}, {0, -.5, 0}}, // toes
            {BOX, {.025, .02, .11}, YELLOW, {0, -.225, -.05}},
            {BOX, {.025, .02, .11}, YELLOW, {.035, -.225, -.05}, {0, .5, 0}},
        });
    return hen;
}

Node3D *Models::cow(const Paint &body, const Paint &patches) {
    constexpr Paint PINK = "f4a7b0", TEAT = times(PINK, .9f);
    Node3D *cow = model({
        {CAPSULE, {.42, 1.55}, body, {0, .98, .05}, {QUARTER, 0, 0}, {1, 1, .92}},
        {BALL, .24, patches, {.3, 1.14, .3}, 10, {.55, .9, 1.3}},
        {BALL, .2, patches, {-.35, 1, -.25}, 10, {.5, .95, 1.2}},
        {BALL, .2, patches, {.05, 1.36, -.05}, 10, {1.3, .35, 1.3}},
        {BALL, .15, patches, {-.2, 1.3, .48}, 10, {1.1, .4, 1}},
        {BALL, .17, PINK, {0, .62, .42}, 10, {1.1, .8, 1}}, // udder
        {CYL, {.025, .025, .09}, TEAT, {-.07, .5, .36}, 5},
        {CYL, {.025, .025, .09}, TEAT, {-.07, .5, .48}, 5},
        {CYL, {.025, .025, .09}, TEAT, {.07, .5, .36}, 5},
        {CYL, {.025, .025, .09}, TEAT, {.07, .5, .48}, 5},
    });
    static constexpr LegJoint LEGS[] = {{"Leg0", -1, -.5f}, {"Leg1", 1, -.5f}, {"Leg2", -1, .52f}, {"Leg3", 1, .52f}};
    for (const LegJoint &leg : LEGS)
        add(_pivot(leg.name, Vector3(leg.side * .24f, .66, leg.z), cow), {
            {CYL, {.1, .066, .78}, body, {0, -.25, 0}, 8}, // begins inside the body
            {CYL, {.085, .09, .1}, "3a2a20", {0, -.61, 0}, 8},
        });
    add(_pivot("Tail", Vector3(0, 1.18, .88), cow), {
        {ROD, {0, 0, -.1}, {0, -.58, .06}, .025, body, 5}, // from the rump
        {BALL, .07, patches, {0, -.6, .06}, 6, {1, 1.5, 1}},
    });

    Node3D *head = _pivot("Head", Vector3(0, 1.12, -.6), cow);
    add(head, CYL, Vector3(.24, .3, .4), body, Vector3(0, .06, -.12), 10, Vector3(-1, 0, 0));
    Node3D *face = frame(head, Vector3(0, .18, -.35));
    add(face, {
        {BALL, .25, body, {0, 0, 0}, 12, {.9, .85, 1.05}},
        {BALL, .12, patches, {.12, .12, -.2}, 8, {1, .8, .4}},
        {BALL, .2, PINK, {0, -.14, -.26}, 10, {1.25, .8, .9}, {.2, 0, 0}},
    });
    for (float s : SIDES)
        add(face, {
            {BALL, .03, "8d4a50", {.08f * s, -.12, -.42}, 5},                              // nostril
            {BALL, .04, "1b1b1b", {.17f * s, .08, -.23}, 6},                               // eye
            {BALL, .1, body, {.31f * s, .1, .05}, 8, {1.4, .5, .8}, {0, 0, -.3f * s}},     // ear
            {BALL, .06, PINK, {.33f * s, .09, 0}, 6, {1.4, .4, .7}},
            {CYL, {.018, .045, .2}, "e9e1c8", {.17f * s, .29, .06}, 6, {0, 0, -.55f * s}}, // horn
            {CYL, {.008, .02, .1}, "bdb59c", {.26f * s, .38, .06}, 5, {0, 0, -1.1f * s}},  // tip of the horn
        });
    return cow;
}

Node3D *Models::calf() {
    constexpr Paint BODY = "8a5233", CREAM = "ead6b8", DARK = "1a1410";
    Node3D *calf = model({
        {CAPSULE, {.36, 1.25}, BODY, {0, 1, .02}, {QUARTER, 0, 0}, {.95, 1, .9}},
        {BALL, .28, CREAM, {0, .8, 0}, 10, {.9, .4, 1.6}},     // belly
        {BALL, .34, BODY, {0, 1.02, .42}, 10, {1, 1, .8}},     // rump
        {BALL, .32, BODY, {0, 1.04, -.38}, 10, {1, 1.05, .8}}, // chest
    });
    static constexpr LegJoint LEGS[] = {{"Leg0", -1, -.42f}, {"Leg1", 1, -.42f}, {"Leg2", -1, .44f}, {"Leg3", 1, .44f}};
    for (const LegJoint &leg : LEGS) {
        const bool front = leg.z < 0;
        add(_pivot(leg.name, Vector3(leg.side * .2f, .76, leg.z), calf), {
            {BALL, .12, BODY, {-.03f * leg.side, .04, front ? 0 : .03f}, 8, {.7, 1.6, front ? .85f : 1.05f}},
            {CYL, {.062, .05, .42}, BODY, {0, -.3, 0}, 7},
            {BALL, .06, times(BODY, .95f), {0, -.47, front ? -.01f : .01f}, 6}, // knee
            {CYL, {.048, .055, .22}, CREAM, {0, -.6, 0}, 7},                    // sock
            {CYL, {.058, .064, .07}, "2f241d", {0, -.72, -.01}, 7},
        });
    }
    add(_pivot("Tail", Vector3(0, 1.2, .76), calf), {
        {ROD, {0, 0, -.1}, {0, -.5, .07}, .023, BODY, 5}, // from the rump
        {BALL, .06, "6e4329", {0, -.52, .08}, 6, {1, 1.6, 1}},
    });

    Node3D *head = _pivot("Head", Vector3(0, 1.14, -.52), calf);
    add(head, CYL, Vector3(.19, .27, .46), BODY, Vector3(0, .12, -.08), 10, Vector3(-.7, 0, 0));
    Node3D *face = frame(head, Vector3(0, .32, -.3));
    face->set_scale(Vector3(1.18, 1.18, 1.18));
    add(face, {
        {BALL, .24, BODY, {0, 0, 0}, 12, {.95, .92, 1}},
        {BALL, .12, BODY, {0, .15, .04}, 8, {1.4, .7, 1.1}},                       // forelock
        {BALL, .1, CREAM, {0, .06, -.21}, 8, {.7, 1.4, .45}},                      // blaze
        {BALL, .16, "e9c6b4", {0, -.12, -.24}, 10, {1.15, .85, .95}, {.25, 0, 0}}, // muzzle
        {BALL, .06, "c99a8a", {0, -.12, -.38}, 6, {1.6, .8, .4}},                  // nose
    });
    for (float s : SIDES)
        add(face, {
            {BALL, .022, "5a3a34", {.055f * s, -.1, -.4}, 5},
            {BALL, .055, DARK, {.17f * s, .05, -.17}, 8, {.8, 1, 1}},
            {BALL, .016, "ffffff", {.205f * s, .075, -.2}, 4},
            {BOX, {.012, .012, .07}, DARK, {.19f * s, .1, -.17}}, // lash
            {BALL, .11, BODY, {.28f * s, .08, .04}, 8, {1.5, .45, .85}, {0, 0, .35f * s}},
            {BALL, .07, "e8b8a8", {.3f * s, .075, 0}, 6, {1.4, .35, .7}, {0, 0, .35f * s}},
            {BALL, .03, "d9cdb2", {.1f * s, .22, .03}, 5, {1, .7, 1}}, // horn bud
        });
    return calf;
}

Node3D *Models::fox() {
    constexpr Paint COAT = "ef6c00", CREAM = "fff3e0", DARK = "212121", LEG = "4e342e";
    Node3D *fox = model({
        {CAPSULE, {.2, .8}, COAT, {0, .42, 0}, {QUARTER, 0, 0}},
        {BALL, .14, CREAM, {0, .36, -.27}, 12, {1, .8, 1.4}}, // chest
    });
    add(_pivot("Head", Vector3(0, .62, -.42), fox), {
        {BALL, .18, COAT, {0, 0, 0}, 12, {1, .9, 1}},
        {CYL, {0, .1, .22}, CREAM, {0, -.04, -.2}, 6, {-QUARTER, 0, 0}}, // snout
        {BALL, .035, DARK, {0, -.03, -.31}, 12},
        {BALL, .03, DARK, {-.08, .05, -.15}, 12},
        {BALL, .03, DARK, {.08, .05, -.15}, 12},
        {CYL, {0, .07, .16}, COAT, {-.1, .2, 0}, 4},
        {CYL, {0, .07, .16}, COAT, {.1, .2, 0}, 4},
    });
    add(fox, {
        {CAPSULE, {.1, .55}, COAT, {0, .5, .55}, {deg(60), 0, 0}},
        {BALL, .08, CREAM, {0, .62, .78}, 12},
        {CYL, {.04, .04, .3}, LEG, {-.1, .15, -.25}, 6},
        {CYL, {.04, .04, .3}, LEG, {-.1, .15, .25}, 6},
        {CYL, {.04, .04, .3}, LEG, {.1, .15, -.25}, 6},
        {CYL, {.04, .04, .3}, LEG, {.1, .15, .25}, 6},
    });
    return fox;
}

static Node3D *white_hen() { return Models::chicken(false); }
static Node3D *brown_hen() { return Models::chicken(true); }
static Node3D *cow() { return Models::cow("f7f4ee", "2d2d2d"); }

static const ViewerRow rows[] = {
    {"hen_white", white_hen, nullptr, [] { return Models::rig_single("rig_egg", Models::fn_node(white_hen)); }},
    {"hen_brown", brown_hen, nullptr, [] { return Models::rig_single("rig_hen", Models::fn_node(brown_hen)); }},
    {"cow", cow, nullptr, [] { return Models::rig_single("rig_milk", Models::fn_node(cow)); }},
    {"calf", Models::calf, nullptr, [] { return Models::rig_single("rig_calf", Models::fn_node(Models::calf)); }},
    {"fox", Models::fox},
};
static ViewerTable viewer(rows);
