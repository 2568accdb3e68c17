// A long evening: SOWBROOK_ROUNDS times games crash or freeze and cables are pulled, while the room changes hands, a
// newcomer hosts it, or the host removes somebody. Then all who belong to it must meet again. They may be asked whether
// they want to; the host is asked about newcomers only. SOWBROOK_SEED repeats an evening.

#include "tests/run/room_run.h"

#include <chrono>
#include <iostream>
#include <random>

namespace {

constexpr size_t LEAST = 3, MOST = 5; // players
constexpr double TROUBLE_S[] = {3, 10, 30, 75, 150, 240};
constexpr double MEET_WITHIN_S = 60, BACK_WITHIN_S = 120, UNASKED_WITHIN_S = 30;

enum Trouble { NONE, KILLED, FROZEN, CUT_OFF, PARTED };
constexpr const char *TROUBLES[] = {"well", "killed", "frozen", "cut off", "parted with the others who are"};

struct Friend {
    Copy *copy;
    Trouble trouble = NONE;
    double until_s = 0;
};

class Evening : public RoomRun {
protected:
    const char *const wanted_seed = std::getenv("SOWBROOK_SEED");
    const unsigned seed = wanted_seed ? unsigned(std::atoi(wanted_seed)) : std::random_device()() % 100'000;
    std::mt19937 dice{seed};
    const std::chrono::steady_clock::time_point began = std::chrono::steady_clock::now();
    std::vector<Friend> friends; // everybody who belongs to the room
    std::vector<std::string> removed;

    double clock_s() const { return std::chrono::duration<double>(std::chrono::steady_clock::now() - began).count(); }
    void tell(const std::string &event) const { std::cout << int(clock_s()) << " s: " << event << std::endl; }
    bool one_in(unsigned times) { return dice() % times == 0; }
    template <typename List> auto &any(List &list) { return list[dice() % std::size(list)]; }

    void begin(Friend &one, Trouble trouble, double seconds) {
        one.trouble = trouble;
        one.until_s = clock_s() + seconds;
        tell(one.copy->name + " is " + TROUBLES[trouble] + " for " + std::to_string(int(seconds)) + " s");
        if (trouble == KILLED) one.copy->kill();
        if (trouble == FROZEN) one.copy->freeze();
        if (trouble == CUT_OFF) one.copy->cut();
        if (trouble == PARTED) one.copy->part();
    }
    void end(Friend &one) {
        const Trouble was = std::exchange(one.trouble, NONE);
        if (was == KILLED) one.copy->start();
        if (was == FROZEN) one.copy->thaw();
        if (was == CUT_OFF || was == PARTED) one.copy->mend();
        if (was != NONE) tell(one.copy->name + " is well again");
    }

    std::vector<Copy *> all_well() const {
        std::vector<Copy *> players;
        for (const Friend &one : friends)
            if (one.trouble == NONE) players.push_back(one.copy);
        return players;
    }
    // The host of all healthy copies, once they are in one room; null: they don't meet.
    Copy *host(double limit_s) const {
        std::vector<Copy *> players = all_well();
        const double start_s = clock_s();
        while (!players.empty() && clock_s() < start_s + limit_s) {
            const Variant name = players.back()->state()["host"];
            const auto it =
                std::ranges::find_if(players, [&](Copy *one) { return name == Variant(one->name.c_str()); });
            if (it != players.end()) std::iter_swap(players.begin(), it);
            if (come_together(players, 1)) return players.front();
        }
        return nullptr;
    }

    Copy &newcomer() {
        Copy &one = start("P" + std::to_string(copies.size() + 1));
        EXPECT_TRUE(one.has_farm());
        friends.push_back({&one});
        return one;
    }
    void let_in(Copy &host, Copy &one) {
        one.order("join " + host.address);
        EXPECT_TRUE(wait_until([&] { return !Array(host.state()["pending"]).is_empty(); })) << one.name;
        host.order("admit " + one.name);
        EXPECT_TRUE(one.says("NET joined"));
        tell(one.name + " joins for the first time");
    }
    void hand_over(Copy &host, const Copy &next) {
        tell(host.name + " hands the room over to " + next.name);
        host.order("handover " + next.name);
    }
    void remove(Copy &host, size_t index) {
        const Friend one = friends[index];
        if (one.copy == &host || !bool(host.member(one.copy->name).get("live", false))) return;
        host.order("kick " + one.copy->name);
        tell(host.name + " removes " + one.copy->name);
        end(friends[index]);
        removed.push_back(one.copy->name);
        friends.erase(friends.begin() + long(index));
    }

    void trouble_somebody() {
        const Trouble common = one_in(2) ? CUT_OFF : KILLED;
        const double common_s = any(TROUBLE_S);
        const bool for_all = one_in(4); // the router starts anew, or the power fails
        for (Friend &one : friends) {
            if (for_all)
                begin(one, common, common_s);
            else if (one_in(2))
                begin(one, Trouble(KILLED + dice() % 4), any(TROUBLE_S));
        }
    }
    void change_the_room() {
        Copy *host = this->host(MEET_WITHIN_S);
        if (!host) return;
        if (friends.size() < MOST && copies.size() < MACHINES && one_in(2)) {
            Copy &next = newcomer();
            let_in(*host, next);
            hand_over(*host, next);
        } else if (friends.size() > LEAST && one_in(2)) {
            remove(*host, dice() % friends.size());
        } else if (std::vector<Copy *> here = all_well(); here.size() > 1) {
            const Copy *next = any(here);
            if (next != host) hand_over(*host, *next);
        }
    }
    void wait_until_all_are_well() {
        const auto is_over = [&] {
            for (Friend &one : friends)
                if (one.trouble != NONE && clock_s() > one.until_s) end(one);
            return all_well().size() == friends.size();
        };
        wait_until(is_over, INFINITY);
    }

    void say_yes() {
        for (const Friend &one : friends)
            for (const std::string answer : {"REJOIN", "HOST AGAIN"})
                if (one.copy->order("tap " + answer) == Variant(true)) tell(one.copy->name + " says " + answer);
    }
    void expect_all_together() {
        const double start_s = clock_s();
        Copy *host = this->host(UNASKED_WITHIN_S);
        while (!host && clock_s() < start_s + BACK_WITHIN_S) {
            say_yes();
            host = this->host(5);
        }
        EXPECT_TRUE(host);
        for (const Friend &one : friends) {
            const Dictionary state = one.copy->state();
            const Array members = Dictionary(state["members"]).keys();
            const String place = vformat("%s: with %s, %s", one.copy->name.c_str(), members, state["error"]);
            if (!host) tell(place.utf8().get_data());
            EXPECT_TRUE(Array(state["pending"]).is_empty()) << one.copy->name << " is asked about a friend";
            for (const std::string &name : removed) // the news may still be on its way
                EXPECT_TRUE(wait_until([&] { return one.copy->member(name).is_empty(); })) << name << " is back";
        }
        if (host) tell("all meet after " + std::to_string(int(clock_s() - start_s)) + " s, " + host->name + " hosts");
    }
};

TEST_F(Evening, friends_meet_again_whatever_happens) {
    const char *rounds = std::getenv("SOWBROOK_ROUNDS");
    if (!rounds) GTEST_SKIP() << "for tools/endure evening";
    tell("seed " + std::to_string(seed));
    Copy &first = newcomer();
    first.order("host");
    while (friends.size() < LEAST) let_in(first, newcomer());
    for (int round = 1; round <= std::atoi(rounds) && !HasFailure(); round++) {
        tell("round " + std::to_string(round));
        trouble_somebody();
        change_the_room();
        wait_until_all_are_well();
        expect_all_together();
    }
}

} // namespace
