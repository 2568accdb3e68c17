#include "tests/src/game/staff_day/staff_fixture.h"

#include "src/game/callable_helpers.h"
#include "src/game/qahwagi.h"
#include "src/game/water.h"

class Places : public StaffTest {
protected:
    // A walker who isn't staff, so that the schedule leaves them alone.
    int seat_a_guest() {
        Drudge *guest = hire("");
        const int seat = schedule->ahwa->claim_seat(guest);
        schedule->ahwa->sit(guest, seat);
        return seat;
    }
    Qahwagi *waiter(int i) const { return vcast<Qahwagi>(schedule->ahwa->waiters[i]); }
};

TEST_F(Places, a_crowded_or_broken_home_rests_less) {
    build_places({{"worker_homes", 1}});
    const struct {
        int level, sleepers;
        bool pipe_broken, fridge_broken;
        int capacity;
        float quality;
    } cases[] = {{1, 0, false, false, 16, 1},  {1, 20, false, false, 16, .8f}, {1, 100, false, false, 16, .4f},
                 {1, 0, true, false, 16, .5f}, {1, 0, true, true, 16, .35f},   {6, 0, false, false, 60, 1.1f}};
    WorkerHomes *home = schedule->home;
    for (const auto &row : cases) {
        home->set_level(row.level);
        home->sleepers = row.sleepers;
        home->call("set_broken", "plumber", row.pipe_broken);
        home->call("set_broken", "appliance", row.fridge_broken);
        EXPECT_EQ(home->capacity(), row.capacity);
        EXPECT_FLOAT_EQ(home->rest_quality(), row.quality);
    }
}

TEST_F(Places, a_larger_canteen_keeps_its_guests_in_their_seats) {
    build_places({{"canteen", 1}});
    Canteen *canteen = schedule->canteen;
    Drudge *first = hire(""), *second = hire("");
    EXPECT_EQ(canteen->claim_seat(first), 0);
    canteen->sit(second, canteen->claim_seat(second));
    canteen->set_level(3);
    put_player(canteen->door() + Vector3(0, 0, 2));
    play(1);
    EXPECT_EQ(canteen->free_seats(), 22);
    EXPECT_EQ(canteen->guests(), 1);
    EXPECT_FLOAT_EQ(second->parts[Walker::LEG_L]->get_rotation().x, 1.35f);
    canteen->leave_seat(0);
    canteen->leave_seat(99);
    EXPECT_EQ(canteen->claim_seat(first), 0);
}

TEST_F(Places, two_waiters_serve_everybody_once_with_four_cups_a_pack_and_then_tea) {
    for (bool watched : {true, false}) {
        SCOPED_TRACE(watched);
        build_places({{"ahwa", 5}, {"qahwagi", 3}});
        if (watched) world->_focus(Ahwa::AT(), 1000);
        play(2);
        Ahwa *ahwa = schedule->ahwa;
        stock(ahwa->stock->pile, "coffee", 1);
        for (int i = 0; i < 6; i++) {
            seat_a_guest();
            play(.3);
        }
        play(20);
        String drinks;
        for (int i = 0; i < 6; i++) drinks += ahwa->seat_done(i) ? ahwa->seats[i].served + " " : "unfinished ";
        EXPECT_EQ(drinks, "coffee coffee coffee coffee tea tea ");
        EXPECT_FALSE(ahwa->has_coffee());
        EXPECT_FLOAT_EQ(ahwa->bonus_for(0), .4f);
        EXPECT_LT(ground_distance(waiter(1)->get_position(), waiter(1)->home()), .51f);
    }
}

TEST_F(Places, nothing_is_brewed_for_a_guest_who_has_left) {
    build_places({{"ahwa", 1}, {"qahwagi", 1}});
    Ahwa *ahwa = schedule->ahwa;
    ahwa->cups = 2;
    const int seat = seat_a_guest();
    ASSERT_TRUE(play_until([&] { return waiter(0)->state == Qahwagi::BREWING; }));
    ahwa->leave_seat(seat);
    play(3);
    EXPECT_EQ(waiter(0)->state, Qahwagi::IDLE);
    EXPECT_EQ(ahwa->cups, 2);
}

TEST_F(Places, no_order_is_taken_while_the_coffee_house_is_dry) {
    build_places({{"ahwa", 1}, {"qahwagi", 1}});
    Ahwa *ahwa = schedule->ahwa;
    ASSERT_TRUE(play_until([&] { return ahwa->has_meta("water"); }));
    Dictionary tank = ahwa->get_meta("water");
    tank["level"] = 0.0;
    const int seat = seat_a_guest();
    play(5);
    EXPECT_EQ(ahwa->seats[seat].served, "");
    tank["level"] = 1.0;
    EXPECT_TRUE(play_until([&] { return ahwa->seats[seat].served == "tea"; }));
}

TEST_F(Places, a_canteen_without_a_lane_is_entered_by_its_door_too) {
    build_places({{"canteen", 1}});
    Canteen *canteen = schedule->canteen;
    canteen->lane = Array();
    EXPECT_EQ(canteen->way_in(), Array::make(Vector3(canteen->door().x, 0, 1.2f), canteen->door()));
}
