#pragma once

#include <string_view>

namespace engine {

// Writes a line at once to standard output (or standard error) and to the log file. Any thread may call it.
void write_line(std::string_view line, bool is_error = false);
// Writes "ERROR: message" and "   at: place"; warnings begin with "WARNING: ".
void write_error(std::string_view message, std::string_view place, bool is_warning = false);

// Opens the log file. An older one is renamed `name<date and time>.log`, as in Godot; only `max_files` are kept, this
// one included.
void open_log(const std::string_view path, int max_files);
void close_log();

// Writes "handle_crash: …", the backtrace and "END OF BACKTRACE" when a signal kills the program.
void install_crash_handler();
// Runs once in a crash, before the backtrace: the scene tree sends its crash notification from here.
extern void (*crash_hook)();

} // namespace engine
