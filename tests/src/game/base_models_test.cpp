#include "src/game/parts.h"
#include "src/game/viewer_table.h"
#include "tests/src/game/models_fixture.h"

#include <godot_cpp/classes/box_mesh.hpp>
#include <godot_cpp/classes/cylinder_mesh.hpp>

using namespace parts;

// What other code relies on in the models of the farm: joints, cuts, reels, heights, and the same scenery everywhere.
class BaseModelsTest : public ModelsTest {};

TEST_F(BaseModelsTest, animals_hang_their_limbs_from_joints) {
    const struct {
        const char *name;
        Node3D *(*build)();
        const char *joints;
        Vector3 size;
    } animals[] = {
        {"hen", [] { return Models::chicken(true); }, "Head 0 0.52 -0.22, Leg0 -0.09 0.24 0.02, Leg1 0.09 0.24 0.02",
         Vector3(0.55f, 0.9f, 0.92f)},
        {"cow", [] { return Models::cow("f7f4ee", "2d2d2d"); },
         "Leg0 -0.24 0.66 -0.5, Leg1 0.24 0.66 -0.5, Leg2 -0.24 0.66 0.52, Leg3 0.24 0.66 0.52, Tail 0 1.18 0.88, "
         "Head 0 1.12 -0.6",
         Vector3(0.92f, 1.72f, 2.43f)},
        {"calf", Models::calf,
         "Leg0 -0.2 0.76 -0.42, Leg1 0.2 0.76 -0.42, Leg2 -0.2 0.76 0.44, Leg3 0.2 0.76 0.44, Tail 0 1.2 0.76, "
         "Head 0 1.14 -0.52",
         Vector3(1.07f, 1.74f, 2.22f)},
        {"fox", Models::fox, "Head 0 0.62 -0.42", Vector3(0.4f, 0.9f, 1.63f)},
    };
    for (const auto &animal : animals) {
        const Owned root(animal.build());
        EXPECT_EQ(joints(root.get()), animal.joints);
        const AABB box = bounds(root.get());
        EXPECT_NEAR(box.position.y, 0, 0.01f) << animal.name;
        expect_near(box.size, animal.size, 0.06f);
    }
}

// Co-op players see each other's farms: the same seed makes the same model.
TEST_F(BaseModelsTest, every_build_is_the_same) {
    int models = 0;
    for (const ViewerTable *table = ViewerTable::first; table; table = table->next)
        for (const ViewerRow *row = table->rows; row < table->rows + table->count; row++, models++) {
            const Owned first(row->build()), second(row->build());
            const auto a = mesh_parts(first.get()), b = mesh_parts(second.get());
            ASSERT_EQ(a.size(), b.size()) << row->name;
            const AABB box = bounds(first.get());
            EXPECT_TRUE(box.position.is_finite() && box.size.is_finite()) << row->name;
            int different = 0;
            for (size_t i = 0; i < a.size(); i++)
                different += transform_below(a[i], first.get()) != transform_below(b[i], second.get()) ||
                             part_color(a[i]) != part_color(b[i]);
            EXPECT_EQ(different, 0) << row->name;
        }
    EXPECT_GT(models, 100);
}

TEST_F(BaseModelsTest, goods_stand_on_the_floor) {
    const Array kinds = Models::ITEM_HEIGHT().keys();
    EXPECT_EQ(kinds.size(), 43);
    for (int64_t i = 0; i < kinds.size(); i++) {
        const String kind = kinds[i];
        const Owned good(Models::item(kind));
        if (mesh_parts(good.get()).empty()) continue; // an add-on's
        const AABB box = bounds(good.get());
        EXPECT_NEAR(box.position.y, 0, 0.02f) << text_of(kind);
        EXPECT_LT(MAX(box.size.x, box.size.z), 0.85f) << text_of(kind);
        EXPECT_NEAR(box.size.y, float(Models::ITEM_HEIGHT()[kind]), 0.15f) << text_of(kind); // stacks without gaps
    }
    for (const char *unknown : {"", "Egg", "bill"}) EXPECT_EQ(Owned(Models::item(unknown))->get_child_count(), 0);

    Models::_lo = true; // whatever it was
    const Owned milk(Models::item("milk"));
    EXPECT_FALSE(Models::_lo);
    const Owned detailed(Models::_item("milk"));
    ASSERT_EQ(milk->get_child_count(), 13);
    const auto sides = [](const Owned &good) {
        return shape<CylinderMesh>(Object::cast_to<MeshInstance3D>(good->get_child(5)))->get_radial_segments();
    };
    EXPECT_EQ(sides(milk), 5);
    EXPECT_EQ(sides(detailed), 8);
}

TEST_F(BaseModelsTest, money_and_meat) {
    const struct {
        const char *kind;
        int parts;
        double height;
    } cases[] = {{"bill", 2, .07}, {"gold", 2, .1}, {"case", 3, .16}};
    for (const auto &c : cases) {
        EXPECT_EQ(Owned(Models::money(c.kind))->get_child_count(), c.parts) << c.kind;
        EXPECT_EQ(double(Models::MONEY_HEIGHT()[c.kind]), c.height) << c.kind;
    }
    EXPECT_EQ(Models::star_mesh(), Models::star_mesh());

    const Owned carcass(Models::carcass());
    EXPECT_EQ(joints(carcass.get()), "Shoulder 0 0 0, Ribs 0 0 0, Loin 0 0 0, Rump 0 0 0");
    const int parts[] = {12, 9, 5, 9};
    for (int i = 0; i < 4; i++) EXPECT_EQ(carcass->get_child(i)->get_child_count(), parts[i]);
}

TEST_F(BaseModelsTest, fields) {
    const struct {
        const char *kind;
        int entries;
        double height;
        Color tint;
    } cases[] = {{"wheat", 4, 0, "ffffff"},   {"sunflower", 4, 0, "ffffff"}, {"tomato", 4, 0, "ffffff"},
                 {"lettuce", 4, 0, "ffffff"}, {"potato", 4, 0, "ffffff"},    {"corn", 4, 0, "ffffff"},
                 {"hay", 4, 0, "ffffff"},     {"egg", 3, .18, "fffaf0"},     {"milk", 3, .21, "4fc3f7"},
                 {"stones", 3, .2, "ffffff"}};
    for (const auto &c : cases) {
        const Array field = Models::field_mesh(c.kind);
        ASSERT_EQ(field.size(), c.entries) << c.kind;
        EXPECT_EQ(Color(field[1]), c.tint) << c.kind;
        EXPECT_EQ(double(field[2]), c.height) << c.kind;
        const Ref<Mesh> mesh = field[0];
        EXPECT_GT(mesh->get_aabb().size.y, 0.15f) << c.kind;
        if (c.entries < 4) continue;
        EXPECT_EQ(mesh, Ref<Mesh>(Models::field_mesh(c.kind)[0])) << c.kind;
        EXPECT_LT(places(mesh).size(), 1600) << c.kind; // thousands stand in a field
    }
}

TEST_F(BaseModelsTest, any_tree) {
    const struct {
        float which;
        const char *key;
    } cases[] = {{0, "tree"}, {.59f, "tree"}, {.6f, "tree_pine"}, {.81f, "tree_pine"}, {.82f, "tree_birch"}};
    for (const auto &c : cases) {
        const Owned tree(Models::any_tree(c.which));
        MeshInstance3D *shown = Object::cast_to<MeshInstance3D>(tree.get());
        EXPECT_EQ(text_of(String(shown->get_mesh()->get_name())), c.key) << c.which;
        EXPECT_EQ(shown->get_material_override(), Ref<Material>(Models::tree_mat()));
    }
}

TEST_F(BaseModelsTest, fences_reach_from_end_to_end) {
    const struct {
        float length;
        int posts;
    } cases[] = {{1, 1}, {3.6f, 3}, {4, 4}, {5.6f, 5}, {37.2f, 32}};
    for (const auto &c : cases)
        for (bool along_x : {false, true}) {
            const Owned fence(Models::fence_segment(c.length, along_x));
            EXPECT_EQ(fence->get_child_count(), c.posts * 2 + 2) << c.length; // a cap each, two rails
            const Vector3 size = bounds(fence.get()).size;
            EXPECT_NEAR(along_x ? size.x : size.z, c.length, 0.2f);
            EXPECT_NEAR(size.y, 0.74f, 0.05f);
        }
}

TEST_F(BaseModelsTest, the_reel_spins_in_front_of_the_tractor) {
    const Owned tractor(Models::tractor("43a047")), truck(Models::truck("43a047"));
    EXPECT_EQ(joints(tractor.get()), "Rollers 0 0.5 -1.4");
    EXPECT_EQ(joints(truck.get()), "");
    Node3D *reel = Object::cast_to<Node3D>(tractor->get_node_or_null(NodePath("Rollers")));
    ASSERT_TRUE(reel);
    const AABB box = bounds(reel);
    expect_near(box.get_center(), Vector3(), 0.05f); // so that it turns in its place
}
