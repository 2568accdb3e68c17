// The program plays a farm by itself, without a window.

#include <godot_cpp/classes/json.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <gtest/gtest.h>

#include <csignal>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <sys/wait.h>
#include <unistd.h>

using namespace godot;
namespace fs = std::filesystem;

namespace {

constexpr int FPS = 20, MINUTE = 60 * FPS; // frames

class FarmRun : public ::testing::Test {
protected:
    fs::path home;

    void SetUp() override {
        std::string name = (fs::temp_directory_path() / "sowbrook_farm_XXXXXX").string();
        home = mkdtemp(name.data());
    }
    void TearDown() override { fs::remove_all(home); }

    pid_t start(int frames, const std::string &options, const std::string &switches) const {
        fs::remove(home / "output.txt");
        const std::string command =
            "XDG_DATA_HOME='" + home.string() +
            "' exec '" SOWBROOK_PROGRAM "' --path '" SOWBROOK_SOURCE_DIR "/project' --headless" + " --fixed-fps " +
            std::to_string(FPS) + " --quit-after " + std::to_string(frames) + " " + options + " -- --play " + switches +
            " >'" + (home / "output.txt").string() + "' 2>&1";
        const pid_t child = fork();
        if (child == 0) _exit(execl("/bin/sh", "sh", "-c", command.c_str(), nullptr));
        return child;
    }
    void run(int frames, const std::string &options, const std::string &switches) const {
        int status = -1;
        waitpid(start(frames, options, switches), &status, 0);
        ASSERT_EQ(status, 0);
        const std::string log = read("output.txt");
        const size_t error = log.find("ERROR");
        ASSERT_EQ(error, std::string::npos) << log.substr(error, 600);
    }
    std::string read(const char *name) const {
        std::ostringstream text;
        text << std::ifstream(home / name).rdbuf();
        return text.str();
    }
    static std::string text_of(const Variant &value) { return JSON::stringify(value).utf8().get_data(); }
    static int count(const std::string &text, const std::string &part) {
        int found = 0;
        for (size_t at = text.find(part); at != std::string::npos; at = text.find(part, at + 1)) found++;
        return found;
    }
    Dictionary saved_farm() const {
        // A kill between the two renames of a save leaves the new text whole, but not yet in its place.
        const char *name = fs::exists(home / "Sowbrook/save.json") ? "Sowbrook/save.json" : "Sowbrook/save.json.tmp";
        const Dictionary file = JSON::parse_string(String::utf8(read(name).c_str()));
        return Dictionary(Array(file["farms"]).front())["farm"];
    }
    // The next start shows the farm and is closed before anything can happen on it.
    void expect_it_back(const Dictionary &before) const {
        run(3 * FPS, "", "--calm");
        const Dictionary after = saved_farm(), state = after["state"], old_state = before["state"];
        EXPECT_NE(after["sky"], before["sky"]) << "it has not come to saving";
        // There may be more of them: what a purchase brings for free comes a moment after its save.
        const Dictionary levels = after["levels"], old_levels = before["levels"];
        for (const Variant &id : old_levels.keys())
            EXPECT_EQ(int(levels.get(id, 0)), int(old_levels[id])) << text_of(id);
        EXPECT_EQ(text_of(after["paid"]), text_of(before["paid"]));
        for (const char *key : {"px", "pz"}) EXPECT_NEAR(state[key], old_state[key], .01) << key;
        EXPECT_GE(double(after["money"]), double(before["money"])); // he may stand on cash
    }
};

TEST_F(FarmRun, an_hour_of_autoplay_keeps_buying_and_opens_land) {
    ASSERT_NO_FATAL_FAILURE(run(61 * MINUTE, "", "--fresh --autoplay"));
    const std::string log = read("output.txt");
    constexpr int SPELLS = 4;
    for (int i = 0; i < SPELLS; i++) // the log's lines come evenly enough
        EXPECT_GE(count(log.substr(i * log.size() / SPELLS, log.size() / SPELLS), "SOWBROOK bought "), 3)
            << "spell " << i;
    EXPECT_GE(count(log, "SOWBROOK bought land_"), 2);
    EXPECT_GE(count(log, "SOWBROOK BOT bank_pay"), 3); // the last action of its round
}

TEST_F(FarmRun, closing_the_window_keeps_the_farm) {
    std::ofstream(home / "input.txt") << 2 * MINUTE << " close\n";
    ASSERT_NO_FATAL_FAILURE(run(9 * MINUTE, "--input '" + (home / "input.txt").string() + "'", "--fresh --autoplay"));
    ASSERT_GT(count(read("output.txt"), "SOWBROOK bought "), 0);
    expect_it_back(saved_farm());
}

TEST_F(FarmRun, a_kill_keeps_what_was_bought) {
    const pid_t game = start(600 * MINUTE, "", "--fresh --autoplay");
    for (int i = 0; i < 6000 && count(read("output.txt"), "SOWBROOK bought ") < 2; i++) usleep(10'000);
    kill(game, SIGKILL);
    waitpid(game, nullptr, 0);
    const Dictionary farm = saved_farm();
    ASSERT_TRUE(Dictionary(farm["levels"]).has("coop_a"));
    expect_it_back(farm);
}

TEST_F(FarmRun, a_crash_is_in_the_reports_at_the_next_start) {
    const pid_t game = start(60 * MINUTE, "", "--fresh --autoplay");
    for (int i = 0; i < 6000 && count(read("output.txt"), "SOWBROOK bought ") == 0; i++) usleep(10'000);
    kill(game, SIGSEGV);
    waitpid(game, nullptr, 0);
    ASSERT_NO_FATAL_FAILURE(run(2, "", ""));
    std::string reports;
    for (const auto &file : fs::directory_iterator(home / "Sowbrook/reports")) reports += read(file.path().c_str());
    EXPECT_EQ(count(reports, R"("kind":"crash")"), 1) << reports;
}

TEST_F(FarmRun, the_instruments_report) {
    ASSERT_NO_FATAL_FAILURE(run(
        MINUTE, "",
        "--fresh --stage=40 --bench --census --tris --labelscan --moves --noproc=FarmHAND,timer --perfx=big,offbox"));
    const std::string log = read("output.txt");
    for (const char *line :
         {"BENCH process_ms=", "BENCH processing [", "SOWBROOK meshes in view ", "\"producer.gd\": ", "TRIS total ",
          " crop_field.gd:mm ", "LABELS changes/frame", "MOVES total ", "\"hidden\": ", "PERFX big n="})
        EXPECT_GT(count(log, line), 0) << line;
    EXPECT_EQ(count(log, "\"farm_hand.gd\": "), 0) << "he still processes";
}

} // namespace
