#include "src/game/models/kit/parts.h"
#include "src/game/models/kit/viewer_table.h"
#include "tests/src/game/models_fixture.h"

#include <godot_cpp/classes/capsule_mesh.hpp>
#include <godot_cpp/classes/cylinder_mesh.hpp>
#include <godot_cpp/classes/label3d.hpp>
#include <godot_cpp/classes/sphere_mesh.hpp>

using namespace parts;

class PartsTest : public ModelsTest {
protected:
    void TearDown() override {
        Models::_lo = false;
        ModelsTest::TearDown();
    }
};

TEST_F(PartsTest, materials_are_shared_by_look) {
    const Color red("c0392b"), glass(red, 0.5f);
    const Ref<Material> mat = Models::mat(red, 0.85f, false);
    EXPECT_EQ(mat, Models::mat(red, 0.85f, false));
    EXPECT_EQ(mat->get_class(), "ShaderMaterial"); // the farm's light
    const Ref<StandardMaterial3D> pane = Models::mat(glass, 0.85f, false), lamp = Models::mat(red, 0.85f, true);
    EXPECT_EQ(pane->get_transparency(), BaseMaterial3D::TRANSPARENCY_ALPHA);
    EXPECT_EQ(lamp->get_shading_mode(), BaseMaterial3D::SHADING_MODE_UNSHADED);
    for (const auto &other :
         {Models::mat(glass, 0.85f, false), Models::mat(red, 0.85f, true), Models::mat(red, 0.5f, false)})
        EXPECT_NE(mat, other);
}

TEST_F(PartsTest, goods_are_built_with_fewer_segments) {
    const struct {
        int asked, ball[2][2], cyl[2]; // usual and low detail: segments and rings
    } cases[] = {{6, {{6, 4}, {5, 4}}, {6, 6}},
                 {8, {{8, 4}, {5, 4}}, {8, 5}},
                 {10, {{10, 5}, {5, 4}}, {10, 5}},
                 {12, {{12, 6}, {6, 4}}, {12, 6}},
                 {16, {{16, 8}, {8, 4}}, {16, 8}}};
    for (bool low : {false, true}) {
        Models::_lo = low;
        for (const auto &c : cases) {
            const auto ball = shape<SphereMesh>(parts::add(model, BALL, 1.0f, "ffffff", Vector3(), c.asked));
            EXPECT_EQ(ball->get_radial_segments(), c.ball[low][0]) << c.asked;
            EXPECT_EQ(ball->get_rings(), c.ball[low][1]) << c.asked;
            const auto cyl =
                shape<CylinderMesh>(parts::add(model, CYL, Vector3(1, 1, 1), "ffffff", Vector3(), c.asked));
            EXPECT_EQ(cyl->get_radial_segments(), c.cyl[low]) << c.asked;
        }
        const auto capsule = shape<CapsuleMesh>(parts::add(model, CAPSULE, Vector2(1, 4), "ffffff", Vector3()));
        EXPECT_EQ(capsule->get_radial_segments(), low ? 7 : 12);
        EXPECT_EQ(capsule->get_rings(), low ? 2 : 4);
    }
}

TEST_F(PartsTest, rods_reach_from_end_to_end) {
    const Vector3 from(0.5f, 1, -2);
    for (const Vector3 &way : {Vector3(0, 2, 0), Vector3(0, -2, 0), Vector3(2, 0, 0), Vector3(-1, 2, 0.5f)}) {
        const MeshInstance3D *rod = parts::add(model, ROD, from, from + way, 0.1f, "ffffff", 5);
        const float half = shape<CylinderMesh>(rod)->get_height() / 2;
        expect_near(rod->get_transform().xform(Vector3(0, -half, 0)), from);
        expect_near(rod->get_transform().xform(Vector3(0, half, 0)), from + way);
    }
    EXPECT_EQ(shape<CylinderMesh>(parts::add(model, ROD, from, from, 0.1f, "ffffff", 5))->get_height(), 0);
}

TEST_F(PartsTest, rows_become_parts_in_their_order) {
    parts::add(model, {
                          {BOX, {1, 2, 3}, "8e1b1b", {1, 2, 3}, {0, .5, 0}, NO_SHADOW},
                          {CYL, {.1, .2, .3}, darker("ffffff", .25), {0, 1, 0}, 9, {QUARTER, 0, 0}, {1, 1, .5}},
                          {BALL, .4, times(Color(1, 1, 1, 0.5f), .5), {0, 0, 1}, 8, {1, 2, 1}, {0, 0, 1}},
                          {TORUS, {.5, 1}, "ffffff", {0, 0, 0}, {12, 6}},
                          {DISC, {.5, .1}, "ffffff", {0, 0, 0}, 12},
                      });
    const std::vector<MeshInstance3D *> made = mesh_parts(model);
    ASSERT_EQ(made.size(), 5u);
    expect_near(made[0]->get_mesh()->get_aabb().size, Vector3(1, 2, 3));
    expect_near(made[0]->get_rotation(), Vector3(0, 0.5f, 0));
    EXPECT_EQ(made[0]->get_cast_shadows_setting(), GeometryInstance3D::SHADOW_CASTING_SETTING_OFF);
    EXPECT_EQ(part_color(made[0]), Color::html("8e1b1b")); // read by the compiler, or by the engine: the same colour
    EXPECT_EQ(part_color(made[1]), Color(0.75f, 0.75f, 0.75f));
    expect_near(made[1]->get_scale(), Vector3(1, 1, 0.5f));
    EXPECT_EQ(part_color(made[2]), Color(0.5f, 0.5f, 0.5f, 0.5f)); // times() keeps alpha
    expect_near(made[2]->get_scale(), Vector3(1, 2, 1));
    expect_near(made[3]->get_mesh()->get_aabb().size, Vector3(2, 0.5f, 2), 0.2f);
    expect_near(made[4]->get_transform().xform(Vector3(0, 1, 0)), Vector3(0, 0, 1)); // faces +z
}

TEST_F(PartsTest, labels_lie_flat_or_face_the_camera) {
    const Label3D *flat = Models::label("EGGS", 48, "ffffff", Vector3(), model, false, 8);
    expect_near(flat->get_transform().basis.get_column(1), Vector3(0, 0, -1)); // its top points away
    EXPECT_FALSE(flat->get_draw_flag(Label3D::FLAG_DISABLE_DEPTH_TEST));
    const Label3D *card = Models::label("EGGS", 48, "ffffff", Vector3(), model, true, 8);
    EXPECT_EQ(card->get_billboard_mode(), BaseMaterial3D::BILLBOARD_ENABLED);
    EXPECT_TRUE(card->get_draw_flag(Label3D::FLAG_DISABLE_DEPTH_TEST));
    EXPECT_EQ(flat->get_font(), card->get_font());
    EXPECT_EQ(Models::font()->get_fallbacks().size(), 2);
}

// Whatever the farm can show builds and bakes without complaint.
TEST_F(PartsTest, all_builders_of_the_viewer) {
    std::vector<std::string> names;
    for (const ViewerTable *table = ViewerTable::first; table; table = table->next)
        for (int i = 0; i < table->count; i++) {
            const ViewerRow &row = table->rows[i];
            names.push_back(row.name);
            Node3D *built = nullptr, *shown = nullptr;
            EXPECT_EQ(errors_of([&] {
                          built = row.build();
                          shown = row.in_game ? row.in_game()
                                              : Models::baked(row.key ? row.key : row.name, Models::fn_node(row.build));
                      }),
                      "")
                << row.name;
            for (const MeshInstance3D *part : mesh_parts(built))
                EXPECT_TRUE(part->get_transform().is_finite()) << row.name;
            memdelete(built);
            memdelete(shown);
        }
    std::sort(names.begin(), names.end());
    EXPECT_EQ(std::adjacent_find(names.begin(), names.end()), names.end()) << "two models of one name";
}
