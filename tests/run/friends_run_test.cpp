// Two real copies get together by nothing but taps.

#include "tests/run/room_run.h"

namespace {

bool shows(Copy &copy, const std::string &text) { return copy.order("shows " + text); }

// Again and again: a button may still be sliding in.
bool tap_until(Copy &copy, const std::string &button, const std::string &then_shown) {
    return wait_until([&] {
        if (shows(copy, then_shown)) return true;
        copy.order("tap " + button);
        return wait_until([&] { return shows(copy, then_shown); }, 2);
    });
}

bool open_friends(Copy &copy) {
    return copy.has_farm() && tap_until(copy, "MENU", "FRIENDS") && tap_until(copy, "FRIENDS", "GAMES NEARBY");
}

TEST_F(RoomRun, one_opens_a_room_in_friends_and_another_finds_it_asks_and_is_let_in) {
    Copy &ann = start("ANN", "--nodaily"), &bob = start("BOB", "--nodaily");
    ASSERT_TRUE(open_friends(ann));
    ASSERT_TRUE(tap_until(ann, "HOST A GAME", "WHICH FARM DO YOU BRING?"));
    ASSERT_TRUE(tap_until(ann, "HOST THE GAME", "STOP HOSTING"));
    EXPECT_TRUE(shows(ann, "YOU ARE HOSTING · ADDRESS: " + ann.address));

    ASSERT_TRUE(open_friends(bob));
    ASSERT_TRUE(wait_until([&] { return shows(bob, "ANN"); }));
    ASSERT_TRUE(tap_until(bob, "JOIN", "WAITING FOR THE HOST TO ACCEPT YOU..."));
    ASSERT_TRUE(tap_until(ann, "ACCEPT", "PLAYERS 1"));
    ASSERT_TRUE(come_together({&ann, &bob}));
    EXPECT_TRUE(wait_until([&] { return shows(bob, "IN ANN'S GAME"); }));
    EXPECT_TRUE(ann.says("SOWBROOK coop milestone first"));

    ASSERT_TRUE(tap_until(bob, "LEAVE GAME", "LEAVE THE GAME AND PLAY ALONE?"));
    ASSERT_TRUE(tap_until(bob, "LEAVE", "YOU LEFT THE GAME"));
    EXPECT_TRUE(wait_until([&] { return shows(ann, "PLAYERS 0"); }));
}

} // namespace
