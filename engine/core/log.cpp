#include "engine/core/log.h"
#include "engine/core/inside.h"

#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <algorithm>
#include <atomic>
#include <csignal>
#include <cstring>
#include <ctime>
#include <dlfcn.h>
#include <execinfo.h>
#include <fcntl.h>
#include <filesystem>
#include <mutex>
#include <string>
#include <unistd.h>
#include <vector>

namespace engine {

void (*crash_hook)() = nullptr;

namespace {

// Atomic, because the crash handler reads it and may not take a lock.
std::atomic<int> log_file = -1;

std::mutex &write_lock() {
    static std::mutex &lock = *new std::mutex;
    return lock;
}

void write_all(int file, std::string_view bytes) {
    while (file >= 0 && !bytes.empty()) {
        ssize_t written = ::write(file, bytes.data(), bytes.size());
        if (written < 0 && errno == EINTR) continue;
        if (written <= 0) return; // a closed terminal or a full disk must not stop the game
        bytes.remove_prefix(size_t(written));
    }
}

constexpr off_t LONGEST_LOG = 8 << 20; // a longer log starts over, so that a repeated message can't fill the disk

void write_text(const std::string &text, bool is_error) {
    std::lock_guard lock(write_lock());
    write_all(is_error ? STDERR_FILENO : STDOUT_FILENO, text);
    if (log_file >= 0 && lseek(log_file, 0, SEEK_END) > LONGEST_LOG && ftruncate(log_file, 0) != 0) return;
    write_all(log_file, text);
}

std::string time_for_names() {
    std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    char text[32];
    std::strftime(text, sizeof text, "%Y-%m-%dT%H.%M.%S", &local);
    return text;
}

} // namespace

void write_line(std::string_view line, bool is_error) { write_text(std::string(line) += '\n', is_error); }

void write_error(std::string_view message, std::string_view place, bool is_warning) {
    std::string text = is_warning ? "WARNING: " : "ERROR: ";
    text.append(message).append("\n   at: ").append(place).append("\n");
    write_text(text, true);
}

void open_log(const std::string_view path, int max_files) {
    namespace fs = std::filesystem;
    close_log();
    std::error_code error;
    const fs::path file(path), folder = file.parent_path();
    const std::string stem = file.stem().string(), extension = file.extension().string();
    fs::create_directories(folder, error);
    fs::rename(file, folder / (stem + time_for_names() + extension), error);
    std::vector<std::string> older; // earlier logs; sorted by name, the oldest comes first
    for (const fs::directory_entry &entry : fs::directory_iterator(folder, error)) {
        std::string name = entry.path().filename().string();
        if (name.starts_with(stem) && name.ends_with(extension)) older.push_back(std::move(name));
    }
    std::sort(older.begin(), older.end());
    for (size_t i = 0; i + size_t(std::max(max_files, 1)) - 1 < older.size(); i++) fs::remove(folder / older[i], error);
    log_file = ::open(file.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_APPEND | O_CLOEXEC, 0644);
}

void close_log() {
    std::lock_guard lock(write_lock());
    int old = log_file.exchange(-1);
    if (old >= 0) ::close(old);
}

// ---- Crashes

namespace {

void write_crash(std::string_view text) {
    write_all(STDERR_FILENO, text);
    write_all(log_file, text);
}

constexpr unsigned HOOK_SECONDS = 2;

void catch_signal(int signal, void (*handler)(int)) {
    struct sigaction action{};
    action.sa_handler = handler;
    action.sa_flags = SA_ONSTACK | SA_NODEFER;
    sigaction(signal, &action, nullptr);
}

void handle_crash(int signal) {
    static std::atomic<int> crashes = 0;
    static std::atomic<int> cause = 0;
    if (signal == SIGALRM && gettid() != getpid()) { // the main thread is stuck in crash_hook(): pass the alarm on
        tgkill(getpid(), getpid(), SIGALRM);
        return;
    }
    if (++crashes == 1) {
        cause = signal;
        char line[] = "\nhandle_crash: Program crashed with signal 00\n";
        char *digits = line + sizeof line - 4;
        digits[0] = char('0' + signal / 10);
        digits[1] = char('0' + signal % 10);
        write_crash(line);
        // Only the main thread may touch the tree. If the hook crashes too, or waits for a lock that was held at the
        // crash, the second call of this handler writes the backtrace.
        if (crash_hook && gettid() == getpid()) {
            catch_signal(SIGALRM, &handle_crash);
            alarm(HOOK_SECONDS);
            crash_hook();
            alarm(0);
        }
    }
    if (crashes <= 2) {
        void *frames[64];
        int count = backtrace(frames, 64);
        backtrace_symbols_fd(frames, count, STDERR_FILENO);
        if (log_file >= 0) backtrace_symbols_fd(frames, count, log_file);
        write_crash("-- END OF BACKTRACE --\n");
    }
    std::signal(cause, SIG_DFL);
    raise(cause);
}

} // namespace

void install_crash_handler() {
    void *frame;
    backtrace(&frame, 1); // backtrace() loads what it needs now, not during a crash

    // A separate stack, in case the crash was a stack overflow.
    static char stack[64 * 1024];
    stack_t alternative{};
    alternative.ss_sp = stack;
    alternative.ss_size = sizeof stack;
    sigaltstack(&alternative, nullptr);

    for (int signal : {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT}) catch_signal(signal, &handle_crash);
}

} // namespace engine

namespace godot {

namespace {

// Shortens the path to the part inside the project, so that messages don't reveal where the game was built.
std::string short_place(const char *function, std::string_view file, int line) {
    constexpr std::string_view HERE = __FILE__, INSIDE = "engine/core/log.cpp";
    constexpr std::string_view FOLDER = HERE.substr(0, HERE.size() - INSIDE.size());
    if (file.starts_with(FOLDER)) file.remove_prefix(FOLDER.size());
    return std::string(function).append(" (").append(file).append(":").append(std::to_string(line)).append(")");
}

// Where push_error was called: the module and the offset in it, for addr2line. The offset is the same in every run.
std::string caller_place(const char *function, const void *address) {
    Dl_info info{};
    if (!dladdr(address, &info) || !info.dli_fname) return function;
    const char *name = std::strrchr(info.dli_fname, '/');
    char offset[32];
    std::snprintf(offset, sizeof offset, "+0x%zx)",
                  size_t(static_cast<const char *>(address) - static_cast<char *>(info.dli_fbase)));
    return std::string(function).append(" (").append(name ? name + 1 : info.dli_fname).append(offset);
}

std::string joined(const Variant *const *values, int count) {
    std::string text;
    for (int i = 0; i < count; i++) text += engine::utf8(values[i]->stringify());
    return text;
}

} // namespace

void _err_print_error(const char *function, const char *file, int line, const char *message, bool is_warning) {
    engine::write_error(message, short_place(function, file, line), is_warning);
}
void _err_print_error(const char *function, const char *file, int line, const String &message, bool is_warning) {
    engine::write_error(engine::utf8(message), short_place(function, file, line), is_warning);
}
void _err_print_index_error(const char *function, const char *file, int line, int64_t index, int64_t size) {
    engine::write_error("Index " + std::to_string(index) + " is out of bounds (size " + std::to_string(size) + ").",
                        short_place(function, file, line));
}

void UtilityFunctions::print_values(const Variant *const *values, int count) {
    engine::write_line(joined(values, count));
}
void UtilityFunctions::push_error_values(const Variant *const *values, int count) {
    engine::write_error(joined(values, count), caller_place("push_error", __builtin_return_address(0)));
}
void UtilityFunctions::push_warning_values(const Variant *const *values, int count) {
    engine::write_error(joined(values, count), caller_place("push_warning", __builtin_return_address(0)), true);
}

} // namespace godot
