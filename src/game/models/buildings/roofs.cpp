#include "src/game/buildings.h"
#include "src/game/models/kit/parts.h"
#include "src/game/models/kit/viewer_table.h"

#include <godot_cpp/classes/surface_tool.hpp>

using namespace parts;

// Solids of flat faces

static Ref<SurfaceTool> new_solid() {
    Ref<SurfaceTool> solid;
    solid.instantiate();
    solid->begin(Mesh::PRIMITIVE_TRIANGLES);
    return solid;
}

// Pass the corners counterclockwise, as seen from outside, so that (q - p) × (r - p) points outward. They are stored in
// reverse, because the engine expects them clockwise.
static void add_face(SurfaceTool *solid, const Vector3 &p, const Vector3 &q, const Vector3 &r) {
    const Vector3 normal = (q - p).cross(r - p).normalized();
    for (const Vector3 &corner : {p, r, q}) {
        solid->set_normal(normal);
        solid->add_vertex(corner);
    }
}

MeshInstance3D *Buildings::prism(float w, float d, float h, const Paint &color, const Vector3 &pos, Node3D *parent) {
    const float x = w / 2, z = d / 2;
    const Vector3 ridge_l(-x, h, 0), ridge_r(x, h, 0);
    const Vector3 back_l(-x, 0, -z), back_r(x, 0, -z), front_l(-x, 0, z), front_r(x, 0, z);
    const Ref<SurfaceTool> solid = new_solid();
    const Vector3 faces[][3] = {
        {back_r, ridge_r, front_r},  {back_l, front_l, ridge_l},  // ends
        {front_l, front_r, ridge_r}, {front_l, ridge_r, ridge_l}, // slopes
        {back_l, ridge_l, ridge_r},  {back_l, ridge_r, back_r},   //
        {back_l, back_r, front_r},   {back_l, front_r, front_l},  // bottom
    };
    for (const auto &[p, q, r] : faces) add_face(solid.ptr(), p, q, r);
    return Models::mi(solid->commit(), color, pos, parent);
}

// Roofs whose ridge runs along x

// The back (s = -1) or the front (1) of a roof. at() returns the point `away` metres down the slope from the ridge and
// `lift` metres above its surface.
struct Slope {
    Vector3 ridge, down, out, turn;

    Slope(const Vector3 &ridge, float s, float pitch)
        : ridge(ridge), down(0, -std::sin(pitch), s * std::cos(pitch)), out(0, std::cos(pitch), s * std::sin(pitch)),
          turn(s * pitch, 0, 0) {}
    Vector3 at(float away, float lift) const { return ridge + down * away + out * lift; }
};

// Rows across a slope, each lapping over the next one; their joints are staggered.
struct Shingles {
    float length, width, overlap, thickness, joint_lift;
    int joints;

    void lay(Node3D *parent, const Slope &slope, int row, float lift, const Paint &color) const {
        const Vector3 centre = slope.at((float(row) + .5f) * width, lift);
        add(parent, BOX, Vector3(length, thickness, width + overlap), color, centre, slope.turn);
        const float first = row % 2 ? 1 : .5f;
        for (int j = 0; j < joints; j++) {
            const float x = (float(j) + first) * length / (float(joints) + .5f) - length / 2;
            add(parent, BOX, Vector3(.025f, thickness + .005f, width * .8f), times(color, .75f),
                centre + Vector3(x, 0, 0) + slope.out * joint_lift, slope.turn);
        }
    }
};

void Buildings::gable(Node3D *parent, const Vector3 &pos, float w, float d, float pitch, const Paint &roof,
                      const Paint &wall, int courses, float overhang) {
    const float rise = float(std::tan(double(pitch)) * double(d) / 2);
    prism(w, d, rise, times(wall, .94f), pos, parent);

    const Vector3 ridge(pos.x, pos.y + (rise + .06f), pos.z);
    const float length = w + 2 * overhang, slant = (d / 2 + overhang) / std::cos(pitch);
    const Shingles shingles{length, slant / float(courses), .05f, .07f, .006f, MAX(3, int(length / .7f))};
    const Ref<RandomNumberGenerator> rng = mdl::make_rng(int64_t(Color(roof).to_rgba32() % 997) + courses);
    for (float s : SIDES) {
        const Slope slope(ridge, s, pitch);
        for (int row = 0; row < courses; row++) {
            const float shade = float(rng->randf_range(-.06, .06));
            shingles.lay(parent, slope, row, .04f + .012f * float(row),
                         times(row % 2 ? times(roof, .9f) : roof, 1 - shade));
        }
        add(parent, {
                        {BOX, {length + .04f, .1, .1}, times(roof, .65f), slope.at(slant, .02f), slope.turn}, // eave
                        {BOX,
                         {w + .02f, .05, .04},
                         times(wall, .55f),
                         Vector3(pos.x, pos.y - .03f, pos.z + s * (d / 2 + .005f))}, // shadow of the eave
                    });
        for (float end : SIDES)
            add(parent, BOX, Vector3(.07, .13, slant + .04f), times(roof, .6f),
                slope.at(slant / 2, .06f) + Vector3(end * (length / 2 + .02f), 0, 0), slope.turn);
    }
    add(parent, {
                    {BOX, {length + .06f, .14, .22}, times(roof, .7f), ridge + Vector3(0, .07, 0)},
                    {BOX, {length + .08f, .05, .12}, lighter(roof, .15f), ridge + Vector3(0, .15, 0)},
                });
}

// All factory roofs have the same pitch.
static constexpr double PITCH = .55;
static constexpr float WALL_TOP = 1.63f;

Color Buildings::_natural(const Paint &color) { return times(mixed(color, "8a5240", .3f), .94f); }

void Buildings::_roof(Node3D *node, const Paint &body, const Paint &wall) {
    constexpr Paint EARTH = "7b6a55";
    constexpr float SLANT = 1.61872f;
    const Color roof = _natural(body);
    const float rise = float(std::tan(PITCH) * 1.2);
    prism(3.2, 2.4, rise, times(wall, .94f), Vector3(0, WALL_TOP, 0), node);

    const Vector3 ridge(0, (rise + WALL_TOP) + .06f, 0);
    constexpr Shingles SHINGLES{3.56f, SLANT / 8, .04f, .06f, .008f, 9};
    const Ref<RandomNumberGenerator> rng = mdl::make_rng(Color(roof).to_rgba32() % 1000);
    for (float s : SIDES) {
        const Slope slope(ridge, s, PITCH);
        for (int row = 0; row < 8; row++) {
            const float shade = float(rng->randf_range(-.04, .1));
            SHINGLES.lay(node, slope, row, .04f + .01f * float(row), times(roof, 1 - shade));
        }
        const Vector3 eave = slope.at(SLANT, .02f);
        add(node,
            {
                {BOX, {3.6, .1, .1}, times(roof, .65f), eave, slope.turn},
                {CYL, {.055, .055, 3.56}, "9aa3a8", eave + Vector3(0, -.07, s * .05f), 6, {0, 0, QUARTER}}, // gutter
            });
    }
    add(node,
        {
            {CYL, {.04, .04, 1.68}, "8f989d", {-1.66, .84, 1.3}, 6}, // downpipes
            {CYL, {.04, .04, 1.68}, "8f989d", {1.66, .84, 1.3}, 6},
            {BOX, {3.22, .16, 2.42}, mixed(times(wall, .72f), EARTH, .4f), {0, .34, 0}}, // mud splashed on the walls
            {BOX, {3.62, .14, .22}, times(roof, .7f), ridge + Vector3(0, .07, 0)},
        });
}

Node3D *Buildings::_roof_prop(Node3D *parent) {
    return frame(parent, Vector3(-.55, float(1.63 + .18 + 1.2 * std::tan(PITCH)), .05));
}

// Barn roofs, whose ridge runs along z

static Vector3 on_profile(const Vector2 &at, float z) { return Vector3(at.x, at.y, z); }

float Buildings::_gambrel_h(const Array &profile, float x) {
    for (int64_t k = 0; k + 1 < profile.size(); k++) {
        const Vector2 a = profile[k], b = profile[k + 1];
        if (a.x <= x && x <= b.x) return a.y + (b.y - a.y) * (x - a.x) / (b.x - a.x);
    }
    return 0;
}

static Ref<ArrayMesh> gambrel_solid(const Vector2 *profile, float back, float front) {
    const Ref<SurfaceTool> solid = new_solid();
    const auto corner = [&](int k, float z) { return on_profile(profile[k], z); };
    for (int i = 1; i <= 3; i++) add_face(solid.ptr(), corner(0, back), corner(i, back), corner(i + 1, back));
    for (int i = 1; i <= 3; i++) add_face(solid.ptr(), corner(0, front), corner(i + 1, front), corner(i, front));
    for (int k = 0; k < 4; k++) {
        add_face(solid.ptr(), corner(k, back), corner(k + 1, front), corner(k + 1, back));
        add_face(solid.ptr(), corner(k, back), corner(k, front), corner(k + 1, front));
    }
    return solid->commit();
}

float Buildings::gambrel(Node3D *parent, const Vector3 &pos, float length, float span, const Paint &roof,
                         const Paint &wall, const Paint &trim, float overhang) {
    const Vector2 profile[] = {Vector2(-.5, 0) * span, Vector2(-.31, .24) * span, Vector2(0, .36) * span,
                               Vector2(.31, .24) * span, Vector2(.5, 0) * span}; // eave, knee, ridge, knee, eave
    const float half = length / 2, ridge_height = .36f * span;
    Models::mi(gambrel_solid(profile, -half, half), wall, pos, parent);

    Array outline;
    for (const Vector2 &point : profile) outline.push_back(point);
    for (float end : SIDES)
        for (int i = 1; i <= 12; i++) { // battens on the gable
            const float x = -span / 2 + float(i) * span / 13, height = _gambrel_h(outline, x) - .04f;
            add(parent, BOX, Vector3(.03, height, .025), times(wall, .82f),
                pos + Vector3(x, height / 2, end * (half + .012f)));
        }

    const Ref<RandomNumberGenerator> rng = mdl::make_rng(Color(roof).to_rgba32() % 991);
    const float roof_length = length + 2 * overhang;
    const int joints = MAX(3, int(roof_length / .6f));
    for (int k = 0; k < 4; k++) {
        Vector2 a = profile[k], b = profile[k + 1];
        const Vector2 along = (b - a).normalized(), out(-along.y, along.x);
        if (k == 0) a -= along * overhang;
        if (k == 3) b += along * overhang;
        const bool steep = k == 0 || k == 3;
        const int rows = steep ? 3 : 2;
        const float slant = (b - a).length(), width = slant / float(rows);
        const Vector3 turn(0, 0, std::atan2(along.y, along.x));
        for (int row = 0; row < rows; row++) {
            const float shade = float(rng->randf_range(-.05, .05));
            const Color color = times(row % 2 ? times(roof, .9f) : roof, 1 - shade);
            const Vector2 centre = a + along * ((float(row) + .5f) * width) + out * (.045f + .008f * float(row));
            add(parent, BOX, Vector3(width + .04f, .08, roof_length), color, pos + on_profile(centre, 0), turn);
            const float first = row % 2 ? 1 : .5f;
            for (int j = 0; j < joints; j++) {
                const float z = (float(j) + first) * roof_length / (float(joints) + .5f) - roof_length / 2;
                add(parent, BOX, Vector3(width * .8f, .085, .025), times(color, .75f),
                    pos + on_profile(centre + out * .005f, z), turn);
            }
        }
        for (float end : SIDES) // verges
            add(parent, BOX, Vector3(slant + .06f, .12, .08), trim,
                pos + on_profile((a + b) / 2 + out * .06f, end * (roof_length / 2 + .02f)), turn);
        if (!steep)
            add(parent, BOX, Vector3(.1, .1, roof_length + .04f), times(roof, .65f),
                pos + on_profile((k == 1 ? a : b) + out * .1f, 0));
    }
    const Vector2 eave = profile[0] - (profile[1] - profile[0]).normalized() * overhang;
    for (float s : SIDES)
        add(parent, BOX, Vector3(.1, .12, roof_length + .04f), times(roof, .65f),
            pos + Vector3(-s * eave.x, eave.y + .02f, 0));
    add(parent, BOX, Vector3(.24, .14, roof_length + .06f), times(roof, .7f), pos + Vector3(0, ridge_height + .09f, 0));
    return ridge_height;
}

// On walls

void Buildings::siding(Node3D *parent, const Vector3 &pos, const Vector2 &size, const Paint &color, int rows) {
    for (int i = 1; i <= rows; i++)
        add(parent, BOX, Vector3(size.x, .035, .03), color,
            Vector3(pos.x, pos.y - size.y / 2 + float(i) * size.y / float(rows + 1), pos.z));
}

void Buildings::_awning(Node3D *parent, const Paint &color, float front_z) {
    constexpr Paint WHITE = "fafafa";
    for (int i = 0; i < 8; i++) {
        const float x = (float(i) + .5f) * .4f - 1.6f;
        const Paint stripe = i % 2 ? WHITE : color;
        add(parent, {
                        {BOX, {.4, .05, .62}, stripe, {x, 1.42, front_z + .3f}, {.42, 0, 0}},
                        {BOX, {.4, .14, .03}, stripe, {x, 1.24, front_z + .58f}},
                    });
    }
}

static Node3D *on_walls(const Vector3 &size, void (*add_roof)(Node3D *, const Vector3 &)) {
    Node3D *root = model({{BOX, size, "f5efe0", {0, size.y / 2, 0}}});
    add_roof(root, Vector3(0, size.y, 0));
    return root;
}

static Node3D *gable_sample() {
    return on_walls(Vector3(4, 1.5, 2.6), [](Node3D *root, const Vector3 &top) {
        Buildings::gable(root, top, 4, 2.6, .6f, "a5523a", "f5efe0", 5, .18f);
        Buildings::siding(root, Vector3(0, .75, 1.3), Vector2(4, 1.5), "c9bfa8", 6);
    });
}

static Node3D *gambrel_sample() {
    return on_walls(Vector3(4, 1.5, 2.4), [](Node3D *root, const Vector3 &top) {
        Buildings::gambrel(root, top, 2.4, 4, "6d4c41", "c0392b", "fafafa", .2f);
    });
}

static const ViewerRow rows[] = {
    {"roof_gable", gable_sample, "house_"},
    {"roof_gambrel", gambrel_sample, "house_"},
};
static ViewerTable viewer(rows);
