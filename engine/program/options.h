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
    std::string project;                                   // "": the one beside the program, else the current folder
    bool release = false;                                  // the program is a release build
    bool as_debug = false;                                 // it counts as a debug build all the same
    bool headless = false;                                 // nothing drawn
    bool offscreen = false;                                // drawn, but without a window
    int64_t draw_from = 0;                                 // offscreen: from this frame on, draw every frame
    godot::Vector2i resolution;                            // (0, 0): as the settings say
    int fixed_fps = 0;                                     // above 0: every frame counts 1 / N s, however long it takes
    int64_t quit_after = 0;                                // frames; 0: never
    double slow_frame = 0;                                 // ms; above 0: report frames that take longer
    std::vector<std::pair<int64_t, std::string>> pictures; // frame, file
    std::string input;                                     // file of scripted input
    std::string sound;                                     // WAV file in which to record the sound
    bool phone = false;                                    // run as if on a phone, with a stand-in for its plugin
    std::string phone_failure;                             // why the plugin's requests fail; "": they succeed
    int notch = 0;                                         // pixels at the top of the phone's screen
    bool help = false;

    std::vector<std::string> arguments, user_arguments; // before and after "--"
    std::string error;                                  // not empty: what is wrong with the command line

    // For tools with the game linked in: its entry function in place of the library, and what they show in
    // place of the project's scenes.
    GDExtensionInitializationFunction library = nullptr;
    std::function<bool(godot::SceneTree *)> scenes;
};

ProgramOptions parse_options(const std::vector<std::string> &arguments);
const char *options_help();

} // namespace engine
