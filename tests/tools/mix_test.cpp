// The sound manager and the sounds together: each was written without the other at hand.

#include "engine/program/program.h"
#include "src/game/callable_helpers.h"
#include "src/game/save.h"
#include "src/game/sfx.h"
#include "src/library_entry.h"
#include "tools/mix/minute.h"

#include <godot_cpp/classes/audio_stream_player.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>

#include <filesystem>
#include <gtest/gtest.h>
#include <map>
#include <set>

namespace {

const std::filesystem::path PROJECT = SOWBROOK_SOURCE_DIR "/project";

std::string text_of(const String &text) { return text.utf8().get_data(); }

// The files that the sound manager has in its hands.
std::set<std::string> used_files(const Sfx *sfx) {
    std::set<std::string> used;
    auto use = [&](const Ref<AudioStream> &stream) { used.insert(text_of(stream->get_path())); };
    for (const auto &entry : Sfx::DEF()) {
        const Dictionary record = entry.value();
        const Array streams = sfx->streams.get(entry.key(), Array());
        const int64_t listed = record.has("files") ? Array(record["files"]).size() : int64_t(record.get("n", 1));
        EXPECT_EQ(streams.size(), listed) << text_of(entry.key());
        for (const Variant &stream : streams) use(stream);
    }
    EXPECT_EQ(sfx->beds.size(), Sfx::AMBIENT().size());
    for (const auto &entry : sfx->beds) use(vcast<AudioStreamPlayer>(Array(entry.value())[0])->get_stream());
    const auto *music = vcast<AudioStreamPlayer>(sfx->music[0]);
    EXPECT_TRUE(music->is_playing()); // from the title screen on
    if (music->is_playing()) use(music->get_stream());
    return used;
}

TEST(Mix, every_file_has_its_use_and_none_is_missing) {
    Save *save = nullptr;
    std::set<std::string> used, made;
    engine::ProgramOptions options;
    options.project = PROJECT;
    options.headless = true;
    options.quit_after = 2;
    options.library = mowstead_init;
    options.scenes = [&](SceneTree *tree) {
        save = memnew(Save);
        tree->get_root()->add_child(memnew(Sfx));
        tree->connect("process_frame", fn(nullptr, [&] { used = used_files(Sfx::inst); }));
        return true;
    };
    EXPECT_EQ(engine::run_program(options), 0);
    memdelete(save);
    for (const char *part : {"assets/sfx", "assets/music"})
        for (const auto &file : std::filesystem::recursive_directory_iterator(PROJECT / part))
            if (file.is_regular_file()) made.insert("res://" + file.path().lexically_relative(PROJECT).string());
    EXPECT_EQ(made, used);
}

TEST(Mix, busy_minute) {
    char folder[] = "/tmp/sowbrook_mix_XXXXXX";
    const std::string file = std::string(mkdtemp(folder)) + "/mix.wav";
    auto render = [&](const char *bus) {
        std::map<std::string, Chapter> chapters;
        for (const Chapter &chapter : render_minute(file, bus)) chapters[chapter.name] = chapter;
        return chapters;
    };
    auto all = render(""), music = render("Music"), animals = render("Animals");
    std::filesystem::remove_all(folder);
    ASSERT_EQ(all.size(), 7u);
    for (const auto &[name, chapter] : all) {
        EXPECT_LE(chapter.most_voices, Sfx::MOST_VOICES) << name;
        EXPECT_LT(chapter.peak_db, -3) << name; // the limiter has nothing to do
        EXPECT_GT(chapter.loudness_db, -40) << name;
    }
    EXPECT_LT(music["a friend talks"].loudness_db, music["crowd"].loudness_db - 3);
    EXPECT_LT(music["pause"].share_above_1k, 0.5 * music["storm"].share_above_1k);
    EXPECT_LT(animals["pause"].loudness_db, -100);
    EXPECT_LT(animals["snow"].share_above_1k, 0.7 * animals["storm"].share_above_1k);
}

} // namespace
