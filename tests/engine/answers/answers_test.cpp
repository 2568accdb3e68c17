/*
 * Runs the engine layer on the question project and compares its answers, in order, with those
 * recorded from Godot. The questions are asked inside run_program(), which leaves them in
 * answers(), so the comparison can begin only once the program has ended.
 */
#include "engine/program/options.h"
#include "engine/program/program.h"
#include "source_dir.h"
#include "tests/engine/answers/ask.h"

#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>

extern "C" GDExtensionBool answers_init(GDExtensionInterfaceGetProcAddress, GDExtensionClassLibraryPtr,
                                        GDExtensionInitialization *);

TEST(Answers, are_the_same_as_godot_s) {
    const std::filesystem::path sources = SOWBROOK_SOURCE_DIR "/tests/engine/answers";
    char data[] = "/tmp/sowbrook_answers_XXXXXX";
    // Set before the program runs, so that what it saves as user data goes to the new folder and
    // is removed below.
    setenv("XDG_DATA_HOME", mkdtemp(data), true);
    engine::ProgramOptions options = engine::parse_options({"--headless", "--fixed-fps", "60"});
    options.project = sources / "project";
    options.library = answers_init;
    testing::internal::CaptureStdout();
    testing::internal::CaptureStderr(); // also for has_complained()
    const int exit_code = engine::run_program(options);
    const std::string errors = testing::internal::GetCapturedStderr();
    testing::internal::GetCapturedStdout();
    std::filesystem::remove_all(data);
    ASSERT_EQ(exit_code, 0) << errors;

    std::ifstream file(sources / "answers.txt");
    std::string godots;
    for (const Answer &ours : answers()) {
        std::getline(file, godots);
        ASSERT_TRUE(godots.starts_with(ours.question) && godots.ends_with(ours.remark()))
            << "answers.txt belongs to other questions: run tools/ask_godot.\nAsked: " << ours.question
            << "\nThere: " << godots;
        if (ours.why.empty()) {
            EXPECT_TRUE(godots == ours.line()) << "Godot: " << godots << "\nours:  " << ours.line();
        } else {
            // A known difference is checked from both sides: our answer must be the one that the
            // question states, and Godot's line must still be another.
            EXPECT_EQ(ours.answer, ours.ours) << ours.question;
            EXPECT_NE(godots, ours.line()) << "This no longer differs.";
        }
    }
    EXPECT_FALSE(std::getline(file, godots)) << "No question for " << godots;
}
