#include "src/game/farmhouse_model.h"
#include "src/game/models/kit/parts.h"
#include "tests/src/game/models_fixture.h"

using FarmhouseTest = ModelsTest;

static std::vector<std::string> parts_of(Node3D *root) {
    std::vector<std::string> parts;
    for (const MeshInstance3D *part : mesh_parts(root))
        parts.push_back(text_of(String(transform_below(part, root))) + text_of(part_color(part).to_html()));
    return parts;
}

static Node3D *house_part(void (*build)(Node3D *)) {
    Node3D *root = memnew(Node3D);
    build(root);
    return root;
}

TEST_F(FarmhouseTest, parts) {
    const struct {
        const char *what;
        Node3D *(*build)();
        size_t parts;
        AABB box;
    } cases[] = {
        {"house", FarmhouseModel::build, 693, AABB(Vector3(-4.89f, -.03f, -1.77f), Vector3(9.73f, 6.43f, 5.81f))},
        {"chair", FarmhouseModel::chair, 27, AABB(Vector3(-.285f, 0, -.43f), Vector3(.57f, 1.2f, .83f))},
        {"chimney", [] { return house_part(FarmhouseModel::_chimney); }, 8 + 10 + 7,
         AABB(Vector3(2.69f, 0, -.955f), Vector3(.65f, 6.4f, .81f))},
        {"plain window",
         [] { return house_part([](Node3D *w) { FarmhouseModel::_window(w, .5f, .4f, false, false, 0); }); }, 7,
         AABB(Vector3(-.39f, -.32f, 0), Vector3(.78f, .665f, .125f))},
        {"shutters", [] { return house_part([](Node3D *w) { FarmhouseModel::_window(w, .5f, .4f, true, false, 0); }); },
         9, AABB(Vector3(-.52f, -.32f, 0), Vector3(1.04f, .665f, .125f))},
        {"flowers", [] { return house_part([](Node3D *w) { FarmhouseModel::_window(w, .5f, .4f, true, true, 5); }); },
         26, AABB(Vector3(-.52f, -.48f, 0), Vector3(1.04f, .825f, .23f))},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.what);
        const Owned made(c.build()), again(c.build());
        const auto parts = parts_of(made.get());
        EXPECT_EQ(parts.size(), c.parts);
        EXPECT_TRUE(parts == parts_of(again.get())); // players see each other's farms
        const AABB box = bounds(made.get());
        expect_near(box.position, c.box.position, .02f);
        expect_near(box.get_end(), c.box.get_end(), .02f);
    }
}

TEST_F(FarmhouseTest, rails_have_balusters_for_their_length) {
    const struct {
        float length;
        bool along_z;
        int balusters;
    } cases[] = {{.3f, false, 2}, {.74f, true, 2}, {.89f, false, 3}, {1.27f, false, 5}, {1.4f, true, 5}};
    for (const auto &c : cases) {
        const Owned rail(memnew(Node3D));
        FarmhouseModel::_rail(rail.get(), Vector3(1, 2, 3), c.length, c.along_z, "ffffff");
        EXPECT_EQ(rail->get_child_count(), 2 + c.balusters) << c.length;
        const AABB box = bounds(rail.get());
        expect_near(box.get_center(), Vector3(1, 2.855f, 3), .001f);
        EXPECT_NEAR(c.along_z ? box.size.z : box.size.x, c.length, .001f);
        EXPECT_NEAR(c.along_z ? box.size.x : box.size.z, .07f, .001f);
    }
}

// The farmer sits and stands on the porch's floor, and pets lie on free ground.
TEST_F(FarmhouseTest, anchors) {
    const Owned house(FarmhouseModel::build());
    const auto covers = [&](const Vector3 &at) {
        for (const MeshInstance3D *part : mesh_parts(house.get())) {
            const AABB box = transform_below(part, house.get()).xform(part->get_mesh()->get_aabb());
            if (box.has_point(at)) return true;
        }
        return false;
    };
    for (const Vector3 &at : {FarmhouseModel::CHAIR_POS(), FarmhouseModel::PORCH_POS()}) {
        EXPECT_TRUE(covers(at - Vector3(0, .01f, 0)));
        EXPECT_FALSE(covers(at + Vector3(0, .01f, 0)));
    }
    const Array &pets = FarmhouseModel::PET_SPOTS();
    ASSERT_EQ(pets.size(), 4);
    for (const Variant &pet : pets) {
        const Vector3 at = pet;
        EXPECT_FALSE(covers(at + Vector3(0, .2f, 0)));
        EXPECT_FALSE(FarmhouseModel::FOOTPRINT().has_point(Vector2(at.x, at.z)));
    }
}
