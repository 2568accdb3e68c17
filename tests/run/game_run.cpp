#include "tests/run/game_run.h"

#include "source_dir.h"

#include <godot_cpp/classes/json.hpp>

#include <csignal>
#include <fstream>
#include <sstream>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

namespace fs = std::filesystem;

static constexpr const char *OUTPUT = "output.txt";
static constexpr size_t BYTES_SHOWN = 3000; // of the log, when a run has failed

std::string program_under_test() {
    const char *other = std::getenv("SOWBROOK_PROGRAM");
    return other ? fs::absolute(other).string() : SOWBROOK_PROGRAM;
}

void GameRun::SetUp() {
    std::string name = (fs::temp_directory_path() / "sowbrook_run_XXXXXX").string();
    home = mkdtemp(name.data());
    launch = "'" + program_under_test() + "' --path '" SOWBROOK_SOURCE_DIR "/project'";
}

void GameRun::TearDown() { fs::remove_all(home); }

pid_t GameRun::start(int frames, const std::string &options, const std::string &switches) const {
    fs::remove(home / OUTPUT);
    std::ostringstream command;
    command << "cd " << home << " && XDG_DATA_HOME=$PWD exec " << launch << " --fixed-fps " << FPS << " --quit-after "
            << frames << " " << options << " -- " << switches << " >" << OUTPUT << " 2>&1";
    if (const pid_t child = fork()) return child;
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    _exit(execl("/bin/sh", "sh", "-c", command.str().c_str(), nullptr));
}

void GameRun::run(int frames, const std::string &options, const std::string &switches) const {
    int status = -1;
    waitpid(start(frames, options, switches), &status, 0);
    const std::string all = log();
    for (const char *alarm : {"ERROR", "runtime error"})
        ASSERT_EQ(all.find(alarm), all.npos) << all.substr(all.find(alarm), BYTES_SHOWN);
    ASSERT_EQ(status, 0) << all.substr(all.size() - std::min(all.size(), BYTES_SHOWN));
}

std::string GameRun::read(const fs::path &file) const {
    std::ostringstream text;
    text << std::ifstream(home / file).rdbuf();
    return text.str();
}

std::string GameRun::log() const { return read(OUTPUT); }

Dictionary GameRun::saved_farm() const {
    // A kill between the two renames of a save leaves the new text whole, but not yet in its place.
    const char *name = fs::exists(home / "Sowbrook/save.json") ? "Sowbrook/save.json" : "Sowbrook/save.json.tmp";
    const Dictionary file = JSON::parse_string(String::utf8(read(name).c_str()));
    const Array farms = file.get("farms", Array());
    return farms.is_empty() ? Dictionary() : Dictionary(Dictionary(farms.front())["farm"]);
}

int GameRun::count(const std::string &text, const std::string &part) {
    int found = 0;
    for (size_t at = text.find(part); at != text.npos; at = text.find(part, at + 1)) found++;
    return found;
}
