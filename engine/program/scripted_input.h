#pragma once

#include <godot_cpp/classes/global_constants.hpp>
#include <godot_cpp/variant/string.hpp>
#include <godot_cpp/variant/vector2.hpp>

#include <string>
#include <vector>

namespace godot {
class SceneTree;
}

namespace engine {

// Input from a file, for tests and pictures: presses, drags and keys at given frames.
class ScriptedInput {
    struct Action {
        enum Kind { PRESS, RELEASE, FINGER, MOVE, DRAG, WHEEL, KEY, TEXT, CLOSE } kind;
        int64_t frame;
        godot::Vector2 from, to;
        double seconds = 0;
        godot::Key key = godot::KEY_NONE;
        bool down = false; // KEY and FINGER: pressed; WHEEL: turned down
        godot::String text;
    };
    std::vector<Action> actions; // sorted by frame
    size_t next = 0;
    std::vector<std::pair<Action, double>> drags; // in progress, with the seconds since they began
    godot::Vector2 pointer;

    struct Line; // a line of the file, while it is read
    bool parse_line(const std::string &line, std::string &problem);
    void play(const Action &action, godot::SceneTree *tree);
    void move_to(const godot::Vector2 &to, bool held);

public:
    // Both return false if the script can't be read or holds a mistake; `problem` then says what is wrong.
    bool load(const std::string &path, std::string &problem);
    bool parse(const std::string &text, std::string &problem);
    void play_frame(int64_t frame, double seconds, godot::SceneTree *tree);
};

} // namespace engine
