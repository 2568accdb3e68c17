// The bot plays a young and a grown farm. Again and again the program is killed, the power fails or the disk is full:
// SOWBROOK_ROUNDS times each.

#include "src/game/record.h"
#include "tests/endurance/disk.h"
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

constexpr int USUAL_ROUNDS = 4;
constexpr double A_WHILE_S = 60, LONGEST_ROUND_S = 3600; // of game time
constexpr double PLAYS_UP_TO_S = 1, SAVE_TAKES_S = .002; // real time
constexpr const char *FARM_STANDS = "SOWBROOK BOT ", *NOT_SAVED = "the old save is kept";

struct Scene {
    const char *name, *disk = ""; // "": the machine's own
    const char *farm = "";        // switches that make it

    friend void PrintTo(const Scene &scene, std::ostream *out) { *out << scene.name; }
};
constexpr const char *GROWN = " --stage=600";

std::vector<Purchase> purchases_in(const std::string &log) {
    std::vector<Purchase> all;
    for (const std::string &line : lines_of(log))
        if (const auto bought = Purchase::in(line)) all.push_back(*bought);
    return all;
}

class Farm : public ::testing::TestWithParam<Scene> {
protected:
    const int rounds = int(setting("SOWBROOK_ROUNDS", USUAL_ROUNDS));
    Game game;
    std::optional<Disk> disk;
    std::mt19937 dice{std::random_device()()};

    void SetUp() override {
        SKIP_WITHOUT_NAMESPACES();
        const auto &[name, type, farm] = GetParam();
        if (*type && !disk.emplace(game.save_file().parent_path(), type).is_there())
            GTEST_SKIP() << "this needs root, loop devices and mkfs." << type;
        if (disk) create_directory_symlink(game.home, game.save_file().replace_filename("logs")); // they take no room
        if (*farm) game.put_save(lived_in_save());
        game.start(A_WHILE_S, std::string("--play --autoplay") + farm);
        ASSERT_EQ(game.finish(), "");
        printf("%s: a farm of %ju bytes\n", name, file_size(game.save_file()));
    }

    // Only the purchase whose save was cut short or refused may be missing, and those after it.
    void expect_nothing_lost(const Dictionary &before, const Dictionary &after) {
        ASSERT_FALSE(farm_of(after).is_empty());
        EXPECT_FALSE(exists(game.save_file(".corrupt")));
        EXPECT_EQ(after["net_tok"], before["net_tok"]);
        EXPECT_EQ(JSON::stringify(farm_of(after, 1)), JSON::stringify(farm_of(before, 1)));

        const Dictionary farm = farm_of(after), old_farm = farm_of(before);
        EXPECT_GE(double(farm["money"]), 0);
        EXPECT_GE(record::number(farm["gifts"], "clock"), record::number(old_farm["gifts"], "clock"));
        for (const char *list : {"pets", "outfits", "decor"})
            EXPECT_GE(Array(farm[list]).size(), Array(old_farm[list]).size()) << list;

        Dictionary owned = record::counts(old_farm, "levels");
        const std::string log = game.log();
        std::vector<Purchase> bought = purchases_in(log.substr(0, log.find(NOT_SAVED)));
        if (!bought.empty()) bought.pop_back();
        for (const Purchase &purchase : bought) owned[purchase.id.c_str()] = purchase.level;
        for (const String id : owned.keys()) // wolves and sickness may take levels, but never the last
            EXPECT_GE(record::count(farm["levels"], id), std::max(1, int(owned[id]) - 1)) << id.utf8().get_data();
    }
    void expect_to_play_on() {
        const Dictionary before = game.saved();
        game.start(A_WHILE_S, "--play --autoplay");
        EXPECT_EQ(game.finish(), "");
        EXPECT_EQ(game.errors(), "");
        expect_nothing_lost(before, game.saved());
    }
};

// ---- Sudden ends

class SuddenEnd : public Farm {
protected:
    enum Moment { LOADING, PLAYING, BUYING, SAVING, MOMENTS };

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

    const char *where_it_fell(const Dictionary &file) const {
        const std::string log = game.log();
        if (log.find(FARM_STANDS) == log.npos) return "before the bot's first step";
        const std::vector<Purchase> bought = purchases_in(log);
        if (!bought.empty() && record::count(farm_of(file)["levels"], bought.back().id.c_str()) < bought.back().level)
            return "between a purchase and the end of its save";
        return exists(game.save_file(".tmp")) ? "within another save" : "elsewhere in the play";
    }
};

TEST_P(SuddenEnd, loses_no_farm) {
    std::map<std::string, int> tally;
    size_t bought = 0;
    for (int round = 1; round <= rounds && !HasFailure(); round++) {
        SCOPED_TRACE("round " + std::to_string(round));
        const Dictionary before = game.saved();
        game.start(LONGEST_ROUND_S, "--play --autoplay");
        ASSERT_TRUE(wait_for(Moment(round % MOMENTS))) << game.finish() << "\n" << game.errors();
        game.kill();
        if (disk) disk->lose_power();
        EXPECT_EQ(game.errors(), "");
        expect_nothing_lost(before, game.saved());
        tally[where_it_fell(game.saved())]++;
        bought += purchases_in(game.log()).size();
    }
    expect_to_play_on();
    for (const auto &[where, ends] : tally) printf("%4d ends %s\n", ends, where.c_str());
    printf("%4zu purchases on the way\n", bought);
}

const ::testing::PrintToStringParamName name_of;

INSTANTIATE_TEST_SUITE_P(Kill, SuddenEnd, ::testing::Values(Scene{"young"}, Scene{"grown", "", GROWN}), name_of);
INSTANTIATE_TEST_SUITE_P(PowerCut, SuddenEnd,
                         ::testing::Values(Scene{"young_on_ext4", "ext4"}, Scene{"grown_on_ext4", "ext4", GROWN},
                                           Scene{"young_on_btrfs", "btrfs"}, Scene{"grown_on_btrfs", "btrfs", GROWN},
                                           Scene{"young_on_xfs", "xfs"}, Scene{"grown_on_xfs", "xfs", GROWN}),
                         name_of);

// ---- A full disk

using FullDisk = Farm;

TEST_P(FullDisk, keeps_the_old_save_and_says_so) {
    for (int round = 1; round <= rounds && !HasFailure(); round++) {
        const Dictionary before = game.saved();
        const size_t size = file_size(game.save_file()), free = dice() % (size / 2); // the next save may be smaller
        SCOPED_TRACE(std::to_string(free) + " bytes free for " + std::to_string(size));
        disk->leave_free(free);
        game.start(A_WHILE_S, "--play --autoplay");
        EXPECT_EQ(game.finish(), "");
        EXPECT_NE(game.log().find(NOT_SAVED), std::string::npos);
        expect_nothing_lost(before, game.saved());
    }
    disk->leave_free(1'000'000);
    expect_to_play_on();
}

INSTANTIATE_TEST_SUITE_P(, FullDisk, ::testing::Values(Scene{"young", "ext4"}, Scene{"grown", "ext4", GROWN}), name_of);

} // namespace
