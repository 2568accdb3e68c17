#include "src/game/pet.h"

#include "src/game/models/kit/parts.h"
#include "src/game/models/kit/viewer_table.h"
#include "src/game/pet_models.h"
#include "src/texts.h"

using namespace parts;

// clang-format off

static Node3D *cat() {
    constexpr Paint FUR = "ff9800";
    Node3D *root = model({
        {CAPSULE, {.13, .48}, FUR, {0, .27, .02}, {QUARTER, 0, 0}},                  // body
        {BALL, .15, FUR, {0, .46, -.22}, 12, {1.05, .95, 1}},                        // head
        {BALL, .06, "fff3e0", {0, .41, -.35}, 8, {1.3, .8, .8}},                     // muzzle
        {CYL, {.03, .035, .45}, times(FUR, .85), {0, .48, .32}, 6, {deg(20), 0, 0}}, // tail
    });
    for (float s : SIDES)
        add(root, {
            {CYL, {0, .06, .13}, FUR, {s * .08f, .6f, -.22f}, 4},                // ear
            {BALL, .03, "2e7d32", {s * .06f, .5f, -.35f}, 6},                    // eye
            {CYL, {.04, .04, .22}, times(FUR, .92), {s * .07f, .11f, -.13f}, 6}, // legs
            {CYL, {.04, .04, .22}, times(FUR, .92), {s * .07f, .11f, .16f}, 6},
        });
    return root;
}

static Node3D *pig() {
    constexpr Paint SKIN = "f8a5c2", PINK = "f48fb1";
    Node3D *root = model({
        {BALL, .27, SKIN, {0, .36, .04}, 12, {1, .88, 1.3}},              // body
        {BALL, .18, SKIN, {0, .44, -.32}, 12},                            // head
        {CYL, {.08, .08, .08}, PINK, {0, .41, -.5}, 10, {QUARTER, 0, 0}}, // snout
        {BALL, .04, times(SKIN, .9), {0, .44, .38}, 6},                   // tail
    });
    for (float s : SIDES)
        add(root, {
            {BALL, .02, "880e4f", {s * .03f, .42f, -.545f}, 5},                  // nostril
            {BALL, .028, "212121", {s * .08f, .5f, -.45f}, 6},                   // eye
            {CYL, {0, .07, .1}, PINK, {s * .11f, .6f, -.28f}, 4},                // ear
            {CYL, {.055, .055, .2}, times(SKIN, .92), {s * .12f, .1f, -.16f}, 6}, // legs
            {CYL, {.055, .055, .2}, times(SKIN, .92), {s * .12f, .1f, .22f}, 6},
        });
    return root;
}

static Node3D *toy_dog() {
    constexpr Paint FUR = "a1662f";
    Node3D *root = model({
        {CAPSULE, {.17, .62}, FUR, {0, .36, .02}, {QUARTER, 0, 0}},     // body
        {BALL, .17, FUR, {0, .58, -.3}, 12, {1, 1, 1.05}},              // head
        {BOX, {.14, .12, .18}, "d7b48a", {0, .52, -.46}},               // muzzle
        {BALL, .04, "212121", {0, .56, -.56}, 6},                       // nose
        {CYL, {.03, .05, .32}, FUR, {0, .52, .36}, 6, {deg(50), 0, 0}}, // tail
        {BOX, {.26, .05, .05}, "e53935", {0, .5, -.2}},                 // collar
    });
    for (float s : SIDES)
        add(root, {
            {BALL, .028, "212121", {s * .07f, .64f, -.44f}, 6},               // eye
            {BOX, {.07, .16, .12}, "5d3a1a", {s * .15f, .6f, -.26f}},         // ear
            {CYL, {.05, .05, .3}, times(FUR, .9), {s * .1f, .15f, -.18f}, 6}, // legs
            {CYL, {.05, .05, .3}, times(FUR, .9), {s * .1f, .15f, .2f}, 6},
        });
    return root;
}

// clang-format on

Node3D *Pet::model(const String &kind) { return kind == "cat" ? cat() : kind == "dog" ? toy_dog() : pig(); }

static void hand_joints_to_core(Pet *pet, Node3D *rig) {
    const auto joint = [rig](const String &path) {
        return Object::cast_to<Node3D>(rig->get_node_or_null("Body/" + path));
    };
    Array legs;
    for (const String leg : {"FL", "FR", "HL", "HR"}) legs.append(Array::make(joint(leg), joint(leg + "/Low")));
    pet->core_rig(rig, legs, joint("Neck"), joint("Neck/Head"), joint("Neck/Head/Jaw"), joint("Tail"));
}

// Dog and horse walk on jointed legs; the others hop.
void Pet::_build_body() {
    body = parts::frame(this, Vector3());
    const String key = "pet_" + kind;
    if (kind == "dog" || kind == "horse") {
        Node3D *jointed = PetModels::skeleton(key, Models::fn_node(kind == "dog" ? PetModels::dog : PetModels::horse));
        body->add_child(jointed);
        hand_joints_to_core(this, jointed);
    } else {
        body->add_child(Models::baked(key, Models::builder([kind = kind] { return model(kind); })));
    }
    set_scale(Vector3(1, 1, 1) * (kind == "cat" ? 0.9f : kind == "dog" ? 1.25f : 1));
}

static const ViewerRow rows[] = {{"pet_cat", cat}, {"pet_pig", pig}, {"pet_toy_dog", toy_dog}};
static ViewerTable viewer(rows);
