#include "src/game/buildings.h"
#include "src/game/grill_food.h"
#include "tests/src/game/models_fixture.h"

#include <godot_cpp/classes/label3d.hpp>

#include <cmath>

using BuildingsTest = ModelsTest;

// Faces wind clockwise as seen from outside. A base on the floor adds nothing, whether it is there or not.
static float volume(const Ref<Mesh> &mesh) {
    const Array arrays = mesh->surface_get_arrays(0);
    const PackedVector3Array at = arrays[Mesh::ARRAY_VERTEX], normals = arrays[Mesh::ARRAY_NORMAL];
    float sum = 0;
    for (int64_t i = 0; i + 2 < at.size(); i += 3) {
        const Vector3 face = (at[i + 2] - at[i]).cross(at[i + 1] - at[i]).normalized();
        EXPECT_LT(normals[i].distance_to(face), 1e-5f) << "triangle " << i / 3;
        sum += at[i].dot(at[i + 2].cross(at[i + 1])) / 6;
    }
    return sum;
}

TEST_F(BuildingsTest, roofs_rest_on_solids_that_face_outward) {
    EXPECT_NEAR(volume(Buildings::prism(3, 2, .5f, "ffffff", Vector3(), model)->get_mesh()), 1.5f, 1e-5f);
    EXPECT_NEAR(volume(Buildings::prism(3, 2, 0, "ffffff", Vector3(), model)->get_mesh()), 0, 1e-5f);

    EXPECT_FLOAT_EQ(Buildings::gambrel(model, Vector3(1, 2, 3), 2.4f, 4, "6d4c41", "c0392b", "fafafa", .2f), 1.44f);
    const MeshInstance3D *barn = Object::cast_to<MeshInstance3D>(model->get_child(2));
    EXPECT_NEAR(volume(barn->get_mesh()), 2.4f * (.19f * .24f + .31f * (.24f + .36f)) * 16, 1e-4f);
    expect_near(barn->get_position(), Vector3(1, 2, 3));
}

TEST_F(BuildingsTest, gables_cover_their_walls) {
    const struct {
        Vector3 pos;
        float w, d, pitch, overhang;
        int courses, parts;
    } roofs[] = {
        {Vector3(0, 4, 0), 5.4f, 3, .72f, .17f, 5, 1 + 2 * (5 * (1 + 8) + 4) + 2}, // farmhouse
        {Vector3(1, 2, 3), .8f, 1, .5f, .1f, 2, 1 + 2 * (2 * (1 + 3) + 4) + 2},    // kennel: never under 3 joints
        {Vector3(0, 1, 0), 2, 2, 0, .2f, 3, 1 + 2 * (3 * (1 + 3) + 4) + 2},        // flat
        {Vector3(0, 1, 0), 2, 2, .6f, .2f, 0, 1 + 2 * 4 + 2},                      // bare
    };
    for (const auto &roof : roofs) {
        const Owned house(memnew(Node3D));
        Buildings::gable(house.get(), roof.pos, roof.w, roof.d, roof.pitch, "a5523a", "ffffff", roof.courses,
                         roof.overhang);
        EXPECT_EQ(house->get_child_count(), roof.parts);
        const AABB box = bounds(house.get());
        const Vector3 middle = box.get_center();
        EXPECT_NEAR(middle.x, roof.pos.x, .001f);
        EXPECT_NEAR(middle.z, roof.pos.z, .001f);
        EXPECT_NEAR(box.size.x, roof.w + 2 * roof.overhang + .11f, .001f);
        EXPECT_NEAR(box.size.z, roof.d + 2 * roof.overhang, .25f);
        EXPECT_NEAR(box.get_end().y, roof.pos.y + std::tan(roof.pitch) * roof.d / 2 + .235f, .001f);
    }
}

static std::string parts_text(Node3D *root) {
    std::string text;
    for (const MeshInstance3D *part : mesh_parts(root))
        text += text_of(String(transform_below(part, root))) + text_of(part_color(part).to_html()) + "\n";
    return text;
}

// Belts, workers and customers rely on what a factory covers.
TEST_F(BuildingsTest, factories) {
    constexpr float CHIMNEY = 2.86f, BELTS = 2.56f;
    const struct {
        const char *product;
        float top, front;
    } factories[] = {
        {"unknown", CHIMNEY, 1.68f},   {"bread", CHIMNEY, 1.96f},       {"flour", 5.37f, 1.86f},
        {"oil", 3.52f, 1.8f},          {"mayo", 3.28f, 1.86f},          {"cookies", 3.47f, 1.86f},
        {"donut", 3.53f, 1.79f},       {"cake", 3.39f, 1.79f},          {"icecream", 3.93f, 1.79f},
        {"meat", CHIMNEY, 3.05f},      {"drumstick", 3.37f, 3},         {"cheese", 3.05f, 1.79f},
        {"grilled_fish", 3.15f, 2.8f}, {"grilled_chicken", 3.3f, 2.8f}, {"steak", 3.44f, 2.8f},
        {"burger", 3.18f, 2.8f},
    };
    for (const auto &factory : factories) {
        SCOPED_TRACE(factory.product);
        const Owned made(Buildings::factory("8d6e63", "SIGN", factory.product));
        const Owned again(Buildings::factory("8d6e63", "SIGN", factory.product));
        EXPECT_TRUE(parts_text(made.get()) == parts_text(again.get())); // players see each other's farms

        const AABB box = bounds(made.get());
        EXPECT_NEAR(box.position.y, 0, .03f);
        EXPECT_NEAR(box.get_end().x, BELTS, .01f);
        EXPECT_NEAR(box.get_end().y, factory.top, .01f);
        EXPECT_NEAR(box.get_end().z, factory.front, .01f);

        Node3D *shown = Models::flatten(made.get(), String("machine_") + factory.product);
        EXPECT_EQ(mesh_parts(shown).size(), 1u);
        int signs = 0;
        for (int64_t i = 0; i < shown->get_child_count(); i++) {
            const Label3D *sign = Object::cast_to<Label3D>(shown->get_child(i));
            signs += sign && sign->get_text() == "SIGN";
        }
        EXPECT_EQ(signs, 1);
    }
}

TEST_F(BuildingsTest, the_mill_alone_turns) {
    const Owned sails(Buildings::anim("flour")), more(Buildings::anim("flour"));
    expect_near(sails->get_position(), Vector3(-.6f, 4.5f, .5f));
    EXPECT_EQ(mesh_parts(sails.get()).at(0)->get_mesh(), mesh_parts(more.get()).at(0)->get_mesh());
    for (const char *product : {"bread", "", "Flour"}) EXPECT_EQ(Buildings::anim(product), nullptr);
}

TEST_F(BuildingsTest, grill_food) {
    for (const char *dish : {"grilled_fish", "grilled_chicken", "steak", "burger"}) {
        SCOPED_TRACE(dish);
        const Owned raw(GrillFood::raw_piece(dish)), done(GrillFood::done_piece(dish)), served(GrillFood::plated(dish));
        EXPECT_FALSE(parts_text(raw.get()) == parts_text(done.get()));
        const AABB piece = bounds(done.get()), plate = bounds(served.get());
        EXPECT_LT(std::abs(piece.position.y), .1f);
        EXPECT_LT(plate.size.x, .6f);
        EXPECT_LT(plate.size.z, .36f);
    }
    for (auto build : {GrillFood::raw_piece, GrillFood::done_piece, GrillFood::plated})
        EXPECT_TRUE(mesh_parts(Owned(build("soup")).get()).empty());
}
