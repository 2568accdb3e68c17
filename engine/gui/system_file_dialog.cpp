#include "engine/gui/system_file_dialog.h"

#include "engine/core/main_thread.h"

#include <csignal>
#include <cstdlib>
#include <spawn.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

extern char **environ;

namespace engine {

namespace {

std::string find_program(const char *name) {
    const char *path = std::getenv("PATH");
    std::string folders = path ? path : "";
    for (size_t from = 0; from <= folders.size();) {
        size_t to = std::min(folders.find(':', from), folders.size());
        std::string program = folders.substr(from, to - from) + "/" + name;
        if (to > from && access(program.c_str(), X_OK) == 0) return program;
        from = to + 1;
    }
    return "";
}

// Every argument is passed separately: no shell interprets the title or the folder.
std::vector<std::string> make_command(const SystemFileDialog::Request &request) {
    std::string patterns;
    for (const std::string &pattern : request.patterns) patterns += (patterns.empty() ? "" : " ") + pattern;
    if (std::string program = find_program("zenity"); !program.empty()) {
        std::vector<std::string> command = {program, "--file-selection", "--title=" + request.title,
                                            "--filename=" + request.folder + "/"};
        if (!patterns.empty()) command.push_back("--file-filter=" + request.filter_name + " | " + patterns);
        return command;
    }
    if (std::string program = find_program("kdialog"); !program.empty()) {
        std::vector<std::string> command = {program, "--title", request.title, "--getopenfilename", request.folder};
        if (!patterns.empty()) command.push_back(patterns + " | " + request.filter_name);
        return command;
    }
    return {};
}

} // namespace

std::unique_ptr<SystemFileDialog> SystemFileDialog::open(const Request &request,
                                                         std::function<void(const godot::String &path)> answer) {
    if (!std::getenv("DISPLAY") && !std::getenv("WAYLAND_DISPLAY")) return nullptr;
    std::vector<std::string> command = make_command(request);
    if (command.empty()) return nullptr;

    int ends[2];
    if (pipe(ends) != 0) return nullptr;
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_adddup2(&actions, ends[1], STDOUT_FILENO);
    posix_spawn_file_actions_addclose(&actions, ends[0]);
    posix_spawn_file_actions_addclose(&actions, ends[1]);
    std::vector<char *> arguments;
    for (std::string &argument : command) arguments.push_back(argument.data());
    arguments.push_back(nullptr);
    pid_t process = 0;
    bool started = posix_spawn(&process, command[0].c_str(), &actions, nullptr, arguments.data(), environ) == 0;
    posix_spawn_file_actions_destroy(&actions);
    close(ends[1]);
    if (!started) {
        close(ends[0]);
        return nullptr;
    }

    auto dialog = std::make_unique<SystemFileDialog>();
    dialog->run = std::make_shared<Run>();
    dialog->run->process = process;
    std::thread([run = dialog->run, answer = std::move(answer), output = ends[0], process] {
        std::string path;
        char part[512];
        for (ssize_t count; (count = read(output, part, sizeof part)) > 0;) path.append(part, size_t(count));
        close(output);
        int status = 0;
        run->process = 0; // before waitpid(): after that, another process may get the same ID
        waitpid(process, &status, 0);
        if (!path.empty() && path.back() == '\n') path.pop_back();
        if (!WIFEXITED(status) || WEXITSTATUS(status) != 0) path.clear();
        post_to_main_thread([run, answer, path] {
            if (!run->dropped) answer(godot::String::utf8(path.data(), int64_t(path.size())));
        });
    }).detach();
    return dialog;
}

SystemFileDialog::~SystemFileDialog() {
    run->dropped = true;
    if (int process = run->process) kill(process, SIGTERM);
}

} // namespace engine
