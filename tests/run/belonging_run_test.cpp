// The members of a room find it again, and nobody else gets in or lures anybody away.

#include "tests/run/room_run.h"

#include <godot_cpp/classes/json.hpp>

#include <chrono>
#include <fstream>
#include <iostream>

namespace {

class Belonging : public RoomRun {
protected:
    static constexpr const char *REMOVED = "NOTE THE HOST REMOVED YOU FROM THIS GAME";

    // Waits until all are in one room, whoever hosts it. Nobody may have been asked whether to let them in.
    static bool meet(const std::vector<Copy *> &players, double limit_s = 90) {
        const auto start = std::chrono::steady_clock::now();
        const auto is_host = [&](Copy *one) { return int(one->state()["state"]) == HOSTING; };
        const bool met = wait_until(
            [&] {
                if (std::ranges::count_if(players, is_host) != 1) return false;
                std::vector<Copy *> sorted = players;
                std::ranges::stable_partition(sorted, is_host);
                return come_together(sorted, 1);
            },
            limit_s);
        std::cout << "they met after "
                  << std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count() << " s"
                  << std::endl;
        for (Copy *player : players) EXPECT_TRUE(Array(player->state()["pending"]).is_empty()) << player->name;
        return met;
    }
    static bool is_out(Copy &player) {
        return player.says(REMOVED) && wait_until([&] { return int(player.state()["state"]) == OFF; });
    }
    static std::filesystem::path file_of(const Copy &player) { return player.folder / "Sowbrook/save.json"; }
    static Dictionary saved(const Copy &player) {
        std::ifstream in(file_of(player));
        const std::string text(std::istreambuf_iterator<char>(in), {});
        return JSON::parse_string(String::utf8(text.c_str()));
    }
    static void start_with(Copy &player, const Dictionary &save) {
        player.kill();
        std::ofstream(file_of(player)) << JSON::stringify(save).utf8().get_data();
        player.start();
    }
    static void let_in(Copy &host, Copy &guest) {
        ASSERT_TRUE(guest.has_farm());
        guest.order("join " + host.address);
        ASSERT_TRUE(
            wait_until([&] { return !Array(host.state()["pending"]).is_empty() || guest.count("NET joined"); }));
        host.order("admit " + guest.name);
        ASSERT_TRUE(guest.says("NET joined"));
    }
};

TEST_F(Belonging, after_a_break_two_halves_with_a_new_friend_become_one_room) {
    ASSERT_TRUE(open_room({"ANN", "BOB", "CYD"}));
    Copy &ann = copies[0], &bob = copies[1], &cyd = copies[2], &dan = start("DAN");
    ann.kill();
    ASSERT_TRUE(come_together({&bob, &cyd}));
    bob.kill();
    cyd.kill();
    ann.start();
    ASSERT_TRUE(ann.says("NOTE HOSTING YOUR GAME AGAIN"));
    let_in(ann, dan);
    bob.start();
    cyd.start();
    ASSERT_TRUE(bob.has_farm() && cyd.has_farm());
    EXPECT_TRUE(meet({&ann, &bob, &cyd, &dan}));
}

TEST_F(Belonging, parted_halves_that_have_let_somebody_in_become_one_room) {
    ASSERT_TRUE(open_room({"ANN", "BOB", "CYD"}));
    Copy &ann = copies[0], &bob = copies[1], &cyd = copies[2], &dan = start("DAN"), &fay = start("FAY");
    for (Copy *one : {&bob, &cyd, &dan}) one->part();
    ASSERT_TRUE(come_together({&bob, &cyd}));
    let_in(bob, dan);
    let_in(ann, fay);
    for (Copy *one : {&bob, &cyd, &dan}) one->mend();
    EXPECT_TRUE(meet({&ann, &bob, &cyd, &dan, &fay}));
}

TEST_F(Belonging, who_is_removed_while_she_is_cut_off_with_a_friend_loses_him_and_the_room) {
    ASSERT_TRUE(open_room({"ANN", "EVE", "DAN", "BOB"}));
    Copy &ann = copies[0], &eve = copies[1], &dan = copies[2], &bob = copies[3];
    dan.part();
    eve.part();
    ann.order("kick EVE"); // before ANN's game notices that EVE is gone
    ASSERT_TRUE(come_together({&eve, &dan}));
    eve.mend();
    dan.mend();
    EXPECT_TRUE(meet({&ann, &dan, &bob}));
    EXPECT_TRUE(is_out(eve));
}

TEST_F(Belonging, who_was_away_while_somebody_was_removed_follows_a_host_whom_he_has_not_met) {
    ASSERT_TRUE(open_room({"ANN", "BOB", "EVE"}));
    Copy &ann = copies[0], &bob = copies[1], &cyd = start("CYD");
    bob.kill();
    ann.order("kick EVE");
    let_in(ann, cyd);
    ASSERT_EQ(ann.order("handover CYD"), Variant(""));
    ASSERT_TRUE(come_together({&cyd, &ann}));
    bob.start();
    ASSERT_TRUE(bob.has_farm());
    EXPECT_TRUE(meet({&cyd, &ann, &bob}));
}

TEST_F(Belonging, both_halves_remove_somebody_and_both_are_out) {
    ASSERT_TRUE(open_room({"ANN", "BOB", "CYD", "EVE", "FAY"}));
    Copy &ann = copies[0], &bob = copies[1], &cyd = copies[2], &eve = copies[3], &fay = copies[4];
    for (Copy *one : {&bob, &cyd, &fay, &eve}) one->part();
    ann.order("kick EVE");
    ASSERT_TRUE(come_together({&bob, &cyd, &eve, &fay}));
    bob.order("kick FAY");
    ASSERT_TRUE(wait_until([&] { return ann.member("EVE").is_empty() && bob.member("FAY").is_empty(); }));
    for (Copy *one : {&bob, &cyd, &eve, &fay}) one->mend();
    EXPECT_TRUE(meet({&ann, &bob, &cyd}));
    EXPECT_TRUE(is_out(eve) && is_out(fay));
}

TEST_F(Belonging, a_successor_who_has_missed_a_removal_and_the_others_meet_when_the_host_has_gone) {
    ASSERT_TRUE(open_room({"ANN", "BOB", "CYD", "EVE"}));
    Copy &ann = copies[0], &bob = copies[1], &cyd = copies[2];
    bob.cut();
    ASSERT_TRUE(bob.says("NET lost the host"));
    ann.order("kick EVE");
    ann.kill();
    bob.mend();
    EXPECT_TRUE(meet({&bob, &cyd}));
}

TEST_F(Belonging, a_host_who_missed_a_removal_learns_of_it_from_whoever_returns) {
    ASSERT_TRUE(open_room({"CYD", "BOB", "ANN", "EVE"}));
    Copy &cyd = copies[0], &bob = copies[1], &ann = copies[2], &eve = copies[3];
    cyd.kill();
    ASSERT_TRUE(come_together({&bob, &ann, &eve}));
    bob.order("kick EVE");
    const auto knows_of_it = [&] { return Dictionary(Dictionary(saved(ann)["net_last"])["in"]).values().has(false); };
    ASSERT_TRUE(is_out(eve) && wait_until(knows_of_it));
    bob.kill();
    ann.kill();
    cyd.start();
    ann.start();
    ASSERT_TRUE(meet({&cyd, &ann}));
    eve.order("join " + cyd.address);
    EXPECT_TRUE(wait_until([&] { return eve.count(REMOVED) == 2; }) && cyd.member("EVE").is_empty());
}

TEST_F(Belonging, whoever_is_cut_off_and_tidies_up_throws_nobody_out) {
    ASSERT_TRUE(open_room({"ANN", "BOB", "CYD"}));
    Copy &ann = copies[0], &bob = copies[1], &cyd = copies[2];
    const auto tidy_up = [&](Copy &host) {
        for (Copy &player : copies)
            if (&player != &host) host.order("kick " + player.name);
    };
    ann.cut();
    bob.part();
    const auto is_lost = [&](const char *name) { return !bool(ann.member(name).get("live", false)); };
    ASSERT_TRUE(wait_until([&] { return is_lost("BOB") && is_lost("CYD"); }));
    tidy_up(ann); // the others are silent, and their connections not yet lost
    ASSERT_TRUE(bob.says("NOTE YOU ARE THE HOST NOW"));
    tidy_up(bob);
    ann.mend();
    bob.mend();
    EXPECT_TRUE(meet({&ann, &bob, &cyd}));
}

// What a host reads from somebody who isn't let in yet is limited.
TEST_F(Belonging, who_brings_the_longest_list_of_players_still_gets_in) {
    ASSERT_TRUE(open_room({"ANN", "BOB"}));
    Dictionary save = saved(copies[1]), room = save["net_last"], list = room["in"];
    for (int i = 0; i < 64; i++) list[vformat("%032x", i)] = false;
    room["keys"] = String(room["keys"]) + (String("0").repeat(64) + ",").repeat(8);
    start_with(copies[1], save);
    EXPECT_TRUE(meet({&copies[0], &copies[1]}));
}

// EVE has a copy of her data from before the removal.
TEST_F(Belonging, who_was_removed_comes_back_with_the_old_key_neither_by_her_name_nor_by_another) {
    ASSERT_TRUE(open_room({"ANN", "BOB", "EVE"}));
    Copy &ann = copies[0], &bob = copies[1], &eve = copies[2];
    const Dictionary kept = saved(eve);
    ann.order("kick EVE");
    ASSERT_TRUE(eve.says(REMOVED));
    for (const bool renamed : {false, true}) {
        Dictionary save = kept.duplicate(true), room = save["net_last"];
        room["host"] = true;
        if (renamed) save["net_key"] = save["net_tok"] = "";
        start_with(eve, save);
        ASSERT_TRUE(eve.says("NOTE HOSTING YOUR GAME AGAIN"));
        if (renamed)
            EXPECT_TRUE(wait_until([&] { return Array(ann.state()["pending"]).size() == 1; }));
        else
            EXPECT_TRUE(is_out(eve));
        EXPECT_TRUE(come_together({&ann, &bob}) && ann.member("EVE").is_empty());
    }
}

} // namespace
