#include "src/game/avatar_models.h"

#include "src/game/models/kit/parts.h"
#include "src/game/models/kit/viewer_table.h"

using namespace parts;

// A bust faces -z; the middle of its head is the origin.

const Vector2i &AvatarModels::ICON() {
    static const Vector2i size(192, 192);
    return size;
}

const Vector3 &AvatarModels::VIEW() {
    static const Vector3 view(-.2f, .08f, -1);
    return view;
}

// clang-format off

const Array &AvatarModels::SKIN() {
    static const Array light_to_dark = Array::make("f8d9bf", "f2c29b", "e0a978", "c68652",
                                                   "9a5f36", "6e4127");
    return light_to_dark;
}

const Array &AvatarModels::PRESETS() {
    static const Array presets = Array::make(
        person_look({{"id", "b1"}, {"skin", 1}, {"style", "short"}, {"hair", "6b3b1f"}, {"shirt", "e53935"},
                     {"bg", "ffe082"}}),
        person_look({{"id", "b2"}, {"skin", 3}, {"style", "cap"}, {"hair", "2b1d16"}, {"shirt", "fafafa"},
                     {"bg", "b3e5fc"}, {"cap", "1e88e5"}}),
        person_look({{"id", "b3"}, {"skin", 0}, {"style", "short"}, {"hair", "c58b3a"}, {"shirt", "43a047"},
                     {"bg", "c5e1a5"}, {"hat", "f2c14e"}}),
        person_look({{"id", "b4"}, {"skin", 5}, {"style", "curly"}, {"hair", "1b1210"}, {"shirt", "ffb300"},
                     {"bg", "ffccbc"}}),
        person_look({{"id", "b5"}, {"skin", 0}, {"style", "spiky"}, {"hair", "f4d36b"}, {"shirt", "3949ab"},
                     {"bg", "d1c4e9"}}),
        person_look({{"id", "b6"}, {"skin", 4}, {"style", "buzz"}, {"hair", "1b1210"}, {"shirt", "00897b"},
                     {"bg", "b2dfdb"}, {"glasses", true}}),
        person_look({{"id", "b7"}, {"skin", 2}, {"style", "short"}, {"hair", "4e342e"}, {"shirt", "8d6e63"},
                     {"bg", "ffe0b2"}, {"acc", "cowboy"}}),
        person_look({{"id", "b8"}, {"skin", 1}, {"style", "side"}, {"hair", "c0562b"}, {"shirt", "5e35b1"},
                     {"bg", "f8bbd0"}, {"freckles", true}}),
        person_look({{"id", "g1"}, {"girl", true}, {"skin", 1}, {"style", "long"}, {"hair", "6b3b1f"},
                     {"shirt", "ec407a"}, {"bg", "fff59d"}}),
        person_look({{"id", "g2"}, {"girl", true}, {"skin", 2}, {"style", "hijab"}, {"shirt", "ad1457"},
                     {"bg", "ffe0ec"}, {"scarf", "f06292"}}),
        person_look({{"id", "g3"}, {"girl", true}, {"skin", 0}, {"style", "pigtails"}, {"hair", "f2cf6a"},
                     {"shirt", "29b6f6"}, {"bg", "ffccbc"}}),
        person_look({{"id", "g4"}, {"girl", true}, {"skin", 4}, {"style", "bun"}, {"hair", "1b1210"},
                     {"shirt", "ffa000"}, {"bg", "b2ebf2"}, {"flower", "ff7043"}}),
        person_look({{"id", "g5"}, {"girl", true}, {"skin", 1}, {"style", "hijab"}, {"shirt", "00695c"},
                     {"bg", "e1f5fe"}, {"scarf", "26a69a"}}),
        person_look({{"id", "g6"}, {"girl", true}, {"skin", 5}, {"style", "puffs"}, {"hair", "1b1210"},
                     {"shirt", "8e24aa"}, {"bg", "c8e6c9"}}),
        person_look({{"id", "g7"}, {"girl", true}, {"skin", 0}, {"style", "ponytail"}, {"hair", "b5452a"},
                     {"shirt", "fafafa"}, {"bg", "dcedc8"}, {"cap", "e53935"}}),
        person_look({{"id", "g8"}, {"girl", true}, {"skin", 3}, {"style", "hijab"}, {"shirt", "f2c14e"},
                     {"bg", "fce4ec"}, {"scarf", "7e57c2"}, {"glasses", true}}));
    return presets;
}

Dictionary AvatarModels::preset(const String &id) {
    for (const Variant &preset : PRESETS()) {
        const Dictionary look = preset;
        if (String(look["id"]) == id) return look;
    }
    return {};
}

void AvatarModels::_face(Node3D *head, const Paint &skin, const Paint &hair, bool girl, const Dictionary &look) {
    constexpr Paint WHITE = "ffffff", LASH = "2b1d16";
    add(head, {{BALL, .27, skin, {0, 0, 0}, 18, {1, 1.02, 1}}});
    const bool ears = String(look.get("style", "")) != "hijab"; // they would stick through the scarf
    for (float s : SIDES) {
        if (ears) add(head, {{BALL, .06, times(skin, .94f), {s * .265f, 0, 0}, 8, {.6, 1, .8}}});
        add(head, {
            {BALL, .045, "f28b82", {s * .15f, -.07, -.21}, 8, {1, .6, .4}},    // cheek
            {BALL, .052, WHITE, {s * .095f, .04, -.23}, 10, {1, 1.15, .5}},    // eye
            {BALL, .034, "3e2723", {s * .095f, .035, -.255}, 8, {1, 1.1, .5}}, // pupil
            {BALL, .011, WHITE, {s * .095f + .012f, .05, -.272}, 5},           // glint, on the same side of both eyes
            {BOX, {.09, girl ? .02f : .026f, .03}, times(hair, .75f), {s * .095f, .125, -.245}, {0, 0, s * .04f}},
        });
        if (girl)
            add(head, {
                {BOX, {.032, .012, .012}, LASH, {s * .13f, .07, -.255}, {0, 0, s * -.4f}},
                {BOX, {.032, .012, .012}, LASH, {s * .146f, .082, -.255}, {0, 0, s * -.7f}},
            });
    }
    add(head, {{BALL, .045, times(skin, .92f), {0, -.03, -.27}, 8, {1, .9, 1}}});
    for (int k = -3; k <= 3; k++) { // smile
        const float t = float(k) / 3;
        add(head, BALL, .017f, girl ? "c75b6b" : "8d3b3b",
            Vector3(.065f * t, -.15f + .03f * t * t, -.258f + .02f * t * t), 6);
    }
    if (!look.get("freckles", false)) return;
    for (float s : SIDES)
        for (const Vector2 &at : {Vector2(.12f, -.03f), Vector2(.15f, -.05f), Vector2(.18f, -.03f)})
            add(head, BALL, .009f, times(skin, .7f), Vector3(s * at.x, at.y, -.25f), 4);
}

void AvatarModels::_hair_cap(Node3D *head, const Paint &hair, bool fringe) {
    add(head, {{BALL, .287, hair, {0, .08, .05}, 12, {1, .86, .98}}});
    if (fringe) add(head, {{BALL, .19, hair, {.04, .2, -.2}, 10, {1, .36, .42}, {-.5, 0, -.25}}});
}

// Curls spread over a ball by the golden angle. Unless `full`, its lower part and the face stay free.
void AvatarModels::_curls(Node3D *parent, const Paint &color, int count, float radius, float size, bool full) {
    for (int i = 0; i < count; i++) {
        Vector3 at = on_ball(i, count, full ? 2 : 1.15f) * radius;
        if (!full) {
            if (at.z < -.12f && at.y < .17f) continue;
            at += Vector3(0, .07f, .03f);
        }
        add(parent, BALL, size, lighter(color, .05f * float(i % 3)), at, 8);
    }
}

void AvatarModels::_hijab(Node3D *head, Node3D *root, const Paint &scarf) {
    add(head, {{BALL, .3, scarf, {0, .05, .075}, 18, {1.02, 1.12, .95}}});
    add(root, {
        {CYL, {.21, .4, .34}, scarf, {0, -.38, .04}, 20},
        {BALL, .25, scarf, {0, -.24, .03}, 14, {1, .9, .9}},
    });
    add(head, {{BALL, .03, "fff59d", {.17, -.18, -.19}, 6}}); // pin
}

MeshInstance3D *AvatarModels::_ring(float inner, float outer, const Paint &color, const Vector3 &pos, Node3D *parent) {
    return add(parent, TORUS, Vector2(inner, outer), color, pos, Vector2i(24, 8), Vector3(QUARTER, 0, 0));
}

// ---- Hair

// Adds a cap: its crown, and a visor that lies above the eyebrows.
static void add_cap(Node3D *head, const Paint &cap, const Part &crown, float visor_y) {
    add(head, {
        crown,
        {CYL, {.2, .2, .03}, times(cap, .88f), {0, visor_y, -.27}, 14, {}, {1, 1, .75}},
    });
}

static void add_cap_hair(Node3D *head, const Paint &hair, const Dictionary &look) {
    const Color cap = look.get("cap", "e53935");
    AvatarModels::_hair_cap(head, hair, false);
    add_cap(head, cap, {BALL, .288, cap, {0, .12, .06}, 12, {1, .75, 1}}, .17f);
    add(head, {{BALL, .03, times(cap, .75f), {0, .335, .06}, 6}}); // button
}

static void add_spikes(Node3D *head, const Paint &hair, const Dictionary &) {
    AvatarModels::_hair_cap(head, hair, false);
    for (int i = -3; i <= 3; i++) {
        const float angle = .38f * float(i), aside = std::fabs(angle);
        add(head, CYL, Vector3(0, .075f, .2f), hair,
            Vector3(.17f * std::sin(angle), .27f - .05f * aside, -.02f + .04f * aside), 6,
            Vector3(-.35f, 0, -.9f * angle));
    }
}

static void add_curly(Node3D *head, const Paint &hair, const Dictionary &) {
    AvatarModels::_hair_cap(head, hair, false);
    AvatarModels::_curls(head, hair, 26, .285f, .075f, false);
}

static void add_buzz(Node3D *head, const Paint &hair, const Dictionary &) {
    add(head, {{BALL, .278, lighter(hair, .08f), {0, .07, .04}, 12, {1, .84, .98}}});
}

static void add_side_sweep(Node3D *head, const Paint &hair, const Dictionary &) {
    AvatarModels::_hair_cap(head, hair, false);
    add(head, {{BALL, .2, hair, {.07, .21, -.18}, 10, {1.15, .36, .5}, {-.45, 0, -.35}}});
}

static void add_long(Node3D *head, const Paint &hair, const Dictionary &) {
    AvatarModels::_hair_cap(head, hair, true);
    add(head, {
        {BALL, .26, hair, {0, -.2, .12}, 12, {1.05, 1.1, .6}},
        {BALL, .12, hair, {-.25, -.22, .02}, 10, {.62, 1.9, .8}},
        {BALL, .12, hair, {.25, -.22, .02}, 10, {.62, 1.9, .8}},
    });
}

static void add_bun(Node3D *head, const Paint &hair, const Dictionary &) {
    AvatarModels::_hair_cap(head, hair, true);
    add(head, {{BALL, .14, hair, {0, .31, .13}, 12}});
}

static void add_pigtails(Node3D *head, const Paint &hair, const Dictionary &) {
    AvatarModels::_hair_cap(head, hair, true);
    for (float s : SIDES)
        add(head, {
            {BALL, .13, hair, {s * .34f, -.02, .08}, 10, {.85, 1.35, .85}},
            {BALL, .045, "ec407a", {s * .3f, .12, .06}, 8}, // tie
        });
}

static void add_ponytail(Node3D *head, const Paint &hair, const Dictionary &look) {
    AvatarModels::_hair_cap(head, hair, !look.has("cap")); // a fringe would stick through the cap
    add(head, {
        {BALL, .12, hair, {.24, -.26, .04}, 10, {.62, 1.7, .7}},
        {BALL, .04, "ffd54f", {.25, -.04, .05}, 8, {1.2, .8, 1.2}}, // tie
    });
    if (!look.has("cap")) return;
    const Color cap = look["cap"];
    add_cap(head, cap, {BALL, .29, cap, {0, .13, .06}, 12, {1, .72, 1}}, .18f);
}

static void add_puffs(Node3D *head, const Paint &hair, const Dictionary &) {
    AvatarModels::_hair_cap(head, hair, true);
    for (float s : SIDES) {
        Node3D *puff = frame(head, Vector3(s * .21f, .27f, .05f));
        AvatarModels::_curls(puff, hair, 12, .11f, .06f, true);
        add(puff, {{BALL, .1, hair, {0, 0, 0}, 12}});
    }
}

static void add_short(Node3D *head, const Paint &hair, const Dictionary &look) {
    AvatarModels::_hair_cap(head, hair, false);
    if (look.has("hat") || look.has("acc")) return; // no tufts where a hat's band is
    for (float x : {-.1f, 0.f, .1f}) add(head, {{BALL, .09, hair, {x, .24, -.17}, 8, {1, .6, .9}, {-.4, 0, 0}}});
}

static constexpr struct {
    const char *style;
    void (*add_hair)(Node3D *head, const Paint &hair, const Dictionary &look);
} STYLES[] = {
    {"cap", add_cap_hair},      {"spiky", add_spikes}, {"curly", add_curly}, {"buzz", add_buzz},
    {"side", add_side_sweep},   {"long", add_long},    {"bun", add_bun},     {"pigtails", add_pigtails},
    {"ponytail", add_ponytail}, {"puffs", add_puffs},
};

static void add_hair(Node3D *head, const Paint &hair, const String &style, const Dictionary &look) {
    for (const auto &row : STYLES)
        if (style == row.style) return row.add_hair(head, hair, look);
    add_short(head, hair, look);
}

// ---- Hats, flowers and glasses

static void add_hat(Node3D *head, const Paint &hat) {
    add(head, {
        {CYL, {.42, .42, .035}, hat, {0, .2, 0}, 18},
        {CYL, {.2, .25, .22}, hat, {0, .32, 0}, 14},
        {CYL, {.255, .255, .05}, "c0392b", {0, .25, 0}, 14},
    });
}

static void add_flower(Node3D *head, const Paint &petals) {
    ring(5, [&](int, float angle) {
        add(head, BALL, .035f, petals, Vector3(.2f + .035f * std::cos(angle), .2f + .035f * std::sin(angle), -.17f), 6);
    });
    add(head, {{BALL, .025, "ffeb3b", {.2, .2, -.19}, 6}});
}

static void add_glasses(Node3D *head) {
    constexpr Paint RIM = "37474f";
    for (float s : SIDES) AvatarModels::_ring(.05f, .068f, RIM, Vector3(s * .095f, .04f, -.285f), head);
    add(head, {{BOX, {.06, .014, .014}, RIM, {0, .05, -.29}}});
}

Node3D *AvatarModels::bust(const Dictionary &look) {
    const Color skin = SKIN()[CLAMP(int(look.get("skin", 1)), 0, int(SKIN().size()) - 1)];
    const Color hair = look.get("hair", "3e2723"), shirt = look.get("shirt", "e53935");
    const String style = look.get("style", "short");
    const bool hijab = style == "hijab";

    Node3D *root = model({{BALL, .4, shirt, {0, -.5, .03}, 18, {1.12, .48, .78}}});
    if (!hijab)
        add(root, {
            {CYL, {.13, .17, .08}, times(shirt, .86f), {0, -.3, 0}, 14}, // collar
            {CYL, {.1, .11, .18}, times(skin, .94f), {0, -.22, 0}, 12},  // neck
        });
    Node3D *head = frame(root, Vector3());
    _face(head, skin, hair, look.get("girl", false), look);
    if (hijab)
        _hijab(head, root, look.get("scarf", "f06292"));
    else
        add_hair(head, hair, style, look);
    if (look.has("hat")) add_hat(head, look["hat"]);
    if (look.has("acc")) Models::_accessory(look["acc"], head);
    if (look.has("flower")) add_flower(head, look["flower"]);
    if (look.get("glasses", false)) add_glasses(head);
    return root;
}

template <int I> static Node3D *preset_bust() { return AvatarModels::bust(AvatarModels::PRESETS()[I]); }
template <int I> static constexpr ViewerRow row(const char *name) {
    return {name, preset_bust<I>, nullptr, preset_bust<I>}; // the game shows busts only in pictures, unbaked
}

static const ViewerRow rows[] = {
    row<0>("avatar_b1"),  row<1>("avatar_b2"),  row<2>("avatar_b3"),  row<3>("avatar_b4"),
    row<4>("avatar_b5"),  row<5>("avatar_b6"),  row<6>("avatar_b7"),  row<7>("avatar_b8"),
    row<8>("avatar_g1"),  row<9>("avatar_g2"),  row<10>("avatar_g3"), row<11>("avatar_g4"),
    row<12>("avatar_g5"), row<13>("avatar_g6"), row<14>("avatar_g7"), row<15>("avatar_g8"),
};
static ViewerTable viewer(rows);
