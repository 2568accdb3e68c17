// The bot plays, and the program is killed again and again: SOWBROOK_KILLS times.

#include "src/game/record.h"
#include "tests/endurance/game.h"
#include "tests/namespaces.h"

#include <godot_cpp/classes/json.hpp>

#include <gtest/gtest.h>

#include <chrono>
#include <map>
#include <random>
#include <thread>

namespace {

using Seconds = std::chrono::duration<double>;

constexpr int USUAL_KILLS = 8;
constexpr double LONGEST_ROUND_S = 3600;                 // of game time
constexpr double PLAYS_UP_TO_S = 1, SAVE_TAKES_S = .002; // real time
constexpr const char *FARM_STANDS = "SOWBROOK BOT ";

std::vector<Purchase> purchases_in(const std::string &log) {
    std::vector<Purchase> all;
    for (const std::string &line : lines_of(log))
        if (const auto bought = Purchase::in(line)) all.push_back(*bought);
    return all;
}

class Kills : public ::testing::Test {
protected:
    enum Moment { LOADING, PLAYING, BUYING, SAVING, MOMENTS };

    Game game;
    std::mt19937 dice{std::random_device()()};
    double loading_s = 0; // as long as it last took

    void wait_up_to(double seconds) {
        std::this_thread::sleep_for(Seconds(std::uniform_real_distribution(0., seconds)(dice)));
    }
    bool wait_for_the_farm() {
        const auto began = std::chrono::steady_clock::now();
        const bool stands = game.wait_until([&] { return game.log().find(FARM_STANDS) != std::string::npos; });
        loading_s = Seconds(std::chrono::steady_clock::now() - began).count();
        return stands;
    }
    bool wait_for(Moment moment) {
        if (moment == LOADING) return wait_up_to(loading_s), true;
        if (!wait_for_the_farm()) return false;
        wait_up_to(PLAYS_UP_TO_S);
        if (moment == PLAYING) return true;

        const size_t bought = purchases_in(game.log()).size();
        const bool has_come = game.wait_until([&] {
            return moment == BUYING ? purchases_in(game.log()).size() > bought : exists(game.save_file(".tmp"));
        });
        if (dice() % 2) wait_up_to(SAVE_TAKES_S);
        return has_come;
    }

    // Only the purchase that the kill has cut short may be missing.
    void expect_nothing_lost(const Dictionary &before, const Dictionary &after) {
        ASSERT_FALSE(farm_of(after).is_empty());
        EXPECT_EQ(game.errors(), "");
        EXPECT_FALSE(exists(game.save_file(".corrupt")));
        EXPECT_EQ(after["net_tok"], before["net_tok"]);
        EXPECT_EQ(JSON::stringify(farm_of(after, 1)), JSON::stringify(farm_of(before, 1)));

        const Dictionary farm = farm_of(after), old_farm = farm_of(before);
        EXPECT_GE(double(farm["money"]), 0);
        EXPECT_GE(record::number(farm["gifts"], "clock"), record::number(old_farm["gifts"], "clock"));
        for (const char *list : {"pets", "outfits", "decor"})
            EXPECT_GE(Array(farm[list]).size(), Array(old_farm[list]).size()) << list;

        Dictionary owned = record::counts(old_farm, "levels");
        std::vector<Purchase> bought = purchases_in(game.log());
        if (!bought.empty()) bought.pop_back();
        for (const Purchase &purchase : bought) owned[purchase.id.c_str()] = purchase.level;
        for (const String id : owned.keys())
            EXPECT_GE(record::count(farm["levels"], id), int(owned[id])) << id.utf8().get_data();
    }

    const char *where_it_fell(const Dictionary &file) const {
        const std::string log = game.log();
        if (log.find(FARM_STANDS) == log.npos) return "before the bot's first step";
        const std::vector<Purchase> bought = purchases_in(log);
        if (!bought.empty() && record::count(farm_of(file)["levels"], bought.back().id.c_str()) < bought.back().level)
            return "between a purchase and the end of its save";
        return exists(game.save_file(".tmp")) ? "within another save" : "elsewhere in the play";
    }
};

TEST_F(Kills, at_random_moments_lose_no_farm) {
    SKIP_WITHOUT_NAMESPACES();
    game.put_save(lived_in_save());
    std::map<std::string, int> tally;
    size_t bought = 0;
    for (int round = 1; round <= setting("SOWBROOK_KILLS", USUAL_KILLS) && !HasFailure(); round++) {
        SCOPED_TRACE("kill " + std::to_string(round));
        const Dictionary before = game.saved();
        game.start(LONGEST_ROUND_S, "--play --autoplay");
        ASSERT_TRUE(wait_for(Moment(round % MOMENTS))) << game.finish() << "\n" << game.errors();
        game.kill();
        expect_nothing_lost(before, game.saved());
        tally[where_it_fell(game.saved())]++;
        bought += purchases_in(game.log()).size();
    }

    const Dictionary before = game.saved();
    game.start(10, "--play --autoplay");
    EXPECT_EQ(game.finish(), "");
    expect_nothing_lost(before, game.saved());
    for (const auto &[where, kills] : tally) printf("%4d kills %s\n", kills, where.c_str());
    printf("%4zu purchases on the way\n", bought);
}

} // namespace
