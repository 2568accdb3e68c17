/*
 * Plays small farms and checks which lamps and heaters are lit and where they stand. A test builds
 * a farm, changes the power, the hour, the season or the land, and mostly plays on until the
 * services have scanned again before it looks. Light is read from two sides: from the nodes in the
 * world, and from the parameters of the ground's material. Bulbs and heaters are looked up in the
 * services' tables by the instance id of what they belong to, so the scan has to come first.
 */
#include "src/game/callable_helpers.h"
#include "src/game/conveyor.h"
#include "src/game/machine.h"
#include "src/game/player.h"
#include "src/game/producer.h"
#include "src/game/services.h"
#include "src/game/sky.h"
#include "tests/src/game/farm_fixture.h"

#include <godot_cpp/classes/omni_light3d.hpp>

class Lamps : public FarmTest {
protected:
    static constexpr double SCANNED_S = 2.5;

    static Ref<ShaderMaterial> grass() { return World::ground_mat(Color("5fb043"), false); }
    static float lamp_on() { return grass()->get_shader_parameter("lamp_on"); }
    const std::vector<FarmServices::Bulb> &bulbs_of(const Node *lit) const {
        // Throws if no scan has entered the node yet; the reference is good only while its entry
        // stays in the table.
        return world->services->lamps.at(lit->get_instance_id());
    }
    static bool lights_the_ground(const FarmServices::Bulb &bulb) {
        const Vector3 at = bulb.glass->get_global_position();
        // A spot holds the lamp's world x and z in its x and y; its third number must be above
        // zero to count as lit.
        for (const Vector3 &spot : PackedVector3Array(grass()->get_shader_parameter("lamp_pos")))
            if (Vector2(spot.x, spot.y).is_equal_approx(Vector2(at.x, at.z)) && spot.z > 0) return true;
        return false;
    }
    Conveyor *add_belt(const Array &points) {
        Conveyor *belt = memnew(Conveyor);
        belt->points = points;
        // The belt is only there to carry lamps, so its own processing stays off from the start.
        belt->set_process_mode(Node::PROCESS_MODE_DISABLED);
        world->add_child(belt);
        return belt;
    }
};

TEST_F(Lamps, shine_by_night_unless_the_power_is_cut) {
    build(farm_with({{"flour_mill", 1}}), {"--night"});
    Machine *mill = world->station<Machine>("flour_mill");
    put_player_at("flour_mill");
    play(SCANNED_S);
    // A copy, so that later scans can change the table without pulling the bulb away from the
    // checks below.
    const FarmServices::Bulb bulb = bulbs_of(mill).at(0);
    const auto signs_of_light = [&] {
        // Adds up three yes-or-no signs: 3 is fully lit, 0 fully dark, and 1 or 2 means that the
        // signs disagree.
        return bulb.halo->is_visible() + lights_the_ground(bulb) +
               (bulb.glass->get_material_override() == world->sky->lamp_glow);
    };
    EXPECT_EQ(signs_of_light(), 3);
    EXPECT_EQ(lamp_on(), 1);

    world->services->_break(mill, "electric");
    play(SCANNED_S);
    EXPECT_EQ(signs_of_light(), 0);
    world->services->repaired(mill);
    play(SCANNED_S);
    EXPECT_EQ(signs_of_light(), 3);

    world->sky->t = 100;
    play(SCANNED_S);
    EXPECT_FALSE(bulb.halo->is_visible() || lights_the_ground(bulb));
    EXPECT_EQ(lamp_on(), 0);
}

TEST_F(Lamps, leave_no_light_behind_for_the_next_screen) {
    build(farm_with({{"coop_a", 1}}), {"--night"});
    play(1);
    // Without this, the zeros after the reload would prove nothing.
    ASSERT_EQ(lamp_on(), 1);
    reload();
    EXPECT_EQ(lamp_on(), 0);
    EXPECT_EQ(float(Models::vc_mat(true)->get_shader_parameter("lamp_on")), 0);
}

TEST_F(Lamps, come_with_new_land_and_keep_their_spacing_round_a_belts_corner) {
    build();
    Conveyor *belt = add_belt(Array::make(Vector3(0, 0, 0), Vector3(7, 0, 0), Vector3(7, 0, -7)));
    world->_open_region("dairy", true);
    world->services->_scan_lamps();

    // Lamps come 4 apart along the belt, at 2, 6 and 10. The first leg is 7 long, so the third
    // stands 3 into the second leg, at z = -3. The .42 to the side turns with the belt, from z to
    // x.
    const Vector3 places[] = {{2, .66f, .42f}, {6, .66f, .42f}, {7.42f, .66f, -3}};
    ASSERT_EQ(bulbs_of(belt).size(), std::size(places));
    for (size_t i = 0; i < std::size(places); i++)
        EXPECT_TRUE(bulbs_of(belt)[i].glass->get_global_position().is_equal_approx(places[i])) << i;
    EXPECT_TRUE(world->services->roads.has("dairy"));
    EXPECT_FALSE(world->services->roads.has("mill"));

    world->sky->load_from(D({{"t", 400}}));
    // Frees the belt at once, while the services may still list its bulbs; the next scan has to
    // cope with that.
    memdelete(belt);
    play(SCANNED_S); // its lamps have gone with it
}

TEST_F(Lamps, of_the_street_shine_on_beside_a_factorys_many_small_ones) {
    build(farm_with(), {"--night"});
    put_player({-1, 0, -1});
    // Eight belts, at z from -5 to 2, crowd the ground with small lamps.
    for (float z = -5; z < 3; z++) add_belt(Array::make(Vector3(2, 0, z), Vector3(10, 0, z)));
    play(SCANNED_S);
    const Node *lights = vcast<Node>(world->services->roads["eggs"]);
    for (const FarmServices::Bulb &bulb : bulbs_of(lights)) {
        if (bulb.glass->get_global_position().x > 0) {
            EXPECT_TRUE(lights_the_ground(bulb));
        }
    }

    // Things are lit by a lamp that shines on the player: a small one only where a larger one is much farther away.
    for (const auto &[player_at, by_street_lamp] : {std::pair(Vector3(7, 0, -1), false), {{9, 0, 2.5f}, true}}) {
        put_player(player_at);
        play(SCANNED_S);
        // Looks among the world's direct children only, and also at those without an owner, as
        // nodes made in code have none.
        const OmniLight3D *light = vcast<OmniLight3D>(world->find_children("*", "OmniLight3D", false, false)[0]);
        EXPECT_TRUE(light->is_visible());
        // Height tells the two kinds apart: a belt's lamp hangs at .66, well under 2.
        EXPECT_EQ(light->get_position().y > 2, by_street_lamp);
        EXPECT_LT(ground_distance(light->get_position(), player_at), 3);
    }
}

TEST_F(Lamps, stand_one_at_a_border_in_whatever_order_the_land_opens) {
    build(farm_with(), {"--night"});
    // The services and the first area lie apart; the oil press closes the gap.
    for (const auto &[area, borders] : {std::pair("eggs", 4), {"mill", 5}, {"dairy", 6}, {"oil", 6}}) {
        // A stretch of joined areas has one border more than areas. Two lone areas make 4, the
        // mill 5 and the dairy 6; the oil press joins both stretches and adds none.
        if (!world->open_regions.has(area)) world->_open_region(area, true);
        play(SCANNED_S);
        std::vector<float> posts_x;
        for (const Variant &entry : world->services->roads.values()) {
            const RoadLights *lights = Object::cast_to<RoadLights>(entry);
            ASSERT_GT(lights->get_child_count(), 0) << "the electrician needs a post to go to";
            EXPECT_EQ(std::ssize(bulbs_of(lights)), 2 * lights->get_child_count());
            for (const Variant &post : lights->get_children())
                posts_x.push_back(Object::cast_to<Node3D>(post)->get_position().x);
        }
        EXPECT_EQ(std::ssize(posts_x), borders) << area;
        // Sorted, so that two posts on one border become neighbours and fail the distance check.
        std::ranges::sort(posts_x);
        for (size_t i = 1; i < posts_x.size(); i++) EXPECT_GT(posts_x[i] - posts_x[i - 1], 20) << area;
    }
}

TEST_F(Lamps, of_a_border_keep_what_hangs_on_them_while_they_are_broken) {
    build(farm_with({{"land_dairy", 1}}));
    play(SCANNED_S);
    Node3D *lights = vcast<Node3D>(world->services->roads["eggs"]); // one post: the dairy's lights the border
    world->services->_break(lights, "electric");
    // Freeing a post would free its children too, so the damage outlives the next scan only if the
    // post does.
    const Held<Node3D> damage = vcast<Node3D>(Dictionary(world->services->jobs[lights])["damage"]);
    play(SCANNED_S);
    EXPECT_TRUE(damage);
}

TEST_F(Lamps, heaters_glow_in_winter_while_they_have_power) {
    build(farm_with({{"coop_a", 1}}), {"--season=winter"});
    play(SCANNED_S);
    Producer *coop = world->station<Producer>("coop_a");
    const Node3D *heater = world->services->heaters.at(coop->get_instance_id());
    const auto is_warm = [&] {
        const Ref<StandardMaterial3D> grill = heater->get_node<MeshInstance3D>("Grill")->get_material_override();
        // No override, or one of another kind, counts as cold as well.
        return grill.is_valid() && grill->get_albedo().r > .9f; // cold iron has ordinary paint
    };
    EXPECT_TRUE(heater->is_visible() && is_warm());
    world->services->_break(coop, "electric");
    play(SCANNED_S);
    EXPECT_FALSE(is_warm());
    // Out of winter the heater itself has to go, not just its glow.
    world->sky->season_t = 0;
    play(SCANNED_S);
    EXPECT_FALSE(heater->is_visible());
}
