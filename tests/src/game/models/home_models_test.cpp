#include "src/game/home_models.h"
#include "tests/src/game/models_fixture.h"

using HomeModelsTest = ModelsTest;

TEST_F(HomeModelsTest, the_dorm_grows) {
    const struct {
        int level, bunks, extras;
    } cases[] = {{-1, 0, 0}, {0, 1, 0},  {1, 2, 0},  {4, 5, 0},  {5, 5, 4},
                 {6, 5, 10}, {7, 5, 16}, {8, 5, 24}, {20, 5, 24}};
    for (const auto &c : cases) {
        const Owned dorm(HomeModels::dorm(c.level));
        EXPECT_EQ(HomeModels::bunks_for(c.level), c.bunks);
        EXPECT_EQ(int(mesh_parts(dorm.get()).size()), 99 + 19 * c.bunks + c.extras) << c.level;
    }
}

TEST_F(HomeModelsTest, sleepers_lie_in_their_beds) {
    const Owned dorm(HomeModels::dorm(8)), sleeper(HomeModels::sleeper());
    const AABB person = bounds(sleeper.get());
    for (int bunk = 0; bunk < HomeModels::bunks_for(8); bunk++)
        for (int tier : {0, 1}) {
            const Vector3 at = HomeModels::bed_pos(bunk, tier);
            const Color blanket = Color(HomeModels::BLANKETS()[bunk]).lightened(tier ? .15f : 0);
            int beds = 0;
            for (const MeshInstance3D *part : mesh_parts(dorm.get()))
                if (part_color(part).is_equal_approx(blanket) &&
                    part->get_transform()
                        .xform(part->get_mesh()->get_aabb())
                        .intersects(AABB(at + person.position, person.size)))
                    beds++;
            EXPECT_EQ(beds, 1) << bunk << " " << tier;
        }
}

TEST_F(HomeModelsTest, the_screen_can_be_switched) {
    const MeshInstance3D *screen = HomeModels::tv_body(model);
    EXPECT_EQ(text_of(String(screen->get_name())), "Screen");
    expect_near(screen->get_position() + Vector3(0, 0, screen->get_mesh()->get_aabb().size.z / 2),
                Vector3(0, .37, .04));
    EXPECT_NEAR(double(HomeModels::TV_YAW()), -1.0707963, 1e-6);
}
