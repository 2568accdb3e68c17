#include "src/game/coffee_models.h"
#include "src/game/models/kit/parts.h"
#include "tests/src/game/models_fixture.h"

using namespace parts;

using CoffeeModelsTest = ModelsTest;

TEST_F(CoffeeModelsTest, answers_for_its_own_goods_only) {
    const struct {
        const char *kind;
        bool item, factory;
    } cases[] = {{"bean", true, false}, {"coffee", true, true}, {"milk", false, false}, {"", false, false}};
    for (const auto &c : cases) {
        const Owned good(memnew(Node3D)), factory(memnew(Node3D));
        EXPECT_EQ(CoffeeModels::item(c.kind, good.get()), c.item) << c.kind;
        EXPECT_EQ(good->get_child_count() > 0, c.item) << c.kind;
        EXPECT_EQ(CoffeeModels::extras(factory.get(), c.kind), c.factory) << c.kind;
        EXPECT_EQ(factory->get_child_count() > 0, c.factory) << c.kind;
        EXPECT_EQ(CoffeeModels::look(c.kind).size(), c.factory ? 3 : 0) << c.kind;
    }
}

TEST_F(CoffeeModelsTest, pickers_work_in_front_of_the_shrubs) {
    CoffeeModels::shrub_spots().clear(); // a list of one's own
    const Array spots = CoffeeModels::shrub_spots();
    ASSERT_EQ(spots.size(), 4);
    expect_near(Vector3(spots[3]), Vector3(1.85, 0, 1.55));
    const Owned farm(CoffeeModels::coffee_farm());
    EXPECT_TRUE(farm->has_node("Roof"));
}

// A bed's fruit lies as its place says; all of it on the bed.
TEST_F(CoffeeModelsTest, drying_beds_are_covered) {
    for (bool roasted : {false, true}) {
        const Owned bed(memnew(Node3D));
        CoffeeModels::_drying_bed(bed.get(), Vector3(-.75, 0, -2), 1.2f, 1.3f, roasted);
        ASSERT_EQ(bed->get_child_count(), 6 + 26);
        const AABB box = bounds(bed.get());
        expect_near(box.position, Vector3(-1.35, 0, -2.65));
        EXPECT_NEAR(box.size.x, 1.2f, 1e-4f);
        EXPECT_NEAR(box.size.z, 1.3f, 1e-4f);
    }
}

TEST_F(CoffeeModelsTest, tables_by_what_is_on_them) {
    const struct {
        bool shisha, tawla;
        int children;
    } cases[] = {{false, false, 38}, {false, true, 39}, {true, false, 54}, {true, true, 55}};
    for (const auto &c : cases)
        EXPECT_EQ(Owned(CoffeeModels::ahwa_table(c.shisha, c.tawla))->get_child_count(), c.children);
    const Owned shisha(memnew(Node3D));
    CoffeeModels::shisha(shisha.get(), Vector3(.45, 0, .42), "2f8f8a");
    const AABB box = bounds(shisha.get());
    EXPECT_NEAR(box.position.y + box.size.y, CoffeeModels::SHISHA_TOP().y, .03f); // its smoke rises there
}

TEST_F(CoffeeModelsTest, terraces_of_any_size_are_tiled) {
    const struct {
        float width, depth;
        int squares, diamonds;
    } cases[] = {{12, 5.3f, 33, 32}, {.8f, 3, 0, 0}, {1.8f, 1.8f, 1, 0}, {2.7f, .95f, 2, 1}};
    for (const auto &c : cases) {
        const Owned floor(CoffeeModels::ahwa_floor(c.width, c.depth));
        int squares = 0, diamonds = 0;
        for (const MeshInstance3D *part : mesh_parts(floor.get())) {
            squares += part_color(part) == Color("b8553a");
            diamonds += part_color(part) == Color("2f6f8f");
        }
        EXPECT_EQ(squares, c.squares) << c.width;
        EXPECT_EQ(diamonds, c.diamonds) << c.width;
        EXPECT_EQ(floor->get_child_count(), 1 + squares + diamonds + 6 + 7 + 22 + 14) << c.width;
    }
}
