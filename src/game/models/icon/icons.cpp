#include "src/game/icon_models.h"

#include "src/game/models/kit/parts.h"
#include "src/game/models/kit/viewer_table.h"

#include <godot_cpp/classes/label3d.hpp>
#include <godot_cpp/classes/prism_mesh.hpp>
#include <godot_cpp/classes/surface_tool.hpp>

using namespace parts;

const Color &IconModels::GOLD() {
    static const Color color("ffc63a");
    return color;
}

// An upright sign, to be read from -z. `size`: height of a line in metres.
Label3D *IconModels::_sign(const String &text, float size, const Paint &color, const Vector3 &pos, Node3D *parent) {
    Label3D *sign = Models::label(text, 96, color, pos, parent, false, 10);
    sign->set_pixel_size(size / 96);
    sign->set_rotation(Vector3(0, PI, 0));
    sign->set_visibility_range_end(0); // 0: no limit, because the icon camera is far away
    return sign;
}

MeshInstance3D *IconModels::_star_mesh(float outer, float inner, float depth, const Paint &color) {
    constexpr int POINTS = 10;
    const auto point = [&](int i, float z) {
        const double angle = i * 2 * Math::PI / POINTS + Math::PI / 2, radius = i % 2 ? inner : outer;
        return Vector3(float(radius * std::cos(angle)), float(radius * std::sin(angle)), z);
    };
    const float front = -depth / 2, back = depth / 2;
    Ref<SurfaceTool> tool;
    tool.instantiate();
    tool->begin(Mesh::PRIMITIVE_TRIANGLES);
    tool->set_smooth_group(uint32_t(-1)); // flat shading
    for (int i = 0; i < POINTS; i++) {
        const int next = (i + 1) % POINTS;
        const Vector3 corners[] = {
            Vector3(0, 0, front), point(i, front),   point(next, front), //
            Vector3(0, 0, back),  point(next, back), point(i, back),     //
            point(i, front),      point(i, back),    point(next, back),  //
            point(i, front),      point(next, back), point(next, front),
        };
        for (const Vector3 &corner : corners) tool->add_vertex(corner);
    }
    tool->generate_normals();
    MeshInstance3D *star = memnew(MeshInstance3D);
    star->set_mesh(tool->commit());
    star->set_material_override(Models::mat(color, .4f, false));
    return star;
}

static void put(Node3D *parent, Node3D *child, const Vector3 &at, float yaw = 0) {
    child->set_position(at);
    child->set_rotation(Vector3(0, yaw, 0));
    parent->add_child(child);
}

static MeshInstance3D *add_prism(Node3D *parent, const Vector3 &size, const Paint &color, const Vector3 &at) {
    Ref<PrismMesh> mesh;
    mesh.instantiate();
    mesh->set_size(size);
    return Models::mi(mesh, color, at, parent);
}

// clang-format off

void IconModels::_coin(Node3D *parent, const Vector3 &pos, float tilt) {
    add(parent, {
        {CYL, {.07, .07, .022}, GOLD(), pos, 14, {tilt, 0, 0}},
        {CYL, {.05, .05, .026}, times(GOLD(), .85f), pos, 12, {tilt, 0, 0}},
    });
}

// ---- Also worn by the player: on the feet, on the back and above the head

Node3D *IconModels::sneaker(int side) {
    constexpr Paint SOLE = "fafafa", UPPER = "ff5a1f", FLASH = "ffeb3b", WHITE = "ffffff";
    const float s = float(side);
    return model({
        {BOX, {.17, .05, .3}, SOLE, {0, .025, .01}},
        {BALL, .085, SOLE, {0, .035, -.13}, 10, {1, .45, 1}},
        {BOX, {.175, .016, .3}, "29b6f6", {0, .055, .01}},
        {BALL, .1, UPPER, {0, .11, .03}, 12, {.82, .62, 1.55}},
        {BALL, .075, times(UPPER, .92f), {0, .09, -.11}, 10, {1.05, .7, 1.1}},
        {CYL, {.07, .075, .07}, times(UPPER, .75f), {0, .18, .08}, 10},
        {BOX, {.012, .035, .11}, FLASH, {s * .083f, .12, 0}, {.5, 0, 0}},
        {BOX, {.012, .035, .11}, FLASH, {s * .083f, .09, .07}, {.5, 0, 0}},
        {BOX, {.09, .012, .018}, WHITE, {0, .165, -.03}}, // laces
        {BOX, {.09, .012, .018}, WHITE, {0, .147, -.065}},
        {BOX, {.09, .012, .018}, WHITE, {0, .129, -.1}},
        {BALL, .05, WHITE, {s * .09f, .17, .14}, 8, {.25, .45, 1.5}, {-.5, 0, 0}}, // wing
        {BALL, .05, WHITE, {s * .09f, .2, .165}, 8, {.25, .45, 1.2}, {-.7, 0, 0}},
        {BALL, .05, WHITE, {s * .09f, .23, .19}, 8, {.25, .45, .9}, {-.9, 0, 0}},
    });
}

Node3D *IconModels::heart(const Paint &color, float size) {
    Node3D *root = memnew(Node3D);
    add_sized(root, Vector3(), size, {
        {BALL, .08, color, {-.065, 0, 0}, 10, {1, 1, .7}},
        {BALL, .08, color, {.065, 0, 0}, 10, {1, 1, .7}},
        {BOX, {.13, .13, .1}, color, {0, -.06, 0}, {0, 0, PI / 4}},
        {BALL, .022, "ffd1dc", {-.07, .03, -.05}, 6},
    });
    return root;
}

Node3D *IconModels::backpack() {
    constexpr Paint CLOTH = "2e7d5b", LEATHER = "5d4037";
    Node3D *root = model({
        {BOX, {.4, .44, .2}, CLOTH, {0, .24, 0}},
        {CYL, {.1, .1, .41}, lighter(CLOTH, .06f), {0, .46, 0}, 12, {0, 0, QUARTER}}, // bedroll
        {BOX, {.3, .2, .08}, times(CLOTH, .85f), {0, .17, .12}},                     // pocket
        {BOX, {.31, .025, .09}, "ffb300", {0, .27, .125}},
        {BOX, {.42, .06, .22}, LEATHER, {0, .36, 0}},
    });
    for (float s : SIDES)
        add(root, {
            {BOX, {.05, .16, .025}, LEATHER, {s * .1f, .4, .115}},
            {BOX, {.05, .035, .03}, "cfd8dc", {s * .1f, .31, .12}}, // buckle
            {BOX, {.06, .4, .03}, "4e342e", {s * .13f, .26, -.11}}, // shoulder strap
            {BOX, {.04, .24, .16}, times(CLOTH, .9f), {s * .215f, .18, 0}},
        });
    return root;
}

// ---- Boosts and tools

Node3D *IconModels::sneakers() {
    Node3D *root = memnew(Node3D);
    put(root, sneaker(-1), Vector3(-.11f, 0, .04f), .15f);
    put(root, sneaker(1), Vector3(.11f, 0, -.04f), -.1f);
    return root;
}

Node3D *IconModels::money_bag() {
    constexpr Paint SACK = "c9a066";
    Node3D *root = model({
        {BALL, .24, SACK, {0, .24, 0}, 14, {1, .95, .9}},
        {CYL, {.07, .11, .1}, times(SACK, .92f), {0, .48, 0}, 10},
        {CYL, {.085, .085, .035}, "8d5524", {0, .46, 0}, 10},
        {BALL, .06, SACK, {-.06, .56, 0}, 8, {1.2, .6, .8}, {0, 0, .6}},
        {BALL, .06, SACK, {.06, .56, 0}, 8, {1.2, .6, .8}, {0, 0, -.6}},
    });
    _sign("$", .3f, "2e7d32", Vector3(0, .25f, -.22f), root);
    _coin(root, Vector3(-.27f, .02f, -.12f), 0);
    _coin(root, Vector3(-.25f, .045f, -.13f), 0);
    _coin(root, Vector3(.25f, .06f, -.16f), 1.1f); // leans on the bag
    _coin(root, Vector3(.05f, .015f, -.26f), 0);
    return root;
}

Node3D *IconModels::happy() {
    Node3D *root = memnew(Node3D);
    put(root, Models::chicken(false), Vector3(), -.4f);
    put(root, heart("ff4f81", 1.5f), Vector3(.05f, .95f, 0));
    put(root, heart("ff80ab", .8f), Vector3(-.28f, .78f, 0));
    return root;
}

Node3D *IconModels::backpack_icon() {
    Node3D *root = memnew(Node3D);
    put(root, backpack(), Vector3(), PI); // turned so that its pocket faces the camera
    return root;
}

Node3D *IconModels::crates() {
    Node3D *root = memnew(Node3D);
    put(root, Models::item("egg"), Vector3(), -.25f);
    put(root, Models::item("milk"), Vector3(.04f, .36f, 0));
    put(root, Models::item("egg"), Vector3(0, .72f, 0), .25f);
    return root;
}

Node3D *IconModels::trophy() {
    const Color gold = GOLD();
    Node3D *root = model({
        {BOX, {.46, .12, .34}, "6d4c41", {0, .06, 0}},
        {BOX, {.36, .1, .26}, "5d4037", {0, .17, 0}},
        {BOX, {.2, .05, .012}, "ffe082", {0, .07, -.172}},
        {CYL, {.11, .14, .05}, times(gold, .9f), {0, .245, 0}, 16},
        {CYL, {.035, .05, .18}, gold, {0, .36, 0}, 12},
        {BALL, .06, gold, {0, .45, 0}, 12, {1, .6, 1}},
        {CYL, {.22, .08, .3}, gold, {0, .6, 0}, 18},
        {CYL, {.225, .225, .025}, lighter(gold, .2f), {0, .75, 0}, 18},
        {CYL, {.19, .19, .03}, times(gold, .65f), {0, .755, 0}, 18},
    });
    for (float s : SIDES)
        add(root, TORUS, Vector2(.055, .085), gold, Vector3(s * .23f, .62f, 0), Vector2i(64, 32),
            Vector3(QUARTER, 0, 0), Vector3(.9, 1, 1.3));
    put(root, _star_mesh(.13f, .055f, .04f, "fff176"), Vector3(0, .6f, -.17f));
    return root;
}

// ---- Bank

static constexpr Paint STONE = "eee6d6", TRIM = "cfc4ae";

static void add_bank_front(Node3D *root) {
    add(root, {
        {BOX, {.5, .8, .04}, "6d4c41", {0, .7, -.36}},
        {BOX, {.02, .8, .045}, "4e342e", {0, .7, -.365}}, // gap between the halves of the door
    });
    for (float s : SIDES)
        add(root, {
            {BALL, .025, IconModels::GOLD(), {s * .05f, .7, -.39}, 6},
            {BOX, {.36, .5, .04}, "90caf9", {s * .72f, .9, -.36}},
            {BOX, {.02, .5, .05}, "37474f", {s * .72f - .1f, .9, -.37}},
            {BOX, {.02, .5, .05}, "37474f", {s * .72f, .9, -.37}},
            {BOX, {.02, .5, .05}, "37474f", {s * .72f + .1f, .9, -.37}},
            {BOX, {.42, .05, .08}, TRIM, {s * .72f, .63, -.37}},
        });
    add(root, {{CYL, {.25, .25, .04}, "ffe082", {0, 1.1, -.357}, 14, {QUARTER, 0, 0}, {1, 1, .6}}});
    for (int i = 0; i < 4; i++) {
        const float x = float(-.95 + .633 * i);
        add(root, {
            {BOX, {.24, .07, .24}, STONE, {x, .335, -.55}},
            {CYL, {.085, .095, 1.12}, "fbf8f1", {x, .92, -.55}, 12},
            {BOX, {.26, .08, .26}, STONE, {x, 1.52, -.55}},
        });
    }
}

Node3D *IconModels::bank() {
    Node3D *root = model({
        {BOX, {2.6, .1, 1.7}, TRIM, {0, .05, 0}},
        {BOX, {2.48, .1, 1.58}, STONE, {0, .15, .06}},
        {BOX, {2.36, .1, 1.46}, TRIM, {0, .25, .12}},
        {BOX, {2.2, 1.25, 1.1}, "f5efe2", {0, .92, .2}},
    });
    add_bank_front(root);
    add(root, {
        {BOX, {2.5, .2, 1.6}, STONE, {0, 1.66, 0}},
        {BOX, {2.5, .04, .02}, TRIM, {0, 1.6, -.81}},
    });
    add_prism(root, Vector3(2.6f, .62f, 1.6f), "5e35b1", Vector3(0, 2.07f, 0));
    add_prism(root, Vector3(2.2f, .48f, .05f), STONE, Vector3(0, 2, -.79f));
    add(root, {{CYL, {.16, .16, .05}, GOLD(), {0, 1.97, -.82}, 16, {QUARTER, 0, 0}}});
    _sign("$", .22f, "6d4c41", Vector3(0, 1.96f, -.85f), root);
    add(root, BOX, Vector3(1.3, .24, .04), "37474f", Vector3(0, 1.66f, -.82f))->set_name("Sign");
    _sign("BANK", .2f, GOLD(), Vector3(0, 1.66f, -.85f), root);
    for (float s : SIDES)
        add(root, {
            {CYL, {.02, .025, .5}, "37474f", {s * 1.2f, .55, -.7}, 6},
            {BALL, .06, "fff3c4", {s * 1.2f, .84, -.7}, 8},
        });
    return root;
}

// The game renders these icons from the unbaked models.
static constexpr ViewerRow pictured(const char *name, Node3D *(*build)()) { return {name, build, nullptr, build}; }

static const ViewerRow rows[] = {
    pictured("icon_sneakers", IconModels::sneakers),
    pictured("icon_money_bag", IconModels::money_bag),
    pictured("icon_heart", [] { return IconModels::heart("ff4f81", 1); }),
    pictured("icon_happy", IconModels::happy),
    pictured("icon_backpack", IconModels::backpack_icon),
    pictured("icon_crates", IconModels::crates),
    pictured("icon_trophy", IconModels::trophy),
    pictured("icon_bank", IconModels::bank),
    {"gear_shoe", [] { return IconModels::sneaker(1); }},
    {"gear_bag", IconModels::backpack},
};
static ViewerTable viewer(rows);
