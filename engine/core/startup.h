#pragma once

#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/string.hpp>

#include <string>
#include <utility>
#include <vector>

namespace godot {
class Variant;
}

namespace engine {

struct CoreOptions {
    std::vector<std::string> arguments;      // the engine's own, without the program's name
    std::vector<std::string> user_arguments; // the game's: what follows "--"
    std::string project;                     // folder of res://, with project.godot
    std::string user_data;                   // folder of user://; empty: $XDG_DATA_HOME/Sowbrook
    bool exported = false;      // released or installed: OS then reports the features "template" and "release"
    bool log_file = true;       // false: no log file, whatever the settings say
    bool crash_handler = false; // set by the program, not by tests
};

// Registers the core's classes, reads the settings, opens the log. Can be called again after stop_core().
godot::Error start_core(const CoreOptions &options);
// Drops the deferred queue, the cached resources and the services. The game's objects may still be destroyed later.
void stop_core();

// Settings whose names begin with `prefix` ("autoload/", "shader_globals/"), in the file's order. The returned names
// lack the prefix.
std::vector<std::pair<godot::String, godot::Variant>> settings_below(const godot::String &prefix);

// Turns a "user://" or "res://" path into an ordinary file path.
std::string system_path(const godot::String &path);

} // namespace engine
