#include "src/game/game_log.h"
#include "tests/src/game/game_fixture.h"

namespace {

bool matches(const std::string &line, const char *form) { return String(line.c_str()).match(form); }

class GameLogTest : public GameTest {
protected:
    // The messages of a log, without their times.
    std::vector<std::string> lines(const char *name) const {
        std::istringstream text(read(std::string("user/logs/") + name + ".txt"));
        std::vector<std::string> all;
        for (std::string line; std::getline(text, line);) {
            EXPECT_PRED2(matches, line, "[??:??:??] *");
            all.push_back(line.substr(11));
        }
        return all;
    }
};

TEST_F(GameLogTest, a_run) {
    write("user/logs/godot.log", "engine starts\n");
    GameLog *log = add<GameLog>("GameLog");
    EXPECT_EQ(log, GameLog::inst);
    const auto header = lines("Sowbrook_log");
    ASSERT_EQ(header.size(), 14u);
    EXPECT_EQ(header[0], "===== Sowbrook started =====");
    EXPECT_PRED2(matches, header[1], "date: *-*-* *:*:*");
    EXPECT_PRED2(matches, header[2], "game: *  godot: *");
    EXPECT_PRED2(matches, header[5], "ram: * MB total, * MB free");
    EXPECT_EQ(header[13], "log dir: " + (folder / "user/logs").string());

    // A pause doesn't stop it.
    tree->set_pause(true);
    write("user/logs/godot.log", "engine starts\nERROR: äh\n");
    EXPECT_TRUE(play_until([&] { return lines("Sowbrook_log").size() > 14; }));
    log->call("line", "a message");
    root->propagate_notification(Node::NOTIFICATION_APPLICATION_FOCUS_OUT);
    auto all = lines("Sowbrook_log");
    ASSERT_EQ(all.size(), 14u + 3);
    EXPECT_PRED2(matches, all[14], "fps *  mem * MB  nodes *  draw_calls *  scene -");
    EXPECT_EQ(all[15], "a message");
    EXPECT_EQ(all[16], "window lost focus");
    EXPECT_EQ(read("user/logs/Sowbrook_engine_log.txt"), "engine starts\nERROR: äh\n");

    write("user/logs/godot.log", "a new one\n"); // shorter: it can't go on from the old end
    memdelete(log);
    EXPECT_EQ(lines("Sowbrook_log").back(), "===== Sowbrook closed normally =====");
    EXPECT_EQ(read("user/logs/Sowbrook_engine_log.txt"), "a new one\n");
    EXPECT_EQ(GameLog::inst, nullptr);
}

TEST_F(GameLogTest, the_last_run_stays) {
    for (const char *run : {"one", "two", "three"}) {
        write("user/logs/godot.log", run);
        GameLog *log = add<GameLog>("GameLog");
        log->line(run);
        memdelete(log);
    }
    EXPECT_EQ(lines("Sowbrook_log")[14], "three");
    EXPECT_EQ(lines("Sowbrook_log_previous")[14], "two");
    EXPECT_EQ(read("user/logs/Sowbrook_engine_log.txt"), "three");
    EXPECT_EQ(read("user/logs/Sowbrook_engine_log_previous.txt"), "two");
}

TEST_F(GameLogTest, without_a_folder_it_is_off) {
    std::filesystem::remove_all(folder / "user");
    write("user", "no folder");
    GameLog *log = add<GameLog>("GameLog");
    log->line("nobody hears this");
    EXPECT_FALSE(log->is_processing());
    memdelete(log);
    std::filesystem::remove(folder / "user");
}

} // namespace
