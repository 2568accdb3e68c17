#include "src/game/butcher.h"
#include "src/game/poultry_butcher.h"
#include "src/game/sky.h"
#include "src/game/unlock_tile.h"
#include "tests/src/game/production/station_fixture.h"

#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/cpu_particles3d.hpp>
#include <godot_cpp/classes/label3d.hpp>

using Machines = StationTest;

static Dictionary juices() { return D({{"apple_juice", D({{"apple", 2}})}, {"orange_juice", D({{"orange", 2}})}}); }

TEST_F(Machines, use_up_their_recipe_however_they_are_watched) {
    for (const Viewing &viewing : VIEWINGS) {
        SCOPED_TRACE(viewing.name);
        Machine *bakery = machine("bread", D({{"flour", 2}, {"egg", 1}}), viewing.at);
        bakery->yield = 2;
        stock(bakery->input, "flour", 11);
        stock(bakery->input, "egg", 10);
        play(5.7, viewing.frame_s);
        EXPECT_EQ(bakery->output->count_kind("bread"), 6); // one make in 1.6 s
        EXPECT_TRUE(bakery->smoke->is_emitting());
        play(6, viewing.frame_s);
        EXPECT_EQ(bakery->output->count_kind("bread"), 10);
        EXPECT_EQ(bakery->missing(), Array::make("flour"));
        EXPECT_EQ(bakery->input->count(), 1 + 5);
        EXPECT_FALSE(bakery->smoke->is_emitting());

        const int64_t goods = world->items_root->get_child_count();
        const int lying = empty(bakery->input) + empty(bakery->output);
        memdelete(bakery);
        step();
        EXPECT_EQ(world->items_root->get_child_count(), goods - lying);
    }
}

TEST_F(Machines, the_press_takes_turns_with_its_flavours_and_has_a_zone_for_each) {
    Machine *press = machine("juice", D({{"apple", 2}, {"orange", 2}}), WATCHED, juices());
    EXPECT_EQ(press->out_zone->makes, String("apple_juice"));
    ASSERT_EQ(press->extra_zones.size(), 1);
    EXPECT_EQ(Ref<Zone>(press->extra_zones[0])->makes, String("orange_juice"));
    press->make(); // of nothing
    stock(press->input, "apple", 8);
    stock(press->input, "orange", 4);
    play(7);
    EXPECT_EQ(press->output->count_kind("apple_juice"), 2);
    EXPECT_EQ(press->output->count(), 4);
    EXPECT_FALSE(press->need_label->is_visible()); // apples will do
}

TEST_F(Machines, the_board_says_what_is_missing) {
    const struct {
        Dictionary recipe, flavors;
        const char *board;
    } cases[] = {
        {D({{"grilled_fish", 1}}), {}, "NEED GRILLED FISH"},
        {D({{"flour", 1}, {"egg", 1}}), {}, "NEED FLOUR + EGGS"},
        {D({{"flour", 1}, {"egg", 1}, {"milk", 1}, {"oil", 1}}), {}, "NEED\nFLOUR + EGGS\n+ MILK + OIL"},
        {D({{"apple", 2}, {"orange", 2}}), juices(), "NEED APPLES OR ORANGES"},
    };
    for (const auto &row : cases) {
        Machine *made = machine("bread", row.recipe, WATCHED, row.flavors);
        play(1.1);
        EXPECT_EQ(text_of(made->need_label->get_text()), row.board);
    }
}

TEST_F(Machines, the_board_does_not_flicker_and_names_what_is_mostly_missing) {
    Machine *bakery = machine("bread", D({{"flour", 1}, {"egg", 1}}));
    const auto board = [&] {
        return bakery->need_label->is_visible() ? text_of(bakery->need_label->get_text()) : std::string();
    };
    const auto changes_with_flour_there = [&](int frames, int of) {
        int changes = 0;
        for (int i = 0; i < 150; i++) {
            const std::string before = board();
            if (i % of == 0) stock(bakery->input, "flour", 1);
            if (i % of == frames) bakery->input->take("flour")->queue_free();
            step();
            changes += board() != before;
        }
        return changes;
    };
    play(1.1);
    EXPECT_EQ(board(), "NEED FLOUR + EGGS");
    EXPECT_EQ(changes_with_flour_there(5, 10), 0);
    stock(bakery->input, "egg", 9);
    EXPECT_EQ(changes_with_flour_there(5, 10), 1);
    EXPECT_EQ(board().find("EGGS"), std::string::npos) << "there are plenty";
    stock(bakery->input, "flour", 1);
    play(1.1);
    EXPECT_EQ(board(), "");
    bakery->input->take("flour")->queue_free();
    EXPECT_EQ(changes_with_flour_there(8, 28), 1);
    EXPECT_EQ(board(), "NEED FLOUR");
}

TEST_F(Machines, the_name_over_the_door_shows_from_the_pad) {
    build(farm_with({{"flour_mill", 1}}));
    put_player(world->pad_of("flour_mill")->get_position());
    const Label3D *name = Object::cast_to<Label3D>(
        world->station<Machine>("flour_mill")->model->find_children("*", "Label3D", true, false)[0]);
    EXPECT_EQ(name->get_text(), String("FLOUR MILL"));
    EXPECT_GT(name->get_visibility_range_end() - name->get_visibility_range_end_margin(),
              name->get_global_position().distance_to(world->camera->get_global_position()));
}

TEST_F(Machines, odd_levels_hold_more) {
    Machine *two = machine("bread", D({{"flour", 1}, {"egg", 1}}));
    Machine *three = machine("cake", D({{"flour", 1}, {"egg", 1}, {"milk", 1}}));
    const struct {
        int level, of_two, of_three, columns;
    } cases[] = {{1, 10, 10, 2}, {2, 10, 10, 2}, {3, 20, 13, 2}, {5, 30, 20, 3}};
    for (const auto &row : cases) {
        two->set_level(row.level);
        three->set_level(row.level);
        EXPECT_EQ(two->in_zone->room("egg"), row.of_two);
        EXPECT_EQ(three->in_zone->room("milk"), row.of_three);
        EXPECT_EQ(two->input->cols, row.columns);
    }
}

static const struct {
    const char *product, *animal;
    int states;
} BUTCHERS[] = {{"meat", "calf", 10}, {"drumstick", "hen", 7}};

TEST_F(Machines, butchers_go_through_their_round_and_leave_the_place_as_it_was) {
    for (const auto &trade : BUTCHERS) {
        for (const Viewing &viewing : VIEWINGS) {
            SCOPED_TRACE(std::string(trade.product) + " " + viewing.name);
            world->sky->t = FarmSky::MORNING_S; // no lamp comes on meanwhile
            Machine *plant = machine(trade.product, D({{trade.animal, 1}}), viewing.at);
            plant->yield = 2;
            const StationWorker *butcher = Object::cast_to<StationWorker>(plant->worker);
            const auto shown = [&] {
                int count = 0;
                for (const Variant &mesh : plant->find_children("*", "MeshInstance3D", true, false))
                    count += Object::cast_to<Node3D>(mesh)->is_visible_in_tree();
                return count + int(plant->find_children("*", "CPUParticles3D", true, false).size());
            };
            play(3, viewing.frame_s);
            EXPECT_EQ(butcher->state, 0);
            const int shown_at_rest = shown();

            for (int round = 1; round <= 2; round++) {
                stock(plant->input, trade.animal, 3);
                for (int next = 1; next <= trade.states; next++) {
                    EXPECT_EQ(plant->output->count(), 6 * (round - 1)); // all at the end
                    for (double t = 0; t < 10 && butcher->state == next - 1; t += viewing.frame_s)
                        step(viewing.frame_s);
                    ASSERT_EQ(butcher->state, next % trade.states);
                }
                EXPECT_EQ(plant->output->count(), 6 * round);
                play(5, viewing.frame_s);
                EXPECT_EQ(shown(), shown_at_rest);
            }
            memdelete(plant);
        }
    }
}

TEST_F(Machines, disabled_they_stand_still_with_worker_and_sails) {
    for (const Viewing &viewing : VIEWINGS) {
        for (const auto &[product, input] : {std::pair("meat", "calf"), {"drumstick", "hen"}, {"flour", "wheat"}}) {
            SCOPED_TRACE(std::string(product) + " " + viewing.name);
            Machine *plant = machine(product, D({{input, 1}}), viewing.at);
            stock(plant->input, input, 10);
            play(7.5, viewing.frame_s);
            plant->set_process_mode(Node::PROCESS_MODE_DISABLED);
            const auto scene = scene_of(plant);
            const int left = plant->input->count();
            play(4, viewing.frame_s);
            EXPECT_EQ(scene_of(plant), scene);
            EXPECT_EQ(plant->input->count(), left);
            plant->set_process_mode(Node::PROCESS_MODE_INHERIT);
            play(2.4, viewing.frame_s);
            EXPECT_NEAR(plant->input->count(), left - 1.5, 0.5); // nothing is made up for
            memdelete(plant);
        }
    }
}
