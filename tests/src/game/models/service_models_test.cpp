#include "src/game/home_models.h"
#include "src/game/models/kit/parts.h"
#include "src/game/service_models.h"
#include "tests/src/game/models_fixture.h"

#include <godot_cpp/classes/label3d.hpp>

using namespace parts;

class ServiceModelsTest : public ModelsTest {
protected:
    // What a mesh without indices encloses; below 0 when it is inside out, wrong when a face is missing.
    static float volume(const Ref<Mesh> &mesh) {
        const PackedVector3Array at = places(mesh);
        const Vector3 aside(3, -2, 5);
        float six_times = 0;
        for (int64_t i = 0; i + 2 < at.size(); i += 3)
            six_times += (at[i] - aside).dot((at[i + 2] - aside).cross(at[i + 1] - aside));
        return six_times / 6;
    }
    static bool has_word(const Node *node) {
        if (Object::cast_to<Label3D>(node)) return true;
        for (int64_t i = 0; i < node->get_child_count(); i++)
            if (has_word(node->get_child(i))) return true;
        return false;
    }
};

TEST_F(ServiceModelsTest, outlines_become_solids) {
    const Array square = Array::make(Vector2(0, 0), Vector2(1, 0), Vector2(1, 1), Vector2(0, 1));
    Array turned_bolt = ServiceModels::BOLT().duplicate();
    turned_bolt.reverse();
    const struct {
        const char *name;
        Array outline;
        float area;
        int corners;
    } cases[] = {
        {"square", square, 1, 4},
        {"bolt", ServiceModels::BOLT(), .1312f, 7},
        {"bolt, the other way round", turned_bolt, .1312f, 7},
        {"pin", ServiceModels::_pin_outline(.4f, .56f, -.08f), .5482f, 24},
        {"nothing", Array(), 0, 0},
    };
    for (const auto &c : cases) {
        const MeshInstance3D *part = ServiceModels::_shape(c.outline, .1f, "ffffff", Vector3(), model, 2);
        const int triangles = c.corners ? 2 * (c.corners - 2) + 2 * c.corners : 0;
        if (!triangles) {
            EXPECT_EQ(part->get_mesh()->get_surface_count(), 0);
            continue;
        }
        EXPECT_EQ(places(part->get_mesh()).size(), 3 * triangles) << c.name;
        EXPECT_NEAR(volume(part->get_mesh()), c.area * 4 * .1f, 1e-3f) << c.name;
        const AABB box = part->get_mesh()->get_aabb();
        EXPECT_FLOAT_EQ(box.position.z, -.05f) << c.name;
        EXPECT_FLOAT_EQ(box.size.z, .1f) << c.name;
    }
}

TEST_F(ServiceModelsTest, wires_hang_between_their_ends) {
    ServiceModels::_wire(model, Vector3(), Vector3(5, 0, 0), .5f, "1c1c1c", .01f);
    const auto rods = mesh_parts(model);
    ASSERT_EQ(rods.size(), 5u);
    const float lowest[] = {-.16f, -.4f, -.48f, -.4f, -.16f}; // middles of the five
    for (int i = 0; i < 5; i++) expect_near(rods[size_t(i)]->get_position(), Vector3(float(i) + .5f, lowest[i], 0));
}

TEST_F(ServiceModelsTest, shops_stand_beside_their_repairman) {
    const struct {
        const char *trade;
        int lit;
        Vector3 low, high;
        bool named;
    } shops[] = {
        {"carpenter", 3, Vector3(-2.2, 0, -1.7), Vector3(2.3, 3.42, 1.7), true},
        {"electric", 3, Vector3(-2.12, 0, -1.73), Vector3(2.2, 3.4, 1.65), true},
        {"vet", 6, Vector3(-2.2, 0, -1.75), Vector3(2.23, 3.38, 1.47), true},
        {"plumber", 2, Vector3(-2, 0, -1.65), Vector3(1.89, 3.29, 1.45), false},
        {"appliance", 3, Vector3(-2.05, 0, -1.65), Vector3(1.875, 3.22, 1.51), false},
    };
    for (const auto &shop : shops) {
        const Owned root(ServiceModels::building(shop.trade));
        const AABB box = bounds(root.get());
        expect_near(box.position, shop.low, .12f);
        expect_near(box.position + box.size, shop.high, .12f);
        EXPECT_EQ(has_word(root.get()), shop.named) << shop.trade;

        Node3D *glow = Object::cast_to<Node3D>(root->get_child(0));
        EXPECT_EQ(text_of(String(glow->get_name())), "NightGlow");
        EXPECT_FALSE(glow->is_visible());
        EXPECT_EQ(glow->get_child_count(), shop.lit) << shop.trade;
        for (const MeshInstance3D *part : mesh_parts(root.get())) {
            const Ref<StandardMaterial3D> mat = part->get_material_override();
            const bool lit = mat.is_valid() && mat->get_shading_mode() == BaseMaterial3D::SHADING_MODE_UNSHADED;
            EXPECT_EQ(lit, part->get_parent() == glow) << shop.trade;
        }
    }
    for (const char *unknown : {"Carpenter", "electrician", "pharmacy", ""})
        EXPECT_EQ(Owned(ServiceModels::building(unknown))->get_child_count(), 0) << unknown;
}

TEST_F(ServiceModelsTest, every_trade_is_equipped) {
    Node3D *(*const gear[])(const String &) = {ServiceModels::tool, ServiceModels::back_load, ServiceModels::alert,
                                               ServiceModels::damage};
    const struct {
        const char *trade;
        int look; // entries
    } trades[] = {{"carpenter", 9}, {"electric", 8}, {"vet", 6}, {"plumber", 9}, {"appliance", 7}, {"Vet", 0}, {"", 0}};
    for (const auto &t : trades) {
        EXPECT_EQ(ServiceModels::look(t.trade).size(), t.look) << t.trade;
        for (const auto build : gear) EXPECT_EQ(Owned(build(t.trade))->get_child_count() > 0, t.look > 0) << t.trade;
        const Owned alert(ServiceModels::alert(t.trade));
        EXPECT_NEAR(bounds(alert.get()).position.y, 0, .09f) << t.trade; // hovers over the broken building
    }
    const Dictionary look = ServiceModels::look("electric");
    EXPECT_EQ(Color(look["shirt"]), Color("1e5aa8"));
    EXPECT_EQ(look["acc"], Variant("helmet"));
    EXPECT_EQ(HomeModels::TRADES(), Array::make("plumber", "appliance"));
}
