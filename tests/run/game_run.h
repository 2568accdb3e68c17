#pragma once

#include "tests/printing.h"

#include <godot_cpp/variant/variant.hpp>

#include <gtest/gtest.h>

#include <filesystem>
#include <string>

using namespace godot;

// That of this build, unless the environment's SOWBROOK_PROGRAM names another: the one with the sanitizers.
std::string program_under_test();

// The real program, by itself and without a window, on a data folder that lasts as long as the test.
//
//   TEST_F(GameRun, the_bot_buys) {
//       ASSERT_NO_FATAL_FAILURE(run(MINUTE, "--headless", "--play --autoplay"));
//       EXPECT_GT(logged("SOWBROOK bought "), 0);
//   }
class GameRun : public ::testing::Test {
protected:
    static constexpr int FPS = 20, MINUTE = 60 * FPS; // frames

    std::filesystem::path home;
    std::string launch; // the command before the options

    void SetUp() override;
    void TearDown() override;

    // Options are the engine's, switches the game's. Both are run in `home`, so files need only their names.
    pid_t start(int frames, const std::string &options, const std::string &switches) const;
    // To its end. Any error line fails the test, as does an exit code.
    void run(int frames, const std::string &options, const std::string &switches) const;

    std::string read(const std::filesystem::path &file) const;
    std::string log() const; // of the last start
    int logged(const std::string &text) const { return count(log(), text); }
    Dictionary saved_farm() const;

    static int count(const std::string &text, const std::string &part);
};
