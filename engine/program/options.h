#pragma once

#include <godot_cpp/variant/vector2i.hpp>

#include <gdextension_interface.h>

#include <functional>
#include <string>
#include <utility>
#include <vector>

namespace godot {
class SceneTree;
}

namespace engine {

struct ProgramOptions {
    std::string project;        // folder of the project; "": the one beside the program, else the current one
    bool release = false;       // the program is a release build
    bool as_debug = false;      // treat a release build as a debug build
    bool headless = false;      // nothing drawn
    bool offscreen = false;     // drawn, but without a window
    int64_t draw_from = 0;      // offscreen: from this frame on, draw every frame
    godot::Vector2i resolution; // size of the window; (0, 0): from the project's settings
    int fixed_fps = 0;          // above 0: every frame advances the game by 1 / fixed_fps s, however long it takes
    int64_t quit_after = 0;     // number of frames to run; 0: no limit
    double slow_frame = 0;      // ms; above 0: report frames that take longer
    std::vector<std::pair<int64_t, std::string>> pictures; // screenshots: frame number and file
    std::string input;                                     // file of scripted input
    std::string sound;                                     // WAV file in which to record the sound
    bool phone = false;        // run as if on a phone, with a stand-in for the phone's plugin
    std::string phone_failure; // why the plugin's requests fail; "": they succeed
    int notch = 0;             // height in pixels of the notch at the top of the phone's screen
    bool help = false;

    std::vector<std::string> arguments, user_arguments; // the command line before and after "--"
    std::string error;                                  // not empty: what is wrong with the command line

    // For tools that have the game linked in: the game's entry function, used instead of its library, and a function
    // that adds the tool's scenes instead of the project's.
    GDExtensionInitializationFunction library = nullptr;
    std::function<bool(godot::SceneTree *)> scenes;
};

ProgramOptions parse_options(const std::vector<std::string> &arguments);
const char *options_help();

} // namespace engine
