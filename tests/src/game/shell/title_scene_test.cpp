/*
 * Checks the shared title scene: how it is made, sized and freed, how it is built up frame by
 * frame, how its hens move, and how ground materials are reused. The tests reach the scene through
 * the static TitleScene::current, so each one that creates it releases it again before it ends.
 * Time passes only through frame(), which makes the results depend on the number of frames and not
 * on the clock.
 */
#include "src/game/callable_helpers.h"
#include "src/game/title_scene.h"
#include "tests/src/game/game_fixture.h"

#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/multi_mesh_instance3d.hpp>
#include <godot_cpp/classes/texture_rect.hpp>

namespace {

class TitleSceneTest : public GameTest {
protected:
    void SetUp() override {
        GameTest::SetUp();
        open_save();
    }
    void show_for(double seconds) {
        for (double t = 0; t < seconds; t += 1.0 / 30) frame(1.0 / 30);
    }
    // Everything that stands still: places, angles and sizes.
    static String layout() {
        // Only direct children of the scene's root are listed, one line each, so the number of
        // line breaks is also the number of pieces. The camera is left out.
        String all;
        for (const Variant &node : TitleScene::current->root->get_children())
            if (const Node3D *piece = vcast<Node3D>(node); piece && !vcast<Camera3D>(node))
                all += vformat("%s %s %s\n", piece->get_class(), piece->get_position(), piece->get_scale());
        return all;
    }
};

TEST_F(TitleSceneTest, one_scene_for_all_screens) {
    TitleScene::release(); // there is none
    Node *host = add<Node>("Host");
    // At 3400 x 2000 the scene renders at half size, 1700 x 1000, while 600 x 1200 is taken over
    // unchanged.
    root->set_size(Vector2i(3400, 2000));
    TextureRect *first = TitleScene::backdrop(host), *second = TitleScene::backdrop(root);
    TitleScene *scene = TitleScene::current;
    EXPECT_EQ(first->get_texture(), second->get_texture());
    EXPECT_EQ(scene->get_parent(), host);
    EXPECT_EQ(scene->get_size(), Vector2i(1700, 1000));
    root->set_size(Vector2i(600, 1200)); // the phone is turned
    EXPECT_EQ(scene->get_size(), Vector2i(600, 1200));

    // The scene is a child of the first host and dies with it, so current must be cleared then
    // too. The backdrops are not children of the host: they outlive it and are deleted by hand
    // below.
    memdelete(host);
    EXPECT_FALSE(TitleScene::current);
    memdelete(first);
    first = TitleScene::backdrop(root);
    EXPECT_TRUE(TitleScene::current);
    TitleScene::release();
    TitleScene::release();
    EXPECT_FALSE(TitleScene::current);
    memdelete(first);
    memdelete(second);
}

TEST_F(TitleSceneTest, stands_after_fifteen_frames_and_looks_the_same_each_time) {
    // Building must go on while the tree is paused.
    tree->set_pause(true);
    String seen;
    for (int run = 0; run < 2; run++) {
        TitleScene::ensure(root);
        EXPECT_EQ(TitleScene::current->steps.size(), 15);
        for (int i = 0; i < 15; i++) frame();
        EXPECT_TRUE(TitleScene::current->steps.is_empty());
        show_for(1); // all pieces have popped up
        // The first run supplies the reference and the second is compared with it. The line count
        // below keeps two empty layouts from passing as equal.
        if (run == 0) seen = layout();
        EXPECT_EQ(text_of(layout()), text_of(seen));
        EXPECT_GT(seen.count("\n"), 50);
        TitleScene::release();
        frame();
    }
}

TEST_F(TitleSceneTest, hens_walk_forwards_and_keep_their_distance) {
    TitleScene *scene = TitleScene::ensure(root);
    show_for(2);
    struct Hen {
        Node3D *node;
        Vector3 place;
    };
    std::vector<Hen> hens;
    for (const Array hen : scene->hens) hens.push_back({vcast<Node3D>(hen[0]), Vector3()});
    ASSERT_EQ(hens.size(), 5u);
    double forwards = 0, way = 0;
    float nearest = 10;
    for (int i = 0; i < 60 * 30; i++) {
        for (Hen &hen : hens) hen.place = hen.node->get_position();
        frame(1.0 / 30);
        for (size_t a = 0; a < hens.size(); a++) {
            Vector3 step = hens[a].node->get_position() - hens[a].place;
            // Height is dropped so that only movement over the ground counts.
            step.y = 0;
            const float yaw = hens[a].node->get_rotation().y;
            // Forwards is -Z at yaw 0, so a step of (0, 0, -0.1) adds 0.1, a sideways step adds
            // nothing and a backward one subtracts.
            forwards += step.dot(Vector3(-std::sin(yaw), 0, -std::cos(yaw)));
            way += step.length();
            // Taking b below a visits each pair once, which is 10 pairs for 5 hens.
            for (size_t b = 0; b < a; b++)
                nearest = MIN(nearest, hens[a].node->get_position().distance_to(hens[b].node->get_position()));
        }
    }
    EXPECT_GT(forwards, .85 * way);
    EXPECT_GT(nearest, .5f);
    TitleScene::release();
}

TEST_F(TitleSceneTest, one_ground_material_a_colour_and_kind) {
    const Color green("5fb043");
    const Ref<ShaderMaterial> grass = World::ground_mat(green, false), path = World::ground_mat(green, true);
    EXPECT_EQ(World::ground_mat(green, false), grass);
    EXPECT_NE(path, grass);
    EXPECT_NE(World::ground_mat(Color("dd9a5c"), true), path);
    for (const char *table : {"noise_tex", "low_tex", "fine_tex"}) { // also in the very first one
        EXPECT_TRUE(vcast<Texture2D>(grass->get_shader_parameter(table))) << table;
        EXPECT_EQ(grass->get_shader_parameter(table), path->get_shader_parameter(table)) << table;
    }
}

} // namespace
