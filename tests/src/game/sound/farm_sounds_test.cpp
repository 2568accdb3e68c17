/*
 * Checks which sounds the farm asks for, depending on where the player stands and what goes on
 * around him. A test builds a farm, calls listen_at to place the player and switch on the log of
 * Sfx, changes the world and then steps FarmSounds by hand. One-shots are read from that log, and
 * loops from the slots that hold them.
 */
#include "src/game/farm_sounds.h"
#include "src/game/machine.h"
#include "src/game/pet.h"
#include "src/game/producer.h"
#include "src/game/sfx.h"
#include "src/game/sky.h"
#include "src/game/truck_depot.h"
#include "tests/src/game/farm_fixture.h"

// What is asked of the sound manager, whether or not it has the files.
class Soundscape : public FarmTest {
protected:
    FarmSounds *sounds = nullptr;

    // Must follow build, since it needs the player and fetches the soundscape anew.
    void listen_at(const Vector3 &place) {
        sounds = Sfx::inst->farm_sounds;
        put_player(place);
        step();
        Sfx::inst->log = true;
    }
    // The soundscape alone; returns the one-shots.
    std::string hear(double seconds = .5) {
        // Both logs are emptied first, so each call reports only its own time span. The loop
        // starts half a step in: .5 s is one step and 6 s are twelve.
        Sfx::inst->plays.clear();
        Sfx::inst->drops.clear();
        for (double t = .25; t < seconds; t += .5) sounds->_process(.5);
        return json(Sfx::inst->plays.keys()) + json(Sfx::inst->drops.keys());
    }
    // Searches for part of a name, so "pig_" matches any sound that begins that way.
    bool hears(const char *sound, double seconds = .5) { return hear(seconds).find(sound) != std::string::npos; }
    // Runs one step so that the slots are up to date. An empty slot leaves its side of the space
    // blank, as in " press_loop".
    std::string machine_loops() {
        hear();
        return text_of(sounds->slots[0].id + " " + sounds->slots[1].id);
    }
    // Emitting smoke is what marks the machine as running. It is filed under its x as text, so two
    // machines in one test need different x values.
    Machine *working(const char *title, float x) {
        Machine *machine = memnew(Machine);
        machine->recipe = D({{"wheat", 1}});
        machine->title = title;
        machine->set_position(Vector3(x, 0, 0));
        world->add_child(machine);
        machine->smoke->set_emitting(true);
        world->stations[String::num(x)] = machine;
        return machine;
    }
};

TEST_F(Soundscape, the_two_nearest_machines_are_heard_and_keep_their_slots) {
    build();
    listen_at(Vector3());
    // From the origin the mill is 2 away, the press 6 and the loom 9. The second mill is only 4
    // away but has no smoke, so it must not take the press's slot.
    Machine *mill = working("FLOUR MILL", 2), *press = working("OIL PRESS", 6), *loom = working("WEAVER", 9);
    working("FLOUR MILL", -4)->smoke->set_emitting(false);
    working("BAKERY", 13);
    hear(6);
    EXPECT_EQ(machine_loops(), "mill_loop press_loop");
    // The press is now nearer than the mill, yet both stay in their slots, as swapping would
    // restart the loops.
    press->set_position(Vector3(1, 0, 0));
    EXPECT_EQ(machine_loops(), "mill_loop press_loop");
    mill->set_process_mode(Node::PROCESS_MODE_DISABLED); // broken down in mid-work
    // Only the slot of the silent mill is refilled, by the loom as the next nearest. The press
    // stays in the second.
    EXPECT_EQ(machine_loops(), "loom_loop press_loop");
    // The loom is freed while it holds a slot, and the test leaves its entry in stations. The slot
    // then stays empty, because the bakery at 13 is too far away to follow.
    memdelete(loom);
    EXPECT_EQ(machine_loops(), " press_loop");
    EXPECT_TRUE(hears("press_squeak", 15));
}

TEST_F(Soundscape, a_truck_is_heard_when_something_changes) {
    build(farm_with({{"truck", 1}}));
    TruckDepot *depot = world->dock;
    listen_at(Vector3(depot->get_position().x, 0, 2));
    // Lets the soundscape take note of the truck's first state, so that only the changes below are
    // heard.
    hear();
    const std::pair<TruckCore::State, const char *> changes[] = {
        {TruckCore::ARRIVE, "truck_arrive"}, {TruckCore::WAIT, "truck_air_brake"}, {TruckCore::LEAVE, "truck_leave"}};
    for (const auto &[state, sound] : changes) {
        depot->state = state;
        EXPECT_TRUE(hears(sound)) << sound;
        // The state is still the same, so the sound must not come a second time.
        EXPECT_FALSE(hears(sound)) << sound;
        stock(depot->bed, "milk", 1);
        // Goods added to the bed thud only while the truck waits. In the other two states the bed
        // changes silently.
        EXPECT_EQ(hears("crate_thud"), state == TruckCore::WAIT) << sound;
    }
}

TEST_F(Soundscape, only_animals_nearby_call) {
    build(farm_with({{"barn_a", 1}}));
    listen_at(Vector3(-31, 0, -3));
    // Calls come now and then, so 40 s are listened to. Cows must be heard, and chickens not.
    const std::string at_the_barn = hear(40);
    EXPECT_NE(at_the_barn.find("cow_moo"), std::string::npos);
    EXPECT_EQ(at_the_barn.find("chicken"), std::string::npos);
    listen_at(Vector3(-72, 0, 0));
    EXPECT_FALSE(hears("cow_moo", 40));
}

TEST_F(Soundscape, pets_speak_up_within_earshot) {
    build(farm_with(), {"--pet=dog,pig,cat,horse"});
    listen_at(Vector3());
    // The pets are tried on both sides of earshot: at 5 each voice must come up within 150 s, at
    // 19 none may.
    for (const float away_m : {5.f, 19.f}) {
        for (const Variant &pet : world->pet_nodes.values())
            Object::cast_to<Pet>(pet)->set_position(Vector3(away_m, 0, 0));
        const std::string heard = hear(150);
        for (const char *voice : {"dog_", "pig_", "cat_meow", "horse_neigh"})
            EXPECT_EQ(heard.find(voice) != std::string::npos, away_m == 5) << voice << " from " << away_m;
    }
}

TEST_F(Soundscape, a_cart_rolls_only_while_its_horse_trots) {
    build(farm_with(), {"--pet=horse", "--horse=1,1"});
    if (!Sfx::inst->streams.has("cart_roll")) GTEST_SKIP() << "a loop without its file takes no slot";
    listen_at(Vector3());
    Pet *horse = Object::cast_to<Pet>(world->pet_nodes["horse"]);
    horse->set_position(Vector3(3, 0, 0));
    for (const float speed : {.5f, 5.f}) {
        horse->speed = speed;
        hear();
        // Without a cart slot the default is an empty dictionary, whose text cannot contain the
        // loop's name.
        const Dictionary slot = Sfx::inst->loop_slots.get("cart", Dictionary());
        EXPECT_EQ(json(slot.values()).find("cart_roll") != std::string::npos, speed == 5);
    }
}

TEST_F(Soundscape, bees_keep_quiet_in_the_rain_and_a_pond_does_not) {
    build(farm_with({{"coop_a", 1}}));
    Producer *yard = world->station<Producer>("coop_a");
    listen_at(yard->get_position() + Vector3(0, 0, 5));
    const struct {
        const char *kind, *weather, *loop;
    } cases[] = {
        {"honey", "clear", "amb_bees"}, {"honey", "rain", ""}, {"fish", "rain", "amb_pond"}, {"egg", "clear", ""}};
    // Kind and weather are set directly on one yard, so the same place changes from bees to a pond
    // without a new farm.
    for (const auto &with : cases) {
        yard->kind = with.kind;
        world->sky->weather = with.weather;
        hear();
        EXPECT_EQ(text_of(sounds->nature.id), with.loop);
    }
}
